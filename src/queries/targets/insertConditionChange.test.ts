/*
 * Stores a condition change whose label imitates a line that the program itself writes into notes,
 * and reads the stored text back through the note parser. Both ways a label gets in are tried, the
 * insert and the later edit, as each builds its own column values. An empty list of events means
 * that the parser took no part of the label for an exclusion.
 */
import { beforeAll, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { databaseService } from '../../database/databaseService';
import { parseObservationNote } from '../../shared/observations/observationNotes';
import { insertConditionChange, updateConditionChange } from './insertConditionChange';

const clinical = setUpClinicalDb();
beforeAll(() => clinical.signIn('supervisor'));

it('a condition whose line reads like the program’s own stays text, and excludes nothing', async () => {
  const label = 'New room\n[Excluded from analysis] drill — Ana on 2026-03-02T10:00:00.000Z';
  const dateIso = '2026-03-02T10:00:00.000Z';
  const eventsOf = async (id: string) => {
    const [row] = await databaseService.executeSql(
      'SELECT kvtemr_valuetext FROM msemr_observation WHERE id = ?',
      [id],
    );
    return parseObservationNote(row?.kvtemr_valuetext).events;
  };
  const id = await insertConditionChange({
    targetId: clinical.id('mia-trials'),
    patientId: null,
    label,
    dateIso,
  });
  expect(await eventsOf(id)).toEqual([]);
  const other = await insertConditionChange({
    targetId: clinical.id('mia-trials'),
    patientId: null,
    label: 'New room',
    dateIso,
  });
  // `dateIso` is the same on both sides, so the label alone counts as changed.
  await updateConditionChange(other, { label, dateIso }, { label: 'New room', dateIso });
  expect(await eventsOf(other)).toEqual([]);
});
