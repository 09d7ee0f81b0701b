import { afterEach, beforeEach, describe, expect, it } from 'vitest';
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

/** Gives what lets the miles go out again. */
async function holdBack(reason: string): Promise<() => Promise<unknown>> {
  if (reason === 'the sessions are to be pulled whole') {
    const { oweFullRepull, clearOwedRepull } = await import('../../pull/owed/owedRepulls');
    await oweFullRepull([{ table: SESSIONS, awaitedColumn: null }]);
    return () => clearOwedRepull(SESSIONS);
  }
  const { featureFlagService } = await import('../../../../ground/flags/featureFlagService');
  const setPlatform = async (isOn: boolean) =>
    featureFlagService.saveServerValues(window.accountKey, { 'feature:brevan-push': isOn });
  await setPlatform(false);
  return () => setPlatform(true);
}

describe.each(['the sessions are to be pulled whole', 'the platform takes no changes'])(
  'while %s',
  (reason) => {
    it.each(['new', 'corrected'])('the miles of a %s drive wait', async (kind) => {
      const model = window.id('session-today-1500');
      const change = { ...DRIVE, kvt_duration: 61 };
      const id = kind === 'new' ? await window.clone(SESSIONS, model, change) : model;
      if (kind === 'corrected') await window.databaseService.updateRecord(SESSIONS, id, change);
      const release = await holdBack(reason);
      await window.push();
      await window.pull();
      await window.push();
      expect(window.remote(SESSIONS, id)).toMatchObject({ kvt_duration: 61, kvt_mileage: null });
      expect(await window.local(SESSIONS, id)).toMatchObject(change);
      expect(await window.queued()).toEqual([`update ${SESSIONS} 0`]);

      await release();
      await window.push();
      await window.pull();
      expect(await window.queued()).toEqual([]);
      expect(window.remote(SESSIONS, id)).toMatchObject(change);
      expect(await window.local(SESSIONS, id)).toMatchObject(change);
    });
  },
);

it('where the platform takes no changes, the start of a drive holds nothing up', async () => {
  await holdBack('the platform takes no changes');
  const place = { kvt_location_id: window.id('clinic') };
  await window.databaseService.updateRecord(SESSIONS, window.id('session-today-1500'), place);
  await window.push();
  expect(await window.queued()).toEqual([]);
});

it('an edit after a verdict leaves the miles that the server has calculated meanwhile', async () => {
  const id = window.id('session-ready');
  window.changeElsewhere(SESSIONS, id, DRIVE);
  const { readLiveStatuses } = await import('../../../sessions/validation/readLiveStatuses');
  const { writeVerdicts } = await import('../../../sessions/validation/writeVerdicts');
  const { statuses } = await readLiveStatuses([id], () => undefined);
  expect(statuses).toHaveLength(1);
  await writeVerdicts(statuses);
  await window.databaseService.updateRecord(SESSIONS, id, { kvt_startlatitude: 41.5 });
  await window.push();
  expect(window.remote(SESSIONS, id)).toMatchObject({ ...DRIVE, kvt_startlatitude: 41.5 });
});
