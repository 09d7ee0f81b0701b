import { beforeEach, expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { deleteObservation } from '../observations/observations';
import { registerQueryCallbacks } from '../queryCallbacks';
import { insertTargetComment, updateTargetComment } from './saveTargetComment';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

test('a comment sets out for the technicians as soon as it is stored, and is taken back as soon', async () => {
  const sent = vi.fn();
  // What is sent must be in the queue by then.
  registerQueryCallbacks({ pushAfterMutation: () => void clinical.queued().then(sent) });
  const id = await insertTargetComment(clinical.id('mia-trials'), ' Vary the order. ');
  await vi.waitFor(() => expect(sent).toHaveBeenCalledWith(['insert msemr_observation']));
  sent.mockClear();

  await updateTargetComment(id, 'Vary the order of the colors.');
  await vi.waitFor(() => expect(sent).toHaveBeenCalledOnce());
  await expect(updateTargetComment('gone', 'x')).rejects.toThrow('gone');
  expect(sent).toHaveBeenCalledOnce();
  await deleteObservation(id);
  await vi.waitFor(() => expect(sent).toHaveBeenCalledTimes(2));
});
