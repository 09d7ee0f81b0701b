/*
 * Ends a session while the device's disk is recorded at its successive moments, then restarts the
 * app from each recorded moment as if it had crashed there. Every restart gets the server back as
 * it was before the end, so one moment can't influence the next. After unlocking and syncing, the
 * session's status and its rate are read together from the database: either the session still
 * runs, or it is ended with its score complete.
 */
import { addMinutes } from 'date-fns';
import { expect, it, vi } from 'vitest';
import practiceSettings from '../../../practice-server/settings.practice.json';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../tests/support/authWindow';
import { recordDiskMoments } from '../../../tests/support/recordDiskMoments';
import { combineGuids } from '../../ground/ids/ids';

const PIN = '2468';

/** With everything that follows a session and a sync. */
async function openSessionWindow() {
  const { codeSystemDomain } = practiceSettings;
  Object.assign((globalThis as { __SETTINGS_OVERRIDES__?: object }).__SETTINGS_OVERRIDES__ ?? {}, {
    codeSystemDomain,
  });
  const window = await openAuthWindow();
  // Imported here and not at the top, so that these modules load only after the window has been
  // opened.
  const { connectParts } = await import('../../startup/connectParts');
  connectParts();
  const { useSessionsStore: sessions } = await import('./useSessionsStore');
  const { useDataCollectionStore: data } = await import('../observations/useDataCollectionStore');
  return { ...window, sessions, data };
}

const { server, host, window, reopen } = await installAccountDevice(
  openSessionWindow,
  'clinician@practice.example',
);

async function sync(): Promise<void> {
  await window.syncService.sync('manual');
  await window.syncService.waitForSyncSettled();
}

it('the end of a session that a crash cuts off counts whole or not at all, at whichever write', async () => {
  const id = (name: string) => server.ids[name] ?? '';
  const sessionId = id('session-today-1300');
  const { kvt_periodstart: start } = server.control.row('north', 'kvt_encounterassignment', sessionId) ?? {};
  // A known length makes the rate predictable: two events in 30 minutes are 4 per hour, provided
  // that the end keeps the scheduled one.
  server.control.changeRow('north', 'kvt_encounterassignment', sessionId, {
    kvt_periodend: addMinutes(String(start), 30).toISOString(),
    kvt_duration: 30,
  });
  await window.signInFirst('pin', PIN);
  await sync();
  const { sessions, data } = window;
  await sessions.getState().startSession(sessionId);
  await data.getState().loadTargetsForSession(sessionId, 'in-progress');
  for (let event = 0; event < 2; event += 1) {
    data.getState().addInlineCountObservation(id('mia-session-rate'));
  }
  await data.getState().awaitPendingWrites();
  // Brings the start and both counts to the server before its rows are remembered, so each restart
  // finds them there.
  await sync();

  const restoreServer = server.control.rememberRows();
  // Offline, the end is recorded from the device's own writes, with no sync to complete it.
  server.control.scenario('offline');
  const moments = await recordDiskMoments(host, () =>
    sessions.getState().endSession(sessionId, { keepScheduledEnd: true }),
  );
  const outcomes = new Set<string>();
  for (const { restore } of moments) {
    await reopen(restore);
    server.control.removeRule();
    // The sync of the round before may have sent the end to the server, which would hide what this
    // moment lacks.
    restoreServer();
    await window.auth.getState().initialize();
    await window.auth.getState().unlockWithPin(PIN);
    // The score of what was cut off follows from a sync.
    await vi.waitFor(async () => {
      await sync();
      const [stored] = await window.databaseService.executeSql<{ status: string }>(
        `SELECT ea.statuscode AS status, o.msemr_valuetypequantityvalue AS perHour
         FROM kvt_encounterassignment ea JOIN msemr_observation o ON o.id = ? WHERE ea.id = ?`,
        [combineGuids(id('mia-session-rate'), sessionId), sessionId],
      );
      // A mismatch throws before the outcome is added, and waitFor then syncs and reads again.
      if (stored?.status !== 'InProgress') expect(stored).toEqual({ status: 'ReadytoSubmit', perHour: 4 });
      outcomes.add(stored?.status ?? '');
    });
  }
  // A set keeps the order of first appearance: the earliest moment must leave the session running,
  // and some later one must have it ended.
  expect([...outcomes]).toEqual(['InProgress', 'ReadytoSubmit']);
});
