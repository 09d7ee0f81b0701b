/*
 * Plays one story along each push path: a session starts here, passes to a colleague on the
 * server, and only then gets its end on this device. The cases vary whether the start was pushed
 * before the hand-over, and whether a push or a pull comes first afterwards. In each of them the
 * late end must vanish on both sides and leave nothing queued.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../tests/support/pushWindow';
import { serveTests } from '../../../tests/support/serveTests';

const SESSIONS = 'kvt_encounterassignment';
const IN_PROGRESS = 862590009;

const server = await serveTests();
let window: PushWindow;

describe.each(PUSH_PATHS)('a session that was given to a colleague, through the %s', (path) => {
  beforeEach(async () => {
    window = await openPushWindow(server, path);
    window.connectQueries({ signedInUserId: () => window.id('clinician') });
  });
  afterEach(() => window.close());

  it.each([
    ['begun here', 'push'],
    ['begun here', 'pull'],
    ['begun there', 'push'],
    ['begun there', 'pull'],
  ] as const)('and %s goes on there when its end comes late from here (first: %s)', async (begun, first) => {
    const id = window.id('session-today-1300');
    const start = (kvt_actualperiodstart: string) => ({ statuscode: 'InProgress', kvt_actualperiodstart });
    await window.databaseService.updateRecord(SESSIONS, id, start('2026-03-02 13:00:00'));
    // Without this push the start is still unsent when the remote row changes hands.
    if (begun === 'begun here') await window.push();
    // Spreading `false` adds nothing, so in the "begun here" cases the change holds the new
    // practitioner alone.
    const change = { ...(begun === 'begun there' && start('2026-03-02T13:30:00Z')) };
    const colleague = window.id('traveler');
    window.changeElsewhere(SESSIONS, id, { ...change, kvt_encounterpractitioner_id: colleague });
    // Read before the late end is written, so that the expected duration can't be its 25 minutes.
    const duration = window.remote(SESSIONS, id)?.kvt_duration;
    await window.databaseService.updateRecord(SESSIONS, id, {
      statuscode: 'ReadytoSubmit',
      kvt_actualperiodend: '2026-03-02 13:25:00',
      kvt_periodend: '2026-03-02 13:25:00',
      kvt_duration: 25,
    });
    await window[first]();
    await window.push();
    await window.pull();
    const running = {
      kvt_encounterpractitioner_id: colleague,
      kvt_actualperiodend: null,
      kvt_duration: duration,
    };
    // The same status is a number on the server and a label in the local row.
    expect(window.remote(SESSIONS, id)).toMatchObject({ ...running, statuscode: IN_PROGRESS });
    expect(await window.local(SESSIONS, id)).toMatchObject({ ...running, statuscode: 'InProgress' });
    expect(await window.queued()).toEqual([]);
  });
});
