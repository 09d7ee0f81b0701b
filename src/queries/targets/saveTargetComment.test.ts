/*
 * Runs the writers of target comments, and `deleteObservation` with them, against a clinical test
 * database that is reset before each test. The first test counts the pushes that follow a write
 * and looks at what is queued at that moment. The second looks at the stored text after two edits
 * that both started from the same shown text.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { deleteObservation } from '../observations/observations';
import { insertTargetComment, updateTargetComment } from './saveTargetComment';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

test('a comment sets out for the technicians as soon as it is stored, and is taken back as soon', async () => {
  const sent = vi.fn();
  // What is sent must be in the queue by then.
  clinical.connectQueries({ pushAfterMutation: () => void clinical.queued().then(sent) });
  const id = await insertTargetComment(clinical.id('mia-trials'), ' Vary the order. ');
  await vi.waitFor(() => expect(sent).toHaveBeenCalledWith(['insert msemr_observation']));
  sent.mockClear();

  await updateTargetComment(id, 'Vary the order of the colors.', 'Vary the order.');
  await vi.waitFor(() => expect(sent).toHaveBeenCalledOnce());
  await expect(updateTargetComment('gone', 'x', '')).rejects.toThrow('was removed');
  // The refused update pushes nothing, so the count is still the one of the update before it.
  expect(sent).toHaveBeenCalledOnce();
  await deleteObservation(id);
  await vi.waitFor(() => expect(sent).toHaveBeenCalledTimes(2));
});

test('a comment that was completed elsewhere stays beside what is written over the former one', async () => {
  const shown = 'Use the cards.';
  const id = await insertTargetComment(clinical.id('mia-trials'), shown);
  const completed = 'Use the cards. Never the red ones: allergy.';
  await updateTargetComment(id, completed, shown);
  // `shown` is out of date by now, which makes the completed text somebody else's: it is kept, and
  // the new text follows on a line of its own.
  await updateTargetComment(id, 'Use the new cards.', shown);
  const [comment] = await clinical.rows(
    'SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE id = ?',
    id,
  );
  expect(comment?.text).toBe(`${completed}\nUse the new cards.`);
});
