/*
 * Tests the technique catalogues and the techniques set up on a session's targets against a
 * clinical test database. The service keeps its cache for the whole module, so the setup clears it
 * along with the rows and the spies. Some tests count the database reads to see when the cache is
 * used; others change rows and look at what comes back. Ids that differ in case, rows without an
 * id and ids shared by both catalogues are covered too.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { DIR_BUSINESS_UNIT_ID } from '../../config/clinicalIds';
import { CODE_SYSTEM_URLS } from '../../config/codeSystems';
import { databaseService } from '../../database/databaseService';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { InterventionTechniquesService as techniques } from './InterventionTechniquesService';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  vi.restoreAllMocks();
  await clinical.reset();
  techniques.clearCache();
});

const names = async (discipline: 'ABA' | 'DIR' | 'ALL') =>
  (await techniques.loadTechniques(discipline)).map(({ name }) => name);

test('reads a catalogue once, until its rows are pulled again, another account opens or a read failed', async () => {
  // Only the first read fails; the spy passes later calls on to the real database.
  const read = vi.spyOn(databaseService, 'executeSql').mockRejectedValueOnce(new Error('busy'));
  // A failed read gives an empty list that isn't cached, or the next call would be empty as well.
  expect(await names('ABA')).toEqual([]);
  expect(await names('ABA')).toEqual(['Modeling', 'Reinforcement']);
  await names('ABA');
  // One failed read and one good one; the third call was answered from the cache.
  expect(read).toHaveBeenCalledTimes(2);
  // The mixed case is deliberate: the service compares table names in lower case.
  techniques.notePulledRows('KVTEMR_CodeSystemConcept');
  await names('ABA');
  expect(read).toHaveBeenCalledTimes(3);
  // Reaches the service through the reset that it registers when its module loads.
  resetAllStores();
  await names('ABA');
  expect(read).toHaveBeenCalledTimes(4);
});

test('doesn’t keep what was read before newer rows came', async () => {
  // Not awaited yet: the load has noted the current generation and is still under way when the
  // cache is cleared.
  const reading = names('ABA');
  techniques.clearCache();
  // The caller still gets the rows that were read; they just aren't stored, so the last call sees
  // the new name.
  expect(await reading).toHaveLength(2);
  await clinical.rows(
    "UPDATE kvtemr_codesystemconcept SET kvtemr_name = 'Shaping' WHERE kvtemr_name = 'Modeling'",
  );
  expect(await names('ABA')).toContain('Shaping');
});

test('finds saved techniques that only the other discipline knows', async () => {
  const url = CODE_SYSTEM_URLS.DIR_SKILL_TARGET_INTERVENTION_TECHNIQUES;
  await clinical.put('kvtemr_codesystem', { id: 'dir', kvtemr_url: url });
  // The row's own id differs from the id of its codeable concept. Techniques carry the latter, so
  // 'abc-1' is what a target would store.
  await clinical.put('kvtemr_codesystemconcept', {
    id: 'wooing',
    kvtemr_codesystem_id: 'dir',
    kvt_codeableconcept_id: 'abc-1',
    kvtemr_name: 'Wooing',
  });
  const [{ episodeId } = { episodeId: '' }] = await clinical.rows<{ episodeId: string }>(
    'SELECT id AS episodeId FROM msemr_episodeofcare WHERE msemr_patient_id = ?',
    clinical.id('mia'),
  );
  // One id from the episode's own catalogue, one that only the other knows and in another case,
  // and one that neither has. Only the second comes back, spelt as it was saved.
  const saved = [clinical.id('Modeling'), 'ABC-1', 'gone'];
  expect(await techniques.findSavedFromOtherCatalog(episodeId, saved)).toMatchObject({
    discipline: 'ABA',
    techniques: [{ id: 'ABC-1', name: 'Wooing' }],
  });
  // Turns the episode into a DIR one, so the other catalogue is now its own.
  await clinical.rows('UPDATE kvtemr_authorization SET owningbusinessunit_id = ?', DIR_BUSINESS_UNIT_ID);
  expect((await techniques.loadForEpisodeOfCare(episodeId)).map(({ name }) => name)).toEqual(['Wooing']);

  const other = { kvtemr_codesystem_id: 'dir', kvtemr_name: 'Modeling' };
  // Without a codeable concept there is nothing for a target to store, so the catalogue leaves
  // this row out.
  await clinical.put('kvtemr_codesystemconcept', { ...other, id: 'no id of its own' });
  // Shares its concept with the ABA technique, so the two must merge into one 'Modeling' when both
  // catalogues are read together.
  await clinical.put('kvtemr_codesystemconcept', {
    ...other,
    id: 'shared',
    kvt_codeableconcept_id: clinical.id('Modeling'),
  });
  // 'ALL' has a cache entry of its own, not yet filled here, so this read sees the rows just
  // added.
  expect(await names('ALL')).toEqual(['Modeling', 'Reinforcement', 'Wooing']);
});

test('gives the techniques of the skill targets that a session observed, each once', async () => {
  const [modeling, reinforcement] = [clinical.id('Modeling'), clinical.id('Reinforcement')];
  // The stray spaces and the comma next to a semicolon check that splitting yields clean ids and
  // no empty ones.
  await clinical.rows(
    `UPDATE kvtemr_goaltarget SET kvtemr_detailtext = ? WHERE kvtemr_goalid_id = ? AND kvtemr_detailtext IS NOT NULL`,
    ` ${modeling} ,; ${reinforcement}`,
    clinical.id('mia-count'),
  );
  await clinical.put('kvtemr_goaltarget', {
    id: 'of-behaviour',
    kvtemr_goalid_id: clinical.id('mia-throwing-frequency'),
    kvtemr_measure_id: clinical.id('Intervention-Techniques'),
    kvtemr_detailtext: 'not for a behaviour',
  });
  // Another device has made a row of its own: the target shows the first one.
  await clinical.put('kvtemr_goaltarget', {
    id: 'second',
    kvtemr_goalid_id: clinical.id('mia-count'),
    kvtemr_measure_id: clinical.id('Intervention-Techniques'),
    kvtemr_detailtext: 'of the other row',
    kvt_sequence: 9,
  });
  const selected = await techniques.getSelectedForEncounter(clinical.id('session-ready'));
  // Sorted on both sides, since order doesn't matter here; an id given twice would still fail the
  // comparison.
  expect(selected.toSorted()).toEqual([modeling, reinforcement].toSorted());
  const next = clinical.id('session-today-1300');
  expect(await techniques.getSelectedForEncounter(next)).toEqual([]);
  // An observation that holds only a comment isn't data, so its target doesn't count as observed.
  // The selection isn't cached, so the call below does read this row.
  await clinical.put('msemr_observation', {
    id: 'comment',
    kvt_encounterservice_id: next,
    kvt_target_id: clinical.id('mia-count'),
    kvtemr_valuetext: 'Refused, was not tried',
  });
  expect(await techniques.getSelectedForEncounter(next)).toEqual([]);
});
