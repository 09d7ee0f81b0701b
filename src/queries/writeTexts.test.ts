/*
 * Stores 'Theirs' as the name of a target and of a concept, calls both renames with 'Shown' as the
 * new and the shown text, and expects the stored names and the queue to be untouched.
 */
import { expect, it } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import { renameCodeSystemConcept } from './codeSystems';
import { renameTarget } from './targets/targets';

const clinical = setUpClinicalDb();

it('leaves the name that somebody else has given where the shown one is saved as it was', async () => {
  const targetId = clinical.id('mia-trials');
  const [concept] = await clinical.rows<{ id: string }>(
    'SELECT id FROM kvtemr_codesystemconcept ORDER BY id',
  );
  const conceptId = concept?.id ?? '';
  // Plays the other person's change, made after 'Shown' was displayed.
  await clinical.rows("UPDATE msemr_goal SET msemr_name = 'Theirs' WHERE id = ?", targetId);
  await clinical.rows("UPDATE kvtemr_codesystemconcept SET kvtemr_name = 'Theirs' WHERE id = ?", conceptId);
  await renameTarget(targetId, 'Shown', 'Shown');
  await renameCodeSystemConcept(conceptId, 'Shown', { shown: 'Shown' });
  const names = await clinical.rows(
    `SELECT msemr_name AS name FROM msemr_goal WHERE id = ?
     UNION ALL SELECT kvtemr_name FROM kvtemr_codesystemconcept WHERE id = ?`,
    targetId,
    conceptId,
  );
  expect(names).toEqual([{ name: 'Theirs' }, { name: 'Theirs' }]);
  // Checked apart from the names, since a queued write could still carry the old text to the
  // server.
  expect(await clinical.queued()).toEqual([]);
});
