/*
 * Checks against a test database that a value from paper is stored as typed, together with its
 * leading number, the target's measure and the signed-in performer, in one queued insert.
 */
import { expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { insertPaperDataObservation } from './insertPaperDataObservation';

const clinical = setUpClinicalDb();

it.each([
  ['7 of 10', 7],
  ['2.5', 2.5],
  ['all', null],
])('stores "%s" as written, with the number that it begins with', async (value, quantity) => {
  await clinical.reset();
  clinical.signIn('clinician');
  // The typed value serves as the row's id too, so the query below finds the row of its own case.
  await insertPaperDataObservation({
    id: value,
    encounterAssignmentId: clinical.id('session-ready'),
    targetId: clinical.id('mia-trials'),
    formOfMeasure: 'dtt',
    value,
    observedDateIso: '2030-01-10T10:00:00.000Z',
  });
  const [row] = await clinical.rows('SELECT * FROM msemr_observation WHERE id = ?', value);
  expect(row).toMatchObject({
    kvtemr_valuetext: value,
    msemr_valuetypequantityvalue: quantity,
    msemr_code_id: clinical.id('DTT'),
    kvt_performer_id: clinical.id('clinician'),
  });
  expect(await clinical.queued()).toEqual(['insert msemr_observation']);
});
