/*
 * Runs whole submits against a test server and a local database, then compares what both hold.
 * Each test gets a window of its own, through which it reads and changes either side, while rules
 * on the shared server make answers fail, vanish or wait. The first group runs once for each push
 * path, the tests after it use the record API, and the last group uses the platform path. Sync is
 * paused in most places, so that the submit itself has to bring the data over; resuming it lets
 * the queue's push take part.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';

const SESSIONS = 'kvt_encounterassignment';
const READ_ASSIGNMENT = { table: SESSIONS, op: 'read' } as const;

const server = await serveTests();
/**
 * Set anew by each test or its beforeEach. The helpers below read these variables when called, so
 * a window has to be open first.
 */
let window: PushWindow;
let submit: (isOnline?: boolean) => Promise<void>;
let sweep: () => Promise<boolean>;
let sessionId: string;

const ledger = () => window.rows('SELECT * FROM session_submit_confirmation');
const status = async () => (await window.local(SESSIONS, sessionId))?.statuscode;

/** An observation with one trial that only this device has. */
async function recordObservation() {
  // Copies a seeded observation and one of its trials that has a code. The copied trial is pointed
  // at the copied observation; otherwise it would still belong to the seeded one.
  const [seeded] = await window.rows<{ id: string; trial: string }>(
    `SELECT o.id, c.id AS trial FROM msemr_observation o
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.kvt_encounterservice_id = ? AND c.msemr_obscomponentcode_id IS NOT NULL LIMIT 1`,
    sessionId,
  );
  const id = await window.clone('msemr_observation', seeded?.id ?? '');
  const trial = await window.clone('msemr_observationcomponent', seeded?.trial ?? '', {
    msemr_observation_id: id,
  });
  return { id, trial };
}

describe.each(PUSH_PATHS)('a submit through the %s', (path) => {
  // While sync is paused, pushSessionQueue answers false at once. The rows that a test finds on
  // the server after a submit were therefore sent by pushSubmittedSession, unless the test pushes
  // itself.
  beforeEach(async () => {
    window = await openPushWindow(server, path);
    sessionId = window.id('session-ready');
    const { SubmitEncounterService } = await import('./SubmitEncounterService');
    const { SubmitConfirmation } = await import('./SubmitConfirmation');
    const { syncService } = await import('../../sync/syncService');
    submit = (isOnline = true) => SubmitEncounterService.submit({ encounterServiceId: sessionId, isOnline });
    sweep = SubmitConfirmation.sweep;
    vi.spyOn(syncService, 'getIsOnline').mockReturnValue(true);
    // What the submit sends, and not what the queue sent before it.
    syncService.pause();
  });
  afterEach(async () => {
    vi.restoreAllMocks();
    vi.useRealTimers();
    await window.close();
  });

  it('brings the session with all its data to the server', async () => {
    const { id, trial } = await recordObservation();
    await submit();
    // The server holds the status as a number and the device as a name: 862590008 there goes with
    // "Submitted" here.
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: 862590008 });
    expect(window.remote('msemr_observation', id)).toMatchObject({ kvt_encounterservice_id: sessionId });
    expect(window.remote('msemr_observationcomponent', trial)).toMatchObject({ msemr_observation_id: id });
    expect(await status()).toBe('Submitted');
    expect(await ledger()).toMatchObject([{ assignmentId: sessionId, confirmedAt: expect.any(String) }]);

    // New rows are settled; the session's own change makes sure once more.
    expect(await window.queued()).toEqual([`update ${SESSIONS} 0`]);
    // The change that stayed queued is accepted once more without altering the submitted session.
    expect(await window.push()).toMatchObject({ total: 1, pushed: 1 });
    expect(await status()).toBe('Submitted');
    expect(server.control.problems()).toEqual([]);
  });

  // After the submit, the session's own change is still in the queue. Sent blindly, it would
  // submit the session again over the decision of the office. That must not happen whether the
  // device learns of the decision by a pull or first meets it while pushing.
  it.each([true, false])(
    'is not made again after the office has given the session back (pulled first: %s)',
    async (pullsFirst) => {
      await submit();
      window.changeElsewhere(SESSIONS, sessionId, { statuscode: 'Incomplete', kvt_submittedon: null });
      if (pullsFirst) await window.pull();
      await window.push();
      await window.pull();
      // 862590006 is what the server holds for "Incomplete". Device and server agree in the end,
      // and the stale change has left the queue.
      expect(window.remote(SESSIONS, sessionId)).toMatchObject({
        statuscode: 862590006,
        kvt_submittedon: null,
      });
      expect([await status(), await window.queued()]).toEqual(['Incomplete', []]);
    },
  );

  it('sends the many trials of a long session in several requests', async () => {
    const { id, trial } = await recordObservation();
    const fields = { msemr_observation_id: id };
    // With the recorded trial, the session now has at least 251 trials to send, which have to fit
    // into exactly two requests.
    for (let count = 0; count < 250; count++) await window.clone('msemr_observationcomponent', trial, fields);
    server.control.clearRequests();
    await submit();
    // The push paths name the table under different keys, so the pattern accepts both.
    const withTrials = /"(EntityLogicalName|t)":"msemr_observationcomponent"/;
    const sent = server.control
      .requests()
      .filter(({ path: to, body }) => /upsert$|push$/.test(to) && withTrials.test(body));
    expect(sent).toHaveLength(2);
    expect(await window.queued()).toEqual([`update ${SESSIONS} 0`]);
  });

  it('takes along a change that the server refused until it was given up, and leaves nothing of it behind', async () => {
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ? LIMIT 1',
      sessionId,
    );
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valueinteger: 33 });
    // Makes the queued change count as given up. The submit still takes the row along, because
    // pushSubmittedSession collects its rows from the session's tables and not from the list of
    // changes due.
    await window.rows('UPDATE __pending_changes SET attempts = 10');
    await submit();
    await window.push();
    expect(window.remote('msemr_observation', id)).toMatchObject({ kvtemr_valueinteger: 33 });
    expect(await window.queued()).toEqual([]);
    const { readDroppedClinicalDataFlag } = await import('../../sync/status/droppedClinicalData');
    // The value has reached the server after all, so the device must not report lost data.
    expect(await readDroppedClinicalDataFlag()).toBe(false);
  });

  it('takes along that a value was cleared', async () => {
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ? LIMIT 1',
      sessionId,
    );
    const column = 'msemr_valuetypequantityvalue';
    window.changeElsewhere('msemr_observation', id, { [column]: 7 });
    // The device has to hold the 7 first, so that setting null is a real change. The push must
    // then send the null and not leave the column out as empty.
    await window.pull();
    expect(await window.local('msemr_observation', id)).toMatchObject({ [column]: 7 });
    await window.databaseService.updateRecord('msemr_observation', id, { [column]: null });
    await submit();
    expect(window.remote('msemr_observation', id)).toMatchObject({ [column]: null });
  });

  it('is refused while the device fails to read what it has to send', async () => {
    const { id, trial } = await recordObservation();
    const claims = vi.spyOn(window.databaseService, 'claimPendingChanges');
    // Fails the submit on the device, before its rows are sent. The session must not reach the
    // server as submitted while its data stay behind.
    claims.mockRejectedValue(new Error('database disk image is malformed'));
    await expect(submit()).rejects.toThrow('Your session could not be sent to your organization.');
    // 862590007 is what the server holds for "ReadytoSubmit": it has seen nothing of the attempt,
    // and the device has put its own row back.
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: 862590007 });
    expect(await status()).toBe('ReadytoSubmit');
    claims.mockRestore();
    // Nothing of the failed attempt may stand in the way: the same rows go out once the claims
    // work again.
    await submit();
    expect(window.remote('msemr_observation', id)).toMatchObject({ kvt_encounterservice_id: sessionId });
    expect(window.remote('msemr_observationcomponent', trial)).toMatchObject({ msemr_observation_id: id });
  });

  it('that the server doesn’t keep is taken back, however often it is tried', async () => {
    const reason = 'The learner was at school.';
    // The server takes the rows here but doesn't keep the submit. The push is ok and the verdict
    // "notSubmitted", which leads to the text that asks for another try.
    server.control.verdict(sessionId, 'Failed', reason);
    // The second press shows that the first left nothing behind that would let it pass or change
    // its text.
    for (const _press of [1, 2]) {
      await expect(submit()).rejects.toThrow(
        'Cannot submit session: Your organization’s server did not accept this session. Please try again, and contact support if it keeps happening.',
      );
      // The restore brings back the status and the empty submit time, while the server's
      // validation result and reason remain for the user to read.
      expect(await window.local(SESSIONS, sessionId)).toMatchObject({
        statuscode: 'ReadytoSubmit',
        kvt_submittedon: null,
        kvt_validationstatus: 'Failed',
        kvt_form_reasondenied: reason,
      });
      // The restore has removed the attempt, so no later sweep follows up a submit that was taken
      // back.
      expect(await ledger()).toEqual([]);
    }
  });

  it('that the server refuses names the server, not the connection', async () => {
    server.control.verdict(sessionId, 'Failed');
    // Now the push itself is refused, and not merely left without effect. Without a version
    // conflict this gives the text that rules out the connection.
    server.control.setBehaviour({ unvalidatedSubmit: 'refuse' });
    await expect(submit()).rejects.toThrow('This is not a problem with your internet connection');
    expect(await status()).toBe('ReadytoSubmit');
  });

  it.each([
    ['its sign-in page', { status: 200, body: '<!DOCTYPE html><title>Guest network</title>' }],
    ['nothing', { status: 200, body: '' }],
    ['a status for nothing', { status: 204 }],
  ])('never was when a network answers with %s', async (_case, answer) => {
    // The rule has no match, so it isn't tied to a table or an operation. A status of 200 or 204
    // alone must not count as the server having taken the rows.
    server.control.addRule({ do: answer });
    await expect(submit()).rejects.toThrow('Your session could not be sent to your organization.');
    expect(await status()).toBe('ReadytoSubmit');
  });

  it('stands when only its answer was lost', async () => {
    // The push fails without a refusal, but the server is then seen holding the session. The
    // verdict "submitted" is enough for the submit to stand, and it is confirmed at once.
    server.control.scenario('lost-submit-answer');
    await submit();
    expect(await status()).toBe('Submitted');
    expect(await ledger()).toMatchObject([{ confirmedAt: expect.any(String) }]);
  });

  it.each([
    ['nothing', { status: 200, body: '' }],
    ['{}', { status: 200, body: {} }],
    ['null', { status: 200, body: null }],
    ['a message', { status: 200, body: { message: 'Blocked' } }],
  ])('never was when only its data were answered by a network, with %s', async (_case, answer) => {
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ? LIMIT 1',
      sessionId,
    );
    await window.databaseService.updateRecord('msemr_observation', id, { msemr_comment: 'Mine' });
    // The server's row now differs from what the device last saw, so the refused attempt is
    // followed by one that has to bring "Mine" to a changed row.
    window.changeElsewhere('msemr_observation', id, { msemr_valuetypequantityvalue: 7 });
    const match = { table: 'msemr_observation', op: 'upsert' } as const;
    // Spoils just one answer, the one to the observations. Later requests would reach the real
    // server, so the submit has to stop at this answer; otherwise the session would arrive without
    // its comment.
    server.control.addRule({ match, times: 1, do: answer });
    await expect(submit()).rejects.toThrow('Your session could not be sent to your organization.');
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: 862590007 });
    await submit();
    expect(window.remote('msemr_observation', id)).toMatchObject({ msemr_comment: 'Mine' });
  });

  it('takes what gave way to its note off this device, and nothing of other sessions', async () => {
    const { keepReplacedNote, readReplacedNotes } = await import('../../../queries/notes/replacedNotes');
    const other = window.id('session-today-1500');
    // Both sessions get a replaced note, so that a removal reaching beyond the submitted session
    // would show.
    for (const id of [sessionId, other]) await keepReplacedNote(window.databaseService, id, 'Mine');
    await submit();
    expect([await readReplacedNotes(sessionId), await readReplacedNotes(other)]).toEqual([[], ['Mine']]);
  });

  it('that another device has made already is not made again', async () => {
    const submittedOn = '2026-03-02T10:00:00.000Z';
    // Another device's time is not in this device's ledger of sent submits. That tells this case
    // from a submit of its own whose answer was lost.
    window.changeElsewhere(SESSIONS, sessionId, { statuscode: 862590008, kvt_submittedon: submittedOn });
    await expect(submit()).rejects.toThrow('This session has already been submitted.');
    expect(await status()).toBe('Submitted');
    // Offline the server isn't asked. The row that the first try brought up to date is enough, and
    // the user reads that the session is submitted, not that the device is offline.
    await expect(submit(false)).rejects.toThrow('This session has already been submitted.');
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ kvt_submittedon: submittedOn });
    expect(await window.queued()).toEqual([]);
  });

  it.each([
    [862590010, 'canceled', 'Canceled'],
    [2, 'deactivated', 'Inactive'],
  ])(
    'is refused when the organisation has taken the session back a moment ago: %s',
    async (code, word, name) => {
      // The device hasn't pulled this yet. It learns of it from the question that the submit asks
      // before it judges the local row.
      window.changeElsewhere(SESSIONS, sessionId, { statuscode: code, kvt_cancellationreason: 117540006 });
      await expect(submit()).rejects.toThrow(`This session was ${word} by your organization.`);
      expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: code });
      // The closure arrives with its reason, which the device also keeps as a name: 117540006
      // becomes "Holiday".
      expect(await window.local(SESSIONS, sessionId)).toMatchObject({
        statuscode: name,
        kvt_cancellationreason: 'Holiday',
      });
      expect(await window.queued()).toEqual([]);
    },
  );

  it('is refused when the organisation has given the session to a colleague a moment ago', async () => {
    // Says who is signed in, so that the new provider counts as somebody else.
    window.connectQueries({ signedInUserId: () => window.id('clinician') });
    const colleague = window.id('traveler');
    window.changeElsewhere(SESSIONS, sessionId, { kvt_encounterpractitioner_id: colleague });
    await expect(submit()).rejects.toThrow('Only this session’s provider can sign and submit it.');
    const untouched = { statuscode: 862590007, kvt_encounterpractitioner_id: colleague };
    expect(window.remote(SESSIONS, sessionId)).toMatchObject(untouched);
    // The refusal falls before the session is rewritten, so there is neither a changed status nor
    // a queued change.
    expect([await status(), await window.queued()]).toEqual(['ReadytoSubmit', []]);
  });

  it('that seemed lost, and had arrived, is known again', async () => {
    // The first rule lets the submit arrive and drops its answer; the second keeps the server from
    // being asked about it. The device can't know better and takes the submit back, although the
    // server holds it.
    const rules = [
      server.control.addRule({ match: { table: SESSIONS, op: 'upsert' }, do: { drop: 'after' } }),
      server.control.addRule({ match: READ_ASSIGNMENT, do: { status: 400 } }),
    ];
    await expect(submit()).rejects.toThrow('could not be sent');
    expect(await status()).toBe('ReadytoSubmit');
    for (const rule of rules) server.control.removeRule(rule);
    const arrived = window.remote(SESSIONS, sessionId);
    expect(arrived).toMatchObject({ statuscode: 862590008 });
    // Only the date is replaced, so real timers go on. Five minutes later a new submit would carry
    // another time; the equal time at the end shows that the first one was recognised and not
    // repeated.
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await submit();
    expect(await status()).toBe('Submitted');
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ kvt_submittedon: arrived?.kvt_submittedon });
  });

  it.each(['before', 'after'])(
    'that the end of the app cut off %s it was confirmed keeps its note as it was signed once the server was seen holding it',
    async (moment) => {
      const { SubmitConfirmation } = await import('./SubmitConfirmation');
      const { SyncCancelledError } = await import('../../../shared/calls/SyncCancelledError');
      const { featureFlagService } = await import('../../../ground/flags/featureFlagService');
      // Switches on all flags, among them the one without which keepSignedNote makes neither
      // snapshot nor version marker.
      vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
      const { verify } = SubmitConfirmation;
      // A cancellation stands for the end of the app. In the case "after" the real verification
      // runs first, so the submit is confirmed but finish is still not reached.
      vi.spyOn(SubmitConfirmation, 'verify').mockImplementationOnce(async (...submitted) => {
        if (moment === 'after') await verify(...submitted);
        throw new SyncCancelledError();
      });
      const kept = async () => [
        (await window.rows('SELECT * FROM session_note_signed_snapshot')).length,
        (await window.rows('SELECT * FROM session_note_version_pending')).length,
      ];
      await expect(submit()).rejects.toThrow(SyncCancelledError);
      // Neither the snapshot nor the version marker exists yet, as both are made in finish. The
      // sweep makes up for them in both cases.
      expect(await kept()).toEqual([0, 0]);
      await sweep();
      expect(await kept()).toEqual([1, 1]);
      expect(await ledger()).toMatchObject([{ confirmedAt: expect.any(String) }]);
    },
  );

  it('that was cut off as it was confirmed is not sent again once the office has given the session back', async () => {
    const { SubmitConfirmation } = await import('./SubmitConfirmation');
    const { SyncCancelledError } = await import('../../../shared/calls/SyncCancelledError');
    const { verify } = SubmitConfirmation;
    vi.spyOn(SubmitConfirmation, 'verify').mockImplementationOnce(async (...submitted) => {
      await verify(...submitted);
      throw new SyncCancelledError();
    });
    await expect(submit()).rejects.toThrow(SyncCancelledError);
    // Takes away the change that the submit queued, so that a change found after the sweep could
    // only come from the sweep.
    await window.rows('DELETE FROM __pending_changes');
    // The server's status is back at the one before the submit. As the submit was confirmed
    // earlier, this is a decision of the office and not a lost submit, and nothing may be sent
    // again.
    window.changeElsewhere(SESSIONS, sessionId, { statuscode: 862590007 });
    await sweep();
    expect(await window.queued()).toEqual([]);
  });

  it('is followed up while the server can’t be asked', async () => {
    // The rows arrive but can't be verified. The push alone lets the submit stand, and the ledger
    // keeps it as unconfirmed.
    const rule = server.control.addRule({ match: READ_ASSIGNMENT, do: { status: 400 } });
    await submit();
    expect(await ledger()).toMatchObject([{ confirmedAt: null, checks: 0 }]);
    // The sweep can't ask either, and reports that it achieved nothing.
    expect(await sweep()).toBe(false);
    server.control.removeRule(rule);

    // The server lost it: it is sent again, three times at the most, and after a day somebody is told.
    window.changeElsewhere(SESSIONS, sessionId, { statuscode: 862590007 });
    // The expected count after each sweep: three sweeps send the session again, and the fourth
    // leaves the count at 3.
    for (const repushes of [1, 2, 3, 3]) {
      await window.rows('DELETE FROM __pending_changes');
      // The count is above zero in each round, so the sweep has to answer true exactly when it
      // queued a change. The queue was emptied just before, so no older change can pass for one.
      expect(await sweep()).toBe(repushes > 0 && (await window.queued()).length > 0);
      expect(await ledger()).toMatchObject([{ repushes, escalatedAt: null }]);
    }
    // Moves the date on by a full day and leaves the timers real.
    vi.useFakeTimers({ now: Date.now() + 24 * 60 * 60_000, toFake: ['Date'] });
    await sweep();
    // Polled, since the entry need not be there at the moment the sweep resolves.
    await vi.waitFor(async () => expect(await ledger()).toMatchObject([{ escalatedAt: expect.any(String) }]));

    // Even after all repeats are used up and somebody was told, a submit that turns up on the
    // server is still confirmed.
    window.changeElsewhere(SESSIONS, sessionId, { statuscode: 862590008 });
    expect(await sweep()).toBe(true);
    expect(await ledger()).toMatchObject([{ confirmedAt: expect.any(String) }]);
  });
});

// Crosses who sends the data with how the server treats unchanged rows. In no case do the answers
// say what became of a row, so the device has to find out otherwise.
it.each([
  ['queue', 'a new version'],
  ['submit', 'a new version'],
  ['queue', 'no new version'],
  ['submit', 'no new version'],
])(
  'reaches a record service that answers each change with nothing, with data that the %s sends, unchanged rows getting %s',
  async (sender, unchanged) => {
    window = await openPushWindow(server, 'record API');
    server.control.setBehaviour({ savesWords: unchanged === 'no new version' });
    sessionId = window.id('session-ready');
    const { SubmitEncounterService } = await import('./SubmitEncounterService');
    const { syncService } = await import('../../sync/syncService');
    // Without the pause, the queue's push sends the data before the submit does.
    if (sender === 'submit') syncService.pause();
    server.control.addRule({ match: { op: 'upsert' }, do: { emptyAnswer: true } });
    const { id, trial } = await recordObservation();
    const note = window.id('session-ready-note');
    // A row that the server has already, beside the two new ones from recordObservation.
    await window.databaseService.updateRecord('msemr_observation', note, { msemr_comment: 'Calm' });

    await SubmitEncounterService.submit({ encounterServiceId: sessionId, isOnline: true });
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: 862590008 });
    expect(window.remote('msemr_observation', id)).toMatchObject({ kvt_encounterservice_id: sessionId });
    expect(window.remote('msemr_observationcomponent', trial)).toMatchObject({ msemr_observation_id: id });
    expect(window.remote('msemr_observation', note)).toMatchObject({ msemr_comment: 'Calm' });
    expect(await status()).toBe('Submitted');
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(server.control.problems()).toEqual([]);
    await window.close();
  },
);

it('reaches a record service that names none of its rows, and asks for them together', async () => {
  window = await openPushWindow(server, 'record API');
  sessionId = window.id('session-ready');
  const { SubmitEncounterService } = await import('./SubmitEncounterService');
  const { syncService } = await import('../../sync/syncService');
  syncService.pause();
  const { id, trial } = await recordObservation();
  const fields = { msemr_observation_id: id };
  // Together with the recorded trial these are at least 61 rows whose arrival the answers leave
  // open. Fewer than 10 GET requests in the whole submit show that they aren't asked for one by
  // one.
  for (let count = 0; count < 60; count++) await window.clone('msemr_observationcomponent', trial, fields);
  // What stays out of the request is no sign of a row that never arrived: a reference to nobody's row, an empty value.
  const note = window.id('session-ready-note');
  await window.clone('msemr_observation', note, { kvt_category_id: crypto.randomUUID() });
  await window.databaseService.updateRecord('msemr_observation', note, { msemr_comment: 'Calm' });
  // The server's row also has a value that the device doesn't know, which must not be taken for a
  // sign that the device's own change is missing.
  window.changeElsewhere('msemr_observation', note, { msemr_valuestring: 'Theirs' });

  server.control.addRule({ match: { op: 'upsert' }, do: { emptyAnswer: true } });
  server.control.clearRequests();
  await SubmitEncounterService.submit({ encounterServiceId: sessionId, isOnline: true });
  expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: 862590008 });
  expect(server.control.requests().filter(({ method }) => method === 'GET').length).toBeLessThan(10);
  await window.close();
});

it('names the server, and not the connection, each time that the record service takes all rows but one', async () => {
  window = await openPushWindow(server, 'record API');
  sessionId = window.id('session-ready');
  const { SubmitEncounterService } = await import('./SubmitEncounterService');
  const { syncService } = await import('../../sync/syncService');
  const { id, trial } = await recordObservation();
  const table = 'msemr_observationcomponent';
  const refused = await window.clone(table, trial, { msemr_observation_id: id });
  // The rules answer requests to one path that carry the refused row. Without `times` a rule has
  // no limit.
  const answerWith = (path: string, status: number, body: object, times?: number) =>
    server.control.addRule({ match: { path, id: refused }, times, do: { status, body } });
  // The first answer names the other trial and leaves this one out; later ones name no row at all.
  // When the row is sent to its own table it gets a 400 with a message, which marks a refusal by
  // the server and not a bad connection.
  answerWith('/record/north/api/record/upsert', 200, { [trial]: '7' }, 1);
  answerWith('/record/north/api/record/upsert', 200, {});
  answerWith(`/record/north/tables/${table}`, 400, { error: { message: 'Nonsense' } });
  const press = () => SubmitEncounterService.submit({ encounterServiceId: sessionId, isOnline: true });

  syncService.pause();
  await expect(press()).rejects.toThrow('This is not a problem with your internet connection');
  // From now on that row goes alone. The queue's push has tried it before.
  syncService.resume();
  // Now the queue's push comes before the submit. Having met the refusal there already must not
  // change the text that the user reads.
  await expect(press()).rejects.toThrow('This is not a problem with your internet connection');
  expect(window.remote(SESSIONS, sessionId)).toMatchObject({ statuscode: 862590007 });
  // Whether the server has the row can't be told.
  server.control.addRule({ match: { table, op: 'read' }, do: { status: 400 } });
  // With the reads failing too, a refusal can no longer be told from an answer that got lost, so
  // the text falls back to the connection.
  await expect(press()).rejects.toThrow('Check your internet connection');
  await window.close();
});

// Conditions that don't depend on the push path, and single calls of the direct push. All of them
// run on the platform path with sync paused at the start.
describe('a session', () => {
  beforeEach(async () => {
    window = await openPushWindow(server, 'platform');
    sessionId = window.id('session-ready');
    const { SubmitEncounterService } = await import('./SubmitEncounterService');
    const { syncService } = await import('../../sync/syncService');
    submit = (isOnline = true) => SubmitEncounterService.submit({ encounterServiceId: sessionId, isOnline });
    syncService.pause();
  });
  afterEach(() => window.close());

  it('isn’t submitted before the miles of its drive can go out', async () => {
    const { oweFullRepull, clearOwedRepull } = await import('../../sync/pull/owed/owedRepulls');
    await window.databaseService.updateRecord(SESSIONS, sessionId, { kvt_mileage: 12.5 });
    // As long as the table's full pull is owed, the changed miles are held back. Submitting now
    // would leave them behind, so the submit is refused before it sends anything.
    await oweFullRepull([{ table: SESSIONS, awaitedColumn: null }]);
    await expect(submit()).rejects.toThrow('This session’s details could not be checked.');
    await clearOwedRepull(SESSIONS);
    await submit();
    // One submit brings both the miles and the status, once nothing holds them back.
    expect(window.remote(SESSIONS, sessionId)).toMatchObject({ kvt_mileage: 12.5, statuscode: 862590008 });
  });

  it('isn’t submitted without a connection', async () => {
    await expect(submit(false)).rejects.toThrow('Cannot submit session: Your device is offline');
    // Here the device believes it is online. The push is dropped before it arrives and the check
    // fails as well, so the submit is taken back together with its ledger entry.
    server.control.addRule({ match: { path: '/api/v1/push' }, do: { drop: 'before' } });
    server.control.addRule({ match: READ_ASSIGNMENT, do: { status: 400 } });
    await expect(submit()).rejects.toThrow('Your session could not be sent to your organization.');
    expect(await status()).toBe('ReadytoSubmit');
    expect(await ledger()).toEqual([]);
  });

  it.each([
    ['Canceled', 'canceled'],
    ['Inactive', 'deactivated'],
    ['PendingDelete', 'deactivated'],
  ])('that the organization made %s isn’t submitted, online or not', async (statuscode, word) => {
    // Written straight to the local table, so nothing is queued and the server isn't told.
    await window.rows(`UPDATE ${SESSIONS} SET statuscode = ? WHERE id = ?`, statuscode, sessionId);
    // The offline case shows the order of the checks: the user reads that the organization took
    // the session back, and not that the device is offline.
    for (const isOnline of [true, false]) {
      await expect(submit(isOnline)).rejects.toThrow(`This session was ${word} by your organization.`);
    }
  });

  it.each([
    ['Canceled', null, 'This session was canceled by your organization.'],
    ['Submitted', '2026-03-02 10:00:00', 'This session has already been submitted.'],
  ])('that a sync brings as %s while its data are sent stays so', async (statuscode, submittedOn, reason) => {
    const pendingChanges = await import('../../../queries/pendingChangeReads');
    // Puts the closure into the row after the first check and before the rewrite, where a sync
    // could also bring it. The empty set makes sendRest return without a push, so the check inside
    // the rewrite has to notice the closure.
    vi.spyOn(pendingChanges, 'changesBesideSubmit').mockImplementationOnce(async (id) => {
      const closure = `UPDATE ${SESSIONS} SET statuscode = ?, kvt_submittedon = ? WHERE id = ?`;
      await window.rows(closure, statuscode, submittedOn, id);
      return new Set();
    });
    await expect(submit()).rejects.toThrow(reason);
    // The closure is not overwritten, and no submit is left in the queue.
    expect([await status(), await window.queued()]).toEqual([statuscode, []]);
  });

  it('is submitted only when the entries that were deleted are gone from the server too', async () => {
    const { syncService } = await import('../../sync/syncService');
    const table = 'msemr_observationcomponent';
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      `SELECT c.id FROM ${table} c JOIN msemr_observation o ON o.id = c.msemr_observation_id
       WHERE o.kvt_encounterservice_id = ? LIMIT 1`,
      sessionId,
    );
    // While sync is paused the deletion can't go out, and it is still queued when sendRest looks
    // again. After the resume the queue's push takes it along before the submit.
    await window.delete(table, id);
    await expect(submit()).rejects.toThrow('Your session could not be sent to your organization.');
    expect(await status()).toBe('ReadytoSubmit');
    syncService.resume();
    await submit();
    // The server keeps the row and marks it as deleted.
    expect(window.remote(table, id)).toMatchObject({ deleted: true });
  });

  it('whose data got no answer gives up nothing that is changed afterwards, here or elsewhere', async () => {
    const table = 'msemr_observation';
    const mine = window.id('session-ready-note');
    await window.databaseService.updateRecord(table, mine, { msemr_comment: 'First' });
    const theirs = await window.clone(table, mine, { msemr_comment: 'First' });
    // The first send arrives and its answer is lost, so the device can't tell whether the server
    // has "First".
    server.control.addRule({ match: { table }, times: 1, do: { drop: 'after' } });
    const { ostrelDirectPushService } = await import('../../sync/push/submit/ostrelDirectPushService');
    await expect(ostrelDirectPushService.upsertRecords(table, table, [mine, theirs], true)).rejects.toThrow();
    // One row gets a newer value here, the other one on the server. Neither may fall back to
    // "First" when the unanswered send is settled.
    await window.databaseService.updateRecord(table, mine, { msemr_comment: 'Second' });
    window.changeElsewhere(table, theirs, { msemr_comment: 'Second' });
    // An unanswered send holds its rows back for a while. Five minutes on, the push may send them
    // again.
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    for (const id of [mine, theirs])
      expect(window.remote(table, id)).toMatchObject({ msemr_comment: 'Second' });
    expect(await window.queued()).toEqual([]);
  });

  it('that was new, and whose answer was lost, gives up nothing that is changed before the next start', async () => {
    const { ostrelDirectPushService } = await import('../../sync/push/submit/ostrelDirectPushService');
    const { databaseService } = window;
    const note = await window.clone('msemr_observation', window.id('session-ready-note'));
    const session = await window.clone(SESSIONS, window.id('session-today-1500'));
    // Covers one send of the note and one of the session: both rows arrive, and both answers are
    // lost.
    server.control.addRule({ match: { op: 'upsert' }, times: 2, do: { drop: 'after' } });
    const { upsertRecords, updateRecords } = ostrelDirectPushService;
    await expect(upsertRecords('msemr_observation', 'msemr_observation', [note], true)).rejects.toThrow();
    await expect(updateRecords(SESSIONS, SESSIONS, [session], false)).rejects.toThrow();
    await databaseService.updateRecord('msemr_observation', note, { msemr_comment: 'Newer' });
    await databaseService.updateRecord(SESSIONS, session, { kvt_duration: 47 });

    // Closes the database and opens it again, as at the next start of the app. The newer values
    // have to survive this and then replace what the server took before.
    await databaseService.close();
    await databaseService.initializeFromDownload();
    vi.useFakeTimers({ toFake: ['Date'] });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    expect(window.remote('msemr_observation', note)).toMatchObject({ msemr_comment: 'Newer' });
    expect(window.remote(SESSIONS, session)).toMatchObject({ kvt_duration: 47 });
  });

  it('that changes on the way is sent again afterwards', async () => {
    const { ostrelDirectPushService } = await import('../../sync/push/submit/ostrelDirectPushService');
    const { id } = await recordObservation();
    const send = () =>
      ostrelDirectPushService.upsertRecords('msemr_observation', 'msemr_observation', [id], true);
    const rule = server.control.addRule({ match: { table: 'msemr_observation' }, do: { hold: true } });
    const sending = send();
    // Waits until the request is under way, so that the change below comes too late for it.
    await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
    await window.databaseService.updateRecord('msemr_observation', id, { kvtemr_valuetext: 'Calm' });
    server.control.removeRule(rule);
    // The send itself succeeds and gives a version for the row. The change made meanwhile wasn't
    // part of it and must not be settled with it.
    expect(await sending).toEqual({ [id]: expect.any(String) });
    expect(await window.queued()).toContain('update msemr_observation 0');
  });

  it('whose rows another push took over is left to that push', async () => {
    const { ostrelDirectPushService } = await import('../../sync/push/submit/ostrelDirectPushService');
    const { acquirePushHold } = await import('../../sync/push/order/pushHolds');
    const { id } = await recordObservation();
    const rule = server.control.addRule({ match: READ_ASSIGNMENT, do: { hold: true } });
    // Points the observation at a session with a new id. Sending it leads to a read of the session
    // table first, where the rule holds it, before the observation itself goes out.
    await window.rows(
      'UPDATE msemr_observation SET kvt_encounterservice_id = ? WHERE id = ?',
      crypto.randomUUID(),
      id,
    );
    const sending = ostrelDirectPushService.upsertRecords(
      'msemr_observation',
      'msemr_observation',
      [id],
      true,
    );
    await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
    // A hold of a later connection generation takes the row over from the send that is still
    // waiting.
    const generation = window.databaseService.connectionGeneration + 1;
    expect(acquirePushHold('msemr_observation', id, { generation })).not.toBeNull();
    server.control.removeRule(rule);
    // The first push notices the loss before it has sent the row, so the two pushes don't both
    // send it.
    await expect(sending).rejects.toMatchObject({ name: 'UploadHoldsTakenOverError', afterSent: false });
  });
});
