/*
 * Runs pushes against one test server and compares both ends: what is left in the local queue and
 * what the server received. Each test opens its own window on the record API or the platform,
 * changes local rows, adds rules that make the server refuse, fail or hold, and then pushes. The
 * queue is read as lines of operation, table and failed attempts, so a trailing 0 means that the
 * failure was not held against the change. The server is shared by all tests here, while `window`
 * is replaced by `open`, which has to run before anything reads it.
 */
import { addHours } from 'date-fns';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, type PushPath, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const server = await serveTests();
let window: PushWindow;

afterEach(() => window.close());

const open = async (path: PushPath, flags: Record<string, boolean> = {}) => {
  window = await openPushWindow(server, path);
  const { featureFlagService } = await import('../../../../ground/flags/featureFlagService');
  // Bound before the spy is set, so flags that a test doesn't name still get their real value.
  // Taken afterwards, it would be the mock calling itself.
  const isEnabled = featureFlagService.isEnabled.bind(featureFlagService);
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation((flag) => flags[flag] ?? isEnabled(flag));
};

it('changes between create and update once for a row, then takes the refusal as it is', async () => {
  await open('record API');
  const id = await window.clone('msemr_goal', window.id('mia-count'));
  const match = { table: 'msemr_goal', id };
  // Each answer points to the other method: the 409 says that the row exists, the 404 that it
  // doesn't. Without a limit the push could go back and forth between them.
  server.control.addRule({ match: { ...match, method: 'POST' }, do: { status: 409, body: {} } });
  server.control.addRule({ match: { ...match, method: 'PATCH' }, do: { status: 404, body: {} } });
  await window.push();
  const methods = server.control.requests().map(({ method }) => method);
  expect(methods).toEqual(['POST', 'PATCH']);
  // The entry keeps the method tried last, and the two requests count as one failed attempt.
  expect(await window.queued()).toEqual(['update msemr_goal 1']);
});

it('takes a server that stays silent for no fault of this device, also when a new row may have arrived', async () => {
  await open('platform');
  await window.clone('msemr_observation', window.id('session-ready-note'));
  const { apiClient } = await import('../../../api/apiClient');
  // Reads fail as well as writes, so the push can't find out whether the new row arrived either.
  for (const method of ['get', 'post'] as const)
    vi.spyOn(apiClient, method).mockRejectedValue(new Error('socket hang up'));
  const unanswered = { total: 1, pushed: 0, transientOnlySince: expect.any(String) };
  // The second push starts from a row that may already be on the server, and has to end like the
  // first.
  expect([await window.push(), await window.push()]).toMatchObject([unanswered, unanswered]);
});

describe.each(['record API', 'platform'] as const)('a lookup, through the %s', (path) => {
  let encounterId: string;
  // Points the session's encounter at a location; the id passed in decides which case a test is
  // about.
  const moveSession = (locationId: string) =>
    window.databaseService.updateRecord('msemr_encounter', encounterId, { kvt_location_id: locationId });

  beforeEach(async () => {
    await open(path);
    const session = await window.local('kvt_encounterassignment', window.id('session-today-1500'));
    encounterId = String(session?.kvt_encounter_id);
  });

  it('to a row that nobody has is left out; the rest of the change arrives', async () => {
    const before = window.remote('msemr_encounter', encounterId)?.kvt_location_id;
    await moveSession(crypto.randomUUID());
    // The change counts as pushed although its only new value was left out, which is why the
    // server must still show the earlier location.
    expect(await window.push()).toMatchObject({ pushed: 1 });
    expect(window.remote('msemr_encounter', encounterId)?.kvt_location_id).toBe(before);
    expect(server.control.problems()).toEqual([]);
  });

  it('to a row that only the server has goes out, and brings the row here', async () => {
    const [location] = await window.rows<{ id: string }>('SELECT id FROM msemr_location LIMIT 1');
    const id = location?.id ?? '';
    // Removes the location on this device only, so that the server is the one place left that
    // knows it.
    await window.rows('DELETE FROM msemr_location WHERE id = ?', id);
    await moveSession(id);
    await window.push();
    expect(window.remote('msemr_encounter', encounterId)).toMatchObject({ kvt_location_id: id });
    expect(await window.local('msemr_location', id)).toMatchObject({ id });
  });

  it('that could not be checked keeps the change queued, uncounted', async () => {
    // A 400 tells neither that the location exists nor that it doesn't. Leaving the lookup out, as
    // for a row that nobody has, would lose the user's choice.
    server.control.addRule({ match: { table: 'msemr_location' }, do: { status: 400, body: {} } });
    await moveSession(crypto.randomUUID());
    expect(await window.push()).toMatchObject({ total: 1, pushed: 0 });
    expect(await window.queued()).toEqual(['update msemr_encounter 0']);
  });
});

describe('a signed note whose version the server has yet to keep', () => {
  let note: string;
  let queue: typeof import('./sessionNoteVersionQueue');
  // A function, because the window it reads is a new one for each test.
  const session = () => window.id('session-submitted');
  const owed = () => window.rows('SELECT attempts, reason FROM session_note_version_pending');
  const VERSIONS = { path: '/api/v1/pull/session-note-versions/*' };

  beforeEach(async () => {
    await open('platform', { enablePreserveSignedNotes: true });
    queue = await import('./sessionNoteVersionQueue');
    note = window.id('session-submitted-note');
    await window.databaseService.updateRecord('msemr_observation', note, { kvtemr_valuetext: 'Later' });
    // A change outside the signed session. It shows that only the note's own session is held back.
    await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Other' });
    await queue.queueSessionNoteVersionFetch(session());
  });

  it('holds back the changes of its session alone, until the server answers', async () => {
    server.control.addRule({ match: VERSIONS, do: { status: 500, body: {} } });
    // The held note is not part of the total: the single change counted here is the goal.
    expect(await window.push()).toEqual({ total: 1, pushed: 1, parked: 0 });
    expect(await window.queued()).toEqual(['update msemr_observation 0']);
    // The failure is counted on the owed version, while the held change above stays at 0 attempts.
    expect(await owed()).toEqual([{ attempts: 1, reason: null }]);
    server.control.removeRule();
    const { retryHeldChangesNow } = await import('../order/pushLanes');
    // Lifts the wait that the failure brought, so the next push asks for the version at once.
    retryHeldChangesNow();
    await window.push();
    expect([await owed(), await window.queued()]).toEqual([[], []]);
  });

  it('is asked for again at once when the clock is put right after a failure', async () => {
    server.control.addRule({ match: VERSIONS, do: { status: 500, body: {} } });
    // The failure is noted three hours ahead of the real time. Only `Date` is faked, so the timers
    // that the push may rely on go on running.
    vi.useFakeTimers({ now: addHours(new Date(), 3), toFake: ['Date'] });
    await window.push();
    vi.useRealTimers();
    server.control.removeRule();
    // With the real clock back, the noted failure lies in the future. Nothing calls
    // `retryHeldChangesNow` here: the push itself must see that and not sit out the hours.
    await window.push();
    expect([await owed(), await window.queued()]).toEqual([[], []]);
  });

  it('is kept before a sign-out, however many there are, and their later changes follow', async () => {
    const { syncService } = await import('../../syncService');
    const sessions = await window.rows<{ id: string }>('SELECT id FROM kvt_encounterassignment LIMIT 24');
    // Up to 24 sessions owe a version on top of the one from the setup, so the sync before a
    // sign-out has to work through them all.
    for (const { id } of sessions) await queue.queueSessionNoteVersionFetch(id);
    await syncService.syncBeforeLogout();
    expect([await owed(), await window.queued()]).toEqual([[], []]);

    await queue.queueSessionNoteVersionFetch(session());
    server.control.addRule({ match: VERSIONS, do: { status: 500, body: {} } });
    // No record change is queued at this point, so the one change in the message is the owed
    // version itself: it alone holds up the sign-out.
    await expect(syncService.syncBeforeLogout()).rejects.toThrow('1 change(s) could not be synced');
    expect(await owed()).toEqual([{ attempts: 1, reason: null }]);
    // The server outlives this test, so the rule is taken away again.
    server.control.removeRule();
  });

  it('is given up after six failures', async () => {
    // Five failures are already stored, so this one push brings the sixth, after which the row is
    // gone instead of showing 6.
    await window.rows('UPDATE session_note_version_pending SET attempts = 5');
    server.control.addRule({ match: VERSIONS, do: { status: 500, body: {} } });
    await window.push();
    expect(await owed()).toEqual([]);
  });

  it('stays a submit’s when a co-signature asks for the same session', async () => {
    // The same id in capitals must find the row that is there: no second one appears, and its
    // reason stays null instead of becoming `cosign`.
    await queue.queueSessionNoteVersionFetch(session().toUpperCase(), undefined, 'cosign');
    expect(await owed()).toEqual([{ attempts: 0, reason: null }]);
    expect(await queue.hasOwedSessionNoteVersion(session())).toBe(true);
  });
});

describe('a signature', () => {
  // Signs as the clinician at this device's time, through the same database service that queues
  // the change for the push.
  const sign = async (session: string, name: string) => {
    const id = crypto.randomUUID();
    await window.databaseService.upsertRecord('kvt_attestation', id, {
      id,
      kvt_name: name,
      kvt_regardingobjectid: window.id(session),
      kvt_actorid: window.id('clinician'),
      kvt_occurredon: new Date().toISOString(),
    });
    return id;
  };
  const callbacks = {
    kickSignatureUploads: vi.fn(),
    refuseSignatureUpload: vi.fn(async () => undefined),
    discardSignature: vi.fn(async () => undefined),
    stampAttestationOccurredOn: vi.fn(async () => undefined),
  };

  beforeEach(async () => {
    // The stubs are shared by the tests of this group. Clearing drops the counted calls and keeps
    // what the stubs return.
    for (const callback of Object.values(callbacks)) callback.mockClear();
    // Undoes the shifted server clock that one of the tests below leaves behind.
    server.control.setClock({ stampOffsetMs: 0 });
    await open('platform', { enableSessionNoteSignatures: true });
    window.connectSync(callbacks);
  });

  it('is recorded, and its drawing follows', async () => {
    const id = await sign('session-ready', 'Caregiver Live Signature');
    await window.push();
    expect([await window.queued(), window.remote('kvt_attestation', id)?.deleted]).toEqual([[], false]);
    expect(callbacks.kickSignatureUploads).toHaveBeenCalledOnce();
  });

  it('of a clock that runs days ahead is recorded at the server’s time', async () => {
    // The server's clock is set back by three days, which to the server looks like a device three
    // days ahead. That is past the one day it allows, so the first delivery is refused.
    server.control.setClock({ stampOffsetMs: -3 * 86_400_000 });
    const id = await sign('session-ready', 'Caregiver Live Signature');
    await window.push();
    const occurredOn = Date.parse(String(window.remote('kvt_attestation', id)?.kvt_occurredon));
    // The corrected time is the signing time less the three days that the device is ahead, with a
    // minute's room for the run itself.
    expect(Math.abs(occurredOn - (Date.now() - 3 * 86_400_000))).toBeLessThan(60_000);
    // The new time is also stored on this device, once, before the record goes out again.
    expect(callbacks.stampAttestationOccurredOn).toHaveBeenCalledOnce();
  });

  // Both signatures are discarded; the rows differ only in how many notices the user gets, which
  // the last check counts.
  it.each([
    ['Caregiver Live Signature', 1],
    ['Service Provider Live Signature', 0],
  ])('that the note holds already is dropped; of a "%s" %i are told as lost', async (name, told) => {
    const { observeSyncNotices } = await import('../../status/syncNotices');
    const notices: string[] = [];
    observeSyncNotices((text) => notices.push(text));
    server.control.addRule({
      match: { path: '/api/v1/pull/attestations' },
      do: { status: 409, body: { code: 'already_signed' } },
    });
    const id = await sign('session-ready', name);
    await window.push();
    expect(callbacks.discardSignature).toHaveBeenCalledWith(id, expect.anything());
    expect(notices).toHaveLength(told);
  });

  it('waits for the person to sign in again when the renewed token is refused too', async () => {
    const { apiEvents } = await import('../../../http/apiEvents');
    const reauthRequired = vi.fn();
    apiEvents.on('reauthRequired', reauthRequired);
    // The rule also meets the request that is repeated with a renewed token, so renewing can't
    // help.
    server.control.addRule({ match: { path: '/api/v1/pull/attestations' }, do: { status: 401 } });
    await sign('session-ready', 'Caregiver Live Signature');
    await expect(window.push()).rejects.toThrow('HTTP 401');
    expect(reauthRequired).toHaveBeenCalledOnce();
    // A sign-in problem is no fault of the signature: it stays queued with 0 attempts and can go
    // out after the next sign-in.
    expect(await window.queued()).toEqual(['insert kvt_attestation 0']);
  });

  it('that the server refuses for good is kept here and never sent again', async () => {
    const id = await sign('session-ready', 'Supervising BCBA Live Signature');
    // No rule is set: the test server itself refuses, because this session's note has not been
    // submitted.
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(callbacks.refuseSignatureUpload).toHaveBeenCalledWith(id, 'note_not_submitted', expect.anything());
    // The queue entry is gone, yet the signature itself is still in the local database.
    expect(await window.local('kvt_attestation', id)).toMatchObject({ id });
  });
});

describe('changes that are pushed before a submit', () => {
  beforeEach(() => open('platform'));

  const pushOnly = async (tables: string[]) => {
    const { pushOnlyChanges } = await import('../pushOnlyChanges');
    const changes = await window.databaseService.getPendingChanges();
    // Only changes of the named tables are chosen. Records they refer to are left for
    // `pushOnlyChanges` to find.
    const ids = changes.filter(({ tableName }) => tables.includes(tableName)).map(({ id }) => id);
    await pushOnlyChanges(ids, window.signal, window.databaseService.connectionGeneration);
  };
  // Copies an existing observation of the session and sets its goal and performer, so a test can
  // make it depend on a new goal or leave the performer blank.
  const observe = async (goal: string, performer = window.id('clinician')) => {
    const [row] = await window.rows<{ id: string }>(
      'SELECT id FROM msemr_observation WHERE kvt_target_id = ? LIMIT 1',
      window.id('mia-count'),
    );
    return window.clone('msemr_observation', row?.id ?? '', {
      kvt_target_id: goal,
      kvt_encounterservice_id: window.id('session-ready'),
      kvt_performer_id: performer,
    });
  };

  it('take the new records along that they refer to, and nothing else', async () => {
    const goal = await window.clone('msemr_goal', window.id('mia-count'));
    // A second new goal that no observation refers to. It is the one insert that must still be
    // queued at the end.
    await window.clone('msemr_goal', window.id('mia-trials'));
    const observation = await observe(goal);
    await pushOnly(['msemr_observation']);
    expect(await window.queued()).toEqual(['insert msemr_goal 0']);
    expect(window.remote('msemr_observation', observation)).toMatchObject({ kvt_target_id: goal });
    expect(server.control.problems()).toEqual([]);
  });

  it('stay when such a record fails', async () => {
    await observe(await window.clone('msemr_goal', window.id('mia-count')));
    server.control.addRule({ match: { table: 'msemr_goal' }, do: { result: { error: 'No' } } });
    await pushOnly(['msemr_observation']);
    // The goal was tried and counts 1; the observation was never sent without it and stays at 0.
    // Sorting keeps the check free of the queue's order.
    expect((await window.queued()).sort()).toEqual(['insert msemr_goal 1', 'insert msemr_observation 0']);
  });

  it('go out although the missing performer of another one can’t be added', async () => {
    window.connectQueries({ signedInUserId: () => window.id('clinician') });
    // The blank performer is the one to be filled in with the signed-in user.
    await observe(window.id('mia-count'), ' ');
    const observation = await observe(window.id('mia-count'));
    // Makes the local database refuse every update of a performer, so filling in the blank one
    // fails. The second observation already has its performer and must go out regardless.
    await window.rows(`CREATE TRIGGER refuse_performers BEFORE UPDATE OF kvt_performer_id ON msemr_observation
      BEGIN SELECT RAISE(ABORT, 'refused'); END`);
    await pushOnly(['msemr_observation']);
    expect(window.remote('msemr_observation', observation)).toMatchObject({ deleted: false });
  });

  it('of a session that is submitted here only send its data first', async () => {
    const session = window.id('session-ready');
    await window.databaseService.updateRecord('kvt_encounterassignment', session, {
      statuscode: 'Submitted',
    });
    const observation = await observe(window.id('mia-count'));
    // Refuses the session's data, so the first push shows whether the submit waits for it.
    const rule = server.control.addRule({
      match: { table: 'msemr_observation' },
      do: { result: { error: 'No' } },
    });
    const tables = ['kvt_encounterassignment', 'msemr_observation'];
    await pushOnly(tables);
    // The observation did not arrive, so the submitted status must not be on the server yet. It
    // follows in the second push, once the data gets through.
    expect(window.remote('kvt_encounterassignment', session)?.statuscode).not.toBe(862590008);
    server.control.removeRule(rule);
    await pushOnly(tables);
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_observation', observation)).toMatchObject({ deleted: false });
    expect(window.remote('kvt_encounterassignment', session)?.statuscode).toBe(862590008);
  });

  it('wait for a push that has them on the wire', async () => {
    await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Mine' });
    const rule = server.control.addRule({ match: { table: 'msemr_goal' }, do: { hold: true } });
    const pushing = window.push();
    // Makes sure that the first push has its request at the server before the second begins;
    // otherwise either of them could be the one to send.
    await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
    // Not awaited yet: it waits for the held request, which only the next line releases.
    const chosen = pushOnly(['msemr_goal']);
    server.control.removeRule(rule);
    await Promise.all([pushing, chosen]);
    // Both pushes covered the same change, so a second request would mean that it was sent twice.
    expect(server.control.requests(undefined, '/api/v1/push')).toHaveLength(1);
  });
});
