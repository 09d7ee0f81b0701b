/*
 * Runs the validation service on one pending session, against a local database and a test server
 * whose verdicts, rows and failures each test sets. Every test first opens a window, which gives
 * the session id, and then either lets the service's own timers poll or polls by hand. The checks
 * look at the local row, at whether the session is still watched, and at the outcome asked for
 * before a submit. Between them they cover local edits that must block a verdict, server changes
 * that must be followed, and when the watch ends or slows down.
 */
import { subHours } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  openPushWindow,
  PUSH_PATHS,
  type PushPath,
  type PushWindow,
} from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import type { SqlRow } from '../../../database/base/types';
import type { OnlineValidationStatusService } from './OnlineValidationStatusService';

const SESSIONS = 'kvt_encounterassignment';

/**
 * One server serves all tests here; the window is opened and closed for each.
 */
const server = await serveTests();
let window: PushWindow;
let service: OnlineValidationStatusService;
let sessionId: string;

async function open(path: PushPath) {
  window = await openPushWindow(server, path);
  ({ onlineValidationStatusService: service } = await import('./OnlineValidationStatusService'));
  sessionId = window.id('session-pending');
}

afterEach(async () => {
  service.stop();
  // Real timers return before the window closes, also when a test failed with faked ones, so that
  // closing can't hang on a clock that stands still.
  vi.useRealTimers();
  await window.close();
});

/**
 * True when the poll brought something new, such as a changed row or the end of the watch; false
 * when all stays as it was.
 */
const poll = () => service.updateLocalPendingValidationStatusSessions([sessionId]);
/** Watched, but asked about only by the test itself: the service's own polls never come due. */
function watchWithoutPolls(): void {
  // The timer that enqueue sets lands on the fake clock, which nobody moves forward. Real timers
  // return at once, so polls by hand run normally.
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  service.enqueue(sessionId);
  vi.useRealTimers();
}
const verdict = async () => {
  const { kvt_validationstatus: status, kvt_form_reasondenied: reason } = (await window.local(
    SESSIONS,
    sessionId,
  )) as SqlRow;
  return [status, reason];
};
/**
 * Leaves a change that waits to be pushed. Tests that need another local state without a pending
 * change write it with window.rows instead.
 */
const changeHere = (values: SqlRow) => window.databaseService.updateRecord(SESSIONS, sessionId, values);

describe.each(PUSH_PATHS)('through the %s', (path) => {
  beforeEach(() => open(path));

  it('a session is watched until its verdict is there', async () => {
    const updated = new Promise<void>((resolve) => service.start(resolve));
    // The verdict may come only after the watch has begun, or the test wouldn't show that watching
    // finds it.
    await vi.waitFor(() => expect(service.isAwaitingServerStatus(sessionId)).toBe(true));
    server.control.verdict(sessionId, 'Passed');
    await updated;
    await vi.waitFor(async () => expect(await verdict()).toEqual(['Passed', null]));
    expect(service.isAwaitingServerStatus(sessionId)).toBe(false);
    // The verdict came from the server, so taking it over must not queue a push back to it.
    expect(await window.queued()).toEqual([]);
    expect(server.control.problems()).toEqual([]);
  });

  it('a session is watched on when the clock is set back meanwhile', async () => {
    const updated = new Promise<void>((resolve) => service.start(resolve));
    await vi.waitFor(() => expect(server.control.requests(0).length).toBeGreaterThan(0));
    // Only Date is faked, so the service's timers run on while its clock jumps back three hours. A
    // next poll reckoned from the old time would come too late, and the test would time out.
    vi.useFakeTimers({ now: subHours(new Date(), 3), toFake: ['Date'] });
    server.control.verdict(sessionId, 'Passed');
    await updated;
  });

  it('a declined session shows at once, and waits for its reason', async () => {
    watchWithoutPolls();
    server.control.verdict(sessionId, 'Failed');
    expect(await poll()).toBe(true);
    expect(await verdict()).toEqual(['Failed', null]);
    // Nothing is new in the second answer, but a declined session without a reason is still
    // watched.
    expect(await poll()).toBe(false);
    expect(service.isAwaitingServerStatus(sessionId)).toBe(true);

    server.control.verdict(sessionId, 'Failed', 'Overlaps another session.');
    expect(await poll()).toBe(true);
    expect(await verdict()).toEqual(['Failed', 'Overlaps another session.']);
    expect(service.isAwaitingServerStatus(sessionId)).toBe(false);
  });
});

describe('a verdict', () => {
  beforeEach(() => open('record API'));

  it('is not taken for a session that was changed here', async () => {
    await changeHere({ kvt_duration: 45 });
    server.control.verdict(sessionId, 'Passed');
    expect(await poll()).toBe(false);
    expect(await verdict()).toEqual(['Pending', null]);
    expect(await service.getOnlineValidationOutcome(sessionId)).toEqual({
      kind: 'skipped',
      reason: 'unequal',
      fields: ['kvt_duration'],
      pendingLocal: true,
    });
  });

  it('is not taken when the user changes the session just before it is written', async () => {
    watchWithoutPolls();
    server.control.verdict(sessionId, 'Passed');
    const { databaseService } = window;
    const readQueued = databaseService.getEncounterAssignmentIdsWithPendingSync;
    // The first lookup answers from before the edit, and the edit follows before the caller gets
    // that answer. Later lookups are real, so one made inside the write transaction, as in
    // writeVerdictsUnlessQueued, finds the session queued.
    vi.spyOn(databaseService, 'getEncounterAssignmentIdsWithPendingSync').mockImplementationOnce(
      async (ids) => {
        const queued = await readQueued(ids);
        await changeHere({ kvt_duration: 45 });
        return queued;
      },
    );
    expect(await poll()).toBe(false);
    expect(await verdict()).toEqual(['Pending', null]);
    expect(service.isAwaitingServerStatus(sessionId)).toBe(true);
  });

  it('is taken with what the server changed of the session', async () => {
    window.changeElsewhere(SESSIONS, sessionId, { kvt_duration: 45 });
    server.control.verdict(sessionId, 'Passed');
    expect(await poll()).toBe(true);
    const row = await window.local(SESSIONS, sessionId);
    expect(row).toMatchObject({ kvt_duration: 45, kvt_validationstatus: 'Passed' });
    // The row equals the server's now, and is changed from that version.
    const version = `'${window.remote(SESSIONS, sessionId)?.version}'`;
    // The local version is a weak entity tag around the Base64 form of the quoted number: version
    // 7 gives '7' in quotes, and so W/"Jzcn".
    expect(row?.version).toBe(`W/"${btoa(version)}"`);
  });

  it('that is still to come keeps nobody from seeing that the office moved the session', async () => {
    // No verdict is set, so the poll returns true for the moved end alone. The local row drops the
    // 250 ms, and the comparison works in whole seconds, so the second poll finds no difference.
    window.changeElsewhere(SESSIONS, sessionId, { kvt_periodend: '2130-01-10T11:45:00.250Z' });
    expect(await poll()).toBe(true);
    expect(await window.local(SESSIONS, sessionId)).toMatchObject({ kvt_periodend: '2130-01-10 11:45:00' });
    expect(await poll()).toBe(false);
  });

  it('that the server reopened counts as open again', async () => {
    // Only the local row says Passed; the server still has the session as pending.
    await window.rows(`UPDATE ${SESSIONS} SET kvt_validationstatus = 'Passed' WHERE id = ?`, sessionId);
    watchWithoutPolls();
    expect(await poll()).toBe(true);
    expect(await verdict()).toEqual(['Pending', null]);
    expect(service.isAwaitingServerStatus(sessionId)).toBe(true);
  });

  it('is asked for before a submit', async () => {
    const outcome = () => service.getOnlineValidationOutcome(sessionId);
    server.control.verdict(sessionId, 'Passed');
    expect(await outcome()).toMatchObject({ kind: 'status', status: { validationStatus: 'Passed' } });
    await changeHere({ statuscode: 'ReadytoSubmit' });
    expect(await outcome()).toMatchObject({ kind: 'skipped', fields: ['statuscode'], pendingLocal: true });
    // A refused read must give failed, not absent. The rule has to go before the next step, which
    // would otherwise fail too.
    const rule = server.control.addRule({ match: { table: SESSIONS, op: 'read' }, do: { status: 400 } });
    expect(await outcome()).toEqual({ kind: 'failed' });
    server.control.removeRule(rule);
    window.changeElsewhere(SESSIONS, sessionId, null);
    expect(await outcome()).toEqual({ kind: 'absent' });
  });

  it('on a declined session is corrected later', async () => {
    // Written by SQL, so that the row looks declined without a change waiting to be pushed.
    await window.rows(
      `UPDATE ${SESSIONS} SET kvt_validationstatus = 'Failed', kvt_form_reasondenied = 'Too long' WHERE id = ?`,
      sessionId,
    );
    window.changeElsewhere(SESSIONS, sessionId, { statuscode: 'Submitted' });
    server.control.verdict(sessionId, 'Passed');
    expect(await service.recheckDeclinedSessions([sessionId])).toBe(true);
    // The reason belonged to the declined verdict and must go with it.
    expect(await verdict()).toEqual(['Passed', null]);
    expect(await window.local(SESSIONS, sessionId)).toMatchObject({ statuscode: 'Submitted' });
    expect(await service.recheckDeclinedSessions([sessionId])).toBe(false);
  });
});

describe('the watch', () => {
  beforeEach(() => open('record API'));

  it('leaves out what gets no verdict, and sessions that the server doesn’t have yet', async () => {
    const { listAwaitingSessions } = await import('./validationStatuses');
    expect(await listAwaitingSessions()).toContain(sessionId);
    const setStatus = (status: unknown) =>
      window.rows(`UPDATE ${SESSIONS} SET statuscode = ? WHERE id = ?`, String(status), sessionId);
    const { statuscode } = (await window.local(SESSIONS, sessionId)) ?? {};
    await setStatus('Inactive');
    expect(await listAwaitingSessions()).not.toContain(sessionId);
    // Put back, so that the next exclusion can come only from the schedule type.
    await setStatus(statuscode);
    expect(await listAwaitingSessions()).toContain(sessionId);
    await window.rows(
      `UPDATE msemr_encounter SET kvt_scheduletype = 'RecurringEncounter'
       WHERE id = (SELECT kvt_encounter_id FROM ${SESSIONS} WHERE id = ?)`,
      sessionId,
    );
    expect(await listAwaitingSessions()).not.toContain(sessionId);

    await window.rows(`UPDATE ${SESSIONS} SET version = NULL WHERE id = ?`, sessionId);
    // Requests from opening the window are cleared, so the empty list proves that this poll asked
    // nothing.
    server.control.clearRequests();
    expect(await poll()).toBe(false);
    expect(server.control.requests()).toEqual([]);
  });

  it('goes on when it is started while a poll runs', async () => {
    const updated = new Promise<void>((resolve) => {
      // Stands in for the first poll only: it starts the watch from within and reports nothing
      // new. The promise resolves only if a second, real poll follows.
      vi.spyOn(service, 'updateLocalPendingValidationStatusSessions').mockImplementationOnce(async () => {
        service.start(resolve);
        server.control.verdict(sessionId, 'Passed');
        return false;
      });
    });
    service.enqueue(sessionId);
    await updated;
    expect(await verdict()).toEqual(['Passed', null]);
  });

  it('ends for a day after sixty answers without the session, also after a restart', async () => {
    window.changeElsewhere(SESSIONS, sessionId, null);
    const start = Date.now();
    vi.useFakeTimers({ now: start, toFake: ['Date'] });
    // Polls 1 to 59 come at 10 to 590 seconds and change nothing; the sixtieth, at 600 seconds,
    // ends the watch and returns true.
    for (let count = 1; count < 60; count += 1) {
      vi.setSystemTime(start + count * 10_000);
      expect(await poll()).toBe(false);
    }
    vi.setSystemTime(start + 600_000);
    expect(await poll()).toBe(true);

    service.stop();
    // Seeding after a stop plays the restart: the session is still pending in the database, yet
    // must stay out.
    await service.seedFromDatabase();
    expect(service.isAwaitingServerStatus(sessionId)).toBe(false);
    service.stop();
    // The watch ended 10 minutes after the start, so this is 24 hours 50 minutes later, just past
    // the day.
    vi.setSystemTime(start + 25 * 60 * 60_000);
    await service.seedFromDatabase();
    expect(service.isAwaitingServerStatus(sessionId)).toBe(true);
  });

  it('asks less and less often while nobody answers', async () => {
    const { PollHistory } = await import('./PollHistory');
    const history = new PollHistory();
    // The wait doubles from 2 seconds; the fifth would be 32 seconds and is held at 30.
    expect([1, 2, 3, 4, 5, 6].map(() => history.notePollFailed())).toEqual([
      2_000, 4_000, 8_000, 16_000, 30_000, 30_000,
    ]);
    expect(history.mayPoll()).toBe(false);
  });
});
