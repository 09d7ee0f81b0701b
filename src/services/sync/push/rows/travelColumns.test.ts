/*
 * Follows the two mileage columns of a session through pushes and pulls by way of the platform.
 * `drive` makes the change, either as a new row or on an existing one; the tests then check what
 * the server got, what the local row kept and what is still queued. The miles may lag behind or
 * stay here, but the rest of the change has to arrive without them.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const SESSIONS = 'kvt_encounterassignment';
const DRIVE = { kvt_mileage: 12.5, kvt_mileagesource: 862590001 };

const server = await serveTests();
let window: PushWindow;

beforeEach(async () => {
  window = await openPushWindow(server, 'platform');
});
afterEach(() => window.close());

/** Gives the id of the session. */
async function drive(kind: string): Promise<string> {
  const model = window.id('session-today-1500');
  // An ordinary column beside the miles: its 61 on the server shows that the rest isn't held back.
  const change = { ...DRIVE, kvt_duration: 61 };
  if (kind === 'new') return window.clone(SESSIONS, model, change);
  await window.databaseService.updateRecord(SESSIONS, model, change);
  return model;
}

it.each(['new', 'corrected'])(
  'while the sessions are to be pulled whole, the miles of a %s drive wait',
  async (kind) => {
    const { oweFullRepull, clearOwedRepull } = await import('../../pull/owed/owedRepulls');
    const id = await drive(kind);
    await oweFullRepull([{ table: SESSIONS, awaitedColumn: null }]);
    await window.push();
    await window.pull();
    await window.push();
    expect(window.remote(SESSIONS, id)).toMatchObject({ kvt_duration: 61, kvt_mileage: null });
    expect(await window.local(SESSIONS, id)).toMatchObject(DRIVE);
    // Also for a new session an update is what waits: the insert has been taken without the miles,
    // and only they are still owed.
    expect(await window.queued()).toEqual([`update ${SESSIONS} 0`]);

    await clearOwedRepull(SESSIONS);
    await window.push();
    await window.pull();
    expect(await window.queued()).toEqual([]);
    expect(window.remote(SESSIONS, id)).toMatchObject(DRIVE);
    expect(await window.local(SESSIONS, id)).toMatchObject(DRIVE);
  },
);

it.each(['new', 'corrected'])(
  'where the platform takes no changes, the miles of a %s drive stay here and hold nothing up',
  async (kind) => {
    const id = await drive(kind);
    const { featureFlagService } = await import('../../../../ground/flags/featureFlagService');
    featureFlagService.saveServerValues(window.accountKey, { 'feature:brevan-push': false });
    await window.push();
    expect(await window.queued()).toEqual([]);
    // Gives the next pull a newer row in which `kvt_mileage` is null; the local 12.5 has to
    // survive it.
    window.changeElsewhere(SESSIONS, id, { kvt_form_reasondenied: 'No signature' });
    await window.pull();
    const shown = { ...DRIVE, kvt_duration: 61, kvt_form_reasondenied: 'No signature' };
    expect(await window.local(SESSIONS, id)).toMatchObject(shown);
    expect(window.remote(SESSIONS, id)).toMatchObject({ kvt_duration: 61, kvt_mileage: null });
  },
);

it('an edit after a verdict leaves the miles that the server has calculated meanwhile', async () => {
  const id = window.id('session-ready');
  window.changeElsewhere(SESSIONS, id, DRIVE);
  const { readLiveStatuses } = await import('../../../sessions/validation/readLiveStatuses');
  const { writeVerdicts } = await import('../../../sessions/validation/writeVerdicts');
  const { statuses } = await readLiveStatuses([id], () => undefined);
  expect(statuses).toHaveLength(1);
  await writeVerdicts(statuses);
  // No pull has run, so a push of the whole local row could put its older miles over those that
  // the server has calculated.
  await window.databaseService.updateRecord(SESSIONS, id, { kvt_startlatitude: 41.5 });
  await window.push();
  expect(window.remote(SESSIONS, id)).toMatchObject({ ...DRIVE, kvt_startlatitude: 41.5 });
});
