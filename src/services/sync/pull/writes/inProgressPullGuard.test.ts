/*
 * Checks against a clinical test database which status wins when the server sends a row for the
 * session in progress here. Most cases pass a pulled row through the two guard functions and write
 * nothing. One goes from planning to the stored row, because it is about a local change that falls
 * between the two.
 */
import { describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { watchDeliveries } from '../../../../database/base/deliveryWatch';
import { databaseService } from '../../../../database/databaseService';
import { primePull } from '../primePull';
import { applyPulledBatch } from './applyPulledBatch';
import { guardInProgressStatus, trackedInProgressSessionId } from './inProgressPullGuard';
import { planPulledBatch } from './planPulledBatch';

const TABLE = 'kvt_encounterassignment';
const START = '2025-05-03T14:00:00.000Z';

const clinical = setUpClinicalDb();

/**
 * The guard wants both halves: the id of the running session and a local row whose status is
 * InProgress. With either missing it gives null, and the pulled status would pass.
 */
async function runHere(): Promise<string> {
  const id = clinical.id('session-today-1300');
  await clinical.rows(
    `UPDATE ${TABLE} SET statuscode = 'InProgress', kvt_actualperiodstart = ?, kvt_actualperiodend = NULL WHERE id = ?`,
    START,
    id,
  );
  await databaseService.setInProgressSessionId(id);
  return id;
}

/** The status that is stored when the server sends these values for the session that runs here. */
async function statusAfterPull(pulled: Record<string, unknown>): Promise<unknown> {
  const id = await runHere();
  // In upper case, so that the match has to hold whatever the case of the ids.
  const row = { id: id.toUpperCase(), ...pulled };
  const tracked = await trackedInProgressSessionId(TABLE, () => [row]);
  return (guardInProgressStatus(row, tracked) as Record<string, unknown>).statuscode;
}

describe('the session that runs on this device', () => {
  const ended = { kvt_actualperiodstart: START, kvt_actualperiodend: '2025-05-03T15:00:00Z' };
  // A number as the outcome means that the row came back untouched, InProgress that an incoming
  // status was replaced. The case ended elsewhere has the local start of 14:00 and a new end, so
  // the server wins; the next one starts at 13:00 and isn't taken for the same run.
  it.each([
    ['was not known as started', { statuscode: 862590000 }, 'InProgress'],
    ['runs there too', { statuscode: 862590009 }, 862590009],
    ['was submitted', { statuscode: 862590008 }, 862590008],
    ['was ended on another device', { statuscode: 'Incomplete', ...ended }, 'Incomplete'],
    [
      'ended with another start',
      { statuscode: 'Incomplete', ...ended, kvt_actualperiodstart: '2025-05-03T13:00:00Z' },
      'InProgress',
    ],
    ['came without a status', {}, undefined],
  ])('that on the server %s', async (_case, pulled, stored) => {
    expect(await statusAfterPull(pulled)).toBe(stored);
  });

  it('is not taken up again when it ends while its row waits to be written', async () => {
    const id = await runHere();
    const state = (await primePull([TABLE])).states.get(TABLE);
    if (!state) throw new Error('no such table');
    const rows = { columns: ['id', 'statuscode'], values: [[id, 862590000]] };
    // The order matters: the plan is made while the session runs and applied after the update
    // below has ended it.
    const plan = await planPulledBatch(state, rows, watchDeliveries(), false);
    await databaseService.updateRecord('kvt_encounterassignment', id, { statuscode: 'ReadytoSubmit' });
    await applyPulledBatch(plan, () => undefined);
    expect(await clinical.rows(`SELECT statuscode FROM ${TABLE} WHERE id = ?`, id)).toEqual([
      { statuscode: 'ReadytoSubmit' },
    ]);
  });

  it('guards no other session', async () => {
    const other = { id: clinical.id('session-ready'), statuscode: 862590000 };
    const tracked = await trackedInProgressSessionId(TABLE, () => [other]);
    // The first half finds no session to track; in the second the guarded id is another one, so
    // the row comes back as it was.
    expect([tracked, guardInProgressStatus(other, clinical.id('session-today-1300'))]).toEqual([null, other]);
  });
});
