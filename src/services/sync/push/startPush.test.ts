/*
 * Runs pushes of locally queued changes against a test server and checks what reaches it and what
 * stays queued. A test changes rows through `window`, sets rules for how the server answers,
 * pushes, and then compares the returned counts, the queue and the server's rows. Entries of the
 * queue read as operation, table and failed attempts, so "update msemr_goal 0" has had no attempt
 * counted against it. The tests share one server and the variable `window`, so they have to run
 * one after another, with a window opened before use and closed at the end. Those in the describe
 * block run once for each push path.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { RuleEffect } from '../../../../practice-server/traffic/Rules';
import {
  openPushWindow,
  PUSH_PATHS,
  type PushPath,
  type PushWindow,
} from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';

/**
 * Compared with toEqual, this also rules out further fields that are set, such as the
 * transientOnlySince of a push that met a busy server.
 */
const PUSHED_ALL = (count: number) => ({ total: count, pushed: count, parked: 0 });

/**
 * The same "try again later" as each path words it: the platform inside a result, the record API
 * as an HTTP status. Indexed by the path under test.
 */
const BUSY = { platform: { result: { retry: true } }, 'record API': { status: 503, body: 'Busy' } };

/**
 * An answer that really comes from the server and rejects the content, in the form of each path.
 * Unlike the foreign answers below, it costs the change an attempt.
 */
const REFUSED: Record<PushPath, RuleEffect> = {
  platform: { result: { error: 'Nonsense', code: 'invalid_change' } },
  'record API': { status: 400, body: { error: { message: 'Nonsense' } } },
};

/** What networks put in the place of an answer. */
const FOREIGN_ANSWERS: [string, RuleEffect][] = [
  ['a sign-in page', { status: 200, body: '<!DOCTYPE html><title>Guest network</title>' }],
  ['the page of a filter', { status: 403, body: '<html>Blocked</html>' }],
  ['a page that knows no such address', { status: 404, body: '<html>Not found</html>' }],
  ['a page that calls the request bad', { status: 400, body: '<html>Bad request</html>' }],
  ['a piece of an answer', { status: 200, body: '{"id":"8c23' }],
];
/**
 * Kept apart from the list above because the delete test must not use it: for a delete, an empty
 * answer can be the server's real one, as the test of emptied answers shows.
 */
const NOTHING: [string, RuleEffect] = ['nothing', { status: 200, body: '' }];

const server = await serveTests();
let window: PushWindow;

/** New ones, which go out as lists. Gives their ids. */
async function queueObservations(count: number): Promise<string[]> {
  // A seeded row serves as the pattern, so the copies have valid values in the columns that the
  // tests don't care about. The fresh id and the null version make each copy a new record, which
  // is queued as an insert.
  const [seeded] = await window.rows<{ id: string }>(
    'SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ? LIMIT 1',
    window.id('session-ready'),
  );
  const observation = await window.local('msemr_observation', seeded?.id ?? '');
  const ids = Array.from({ length: count }, () => crypto.randomUUID());
  await window.databaseService.upsertRecords(
    ids.map((recordId) => ({
      table: 'msemr_observation',
      recordId,
      allFields: { ...observation, id: recordId, version: null },
    })),
  );
  return ids;
}

it('sends a long queue request by request, and leaves the rest when one fails as a whole', async () => {
  window = await openPushWindow(server, 'platform');
  const { databaseService } = window;
  const ids = await queueObservations(450);
  // Hits the second push request. The 450 rows go out as 200, 200 and 50, so the first 200 get
  // through, the next 200 fail together and the last 50 are never sent.
  const match = { path: '/api/v1/push', nth: 2 };
  server.control.addRule({ match, times: 1, do: { status: 503, body: 'Busy' } });
  expect(await window.push()).toMatchObject({ total: 450, pushed: 200, parked: 0 });
  expect(server.control.requests(undefined, '/api/v1/push')).toHaveLength(2);
  // The set folds 250 equal entries into one, which shows that neither the failed rows nor the
  // unsent ones had an attempt counted.
  expect(new Set(await window.queued())).toEqual(new Set(['insert msemr_observation 0']));

  // Made ready and never sent: what changes now has nothing to wait for.
  const last = ids.at(-1) ?? '';
  // The last id belongs to the 50 that were not sent, so the new text simply becomes part of the
  // waiting insert. That is why the next push counts 250 changes and not 251.
  await databaseService.updateRecord('msemr_observation', last, { kvtemr_valuetext: 'Calm' });
  expect(await window.push()).toEqual(PUSHED_ALL(250));
  // Only the rows of the request that failed may be on the server already: it is asked for each of them.
  const asked = server.control.requests().filter(({ path }) => path.startsWith('/api/v1/pull/'));
  expect(asked).toHaveLength(200);
  expect(window.remote('msemr_observation', last)).toMatchObject({ kvtemr_valuetext: 'Calm' });
  expect(server.control.problems()).toEqual([]);
  await window.close();
});

it('keeps what happens to the rows of a long queue between their claim and their answer', async () => {
  window = await openPushWindow(server, 'platform');
  const { databaseService } = window;
  const ids = await queueObservations(250);
  // Holds the first request open at the server, which gives the test time to change rows while the
  // push is under way.
  const rule = server.control.addRule({ match: { path: '/api/v1/push' }, times: 1, do: { hold: true } });
  const pushing = window.push();
  // Waits until the whole queue is claimed, not just the rows of the held request. An edit made
  // before the claim would merge into its insert, and the test would prove nothing.
  await vi.waitFor(async () => {
    const claimed = await window.rows('SELECT 1 FROM __pending_changes WHERE sentValues IS NOT NULL');
    expect(claimed).toHaveLength(250);
  }, 10_000);
  // One of each is on the wire, the other waits for the next request.
  const changed = [ids[0] ?? '', ids[240] ?? ''];
  // With 200 rows to a request, the indexes 0 and 1 are in the one that is held, while 240 and 241
  // are claimed but not yet sent. An edit or a delete has to survive in both positions.
  const deleted = [ids[1] ?? '', ids[241] ?? ''];
  for (const id of changed)
    await databaseService.updateRecord('msemr_observation', id, { kvtemr_valuetext: 'Calm' });
  for (const id of deleted) await window.delete('msemr_observation', id);
  server.control.removeRule(rule);
  expect(await pushing).toEqual(PUSHED_ALL(250));
  // The 250 inserts are through with the values they were claimed with, and what came later is
  // left as four changes of its own. Sorting makes the comparison independent of the order in the
  // queue.
  expect((await window.queued()).sort()).toEqual([
    'delete msemr_observation 0',
    'delete msemr_observation 0',
    'update msemr_observation 0',
    'update msemr_observation 0',
  ]);
  expect(await window.push()).toEqual(PUSHED_ALL(4));
  for (const id of changed)
    expect(window.remote('msemr_observation', id)).toMatchObject({ kvtemr_valuetext: 'Calm' });
  for (const id of deleted) expect(window.remote('msemr_observation', id)).toMatchObject({ deleted: true });
  expect(server.control.problems()).toEqual([]);
  await window.close();
});

it('counts nothing against a change that the server had no time for', async () => {
  window = await openPushWindow(server, 'record API');
  await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Mine' });
  // A 408 is about time and not about the content of the change, so the count stays at 0 and the
  // change goes through once the rule is gone.
  const rule = server.control.addRule({ match: { table: 'msemr_goal' }, do: { status: 408 } });
  await window.push();
  expect(await window.queued()).toEqual(['update msemr_goal 0']);
  server.control.removeRule(rule);
  expect(await window.push()).toEqual(PUSHED_ALL(1));
  await window.close();
});

it('is through with what the server took and answered with nothing', async () => {
  window = await openPushWindow(server, 'record API');
  // Without `times` the rules stay in force for the whole test, so the repeated pushes below get
  // empty answers to their writes as well.
  for (const op of ['delete', 'upsert'] as const) {
    server.control.addRule({ match: { op }, do: { emptyAnswer: true } });
  }
  const [removed] = await window.rows<{ id: string }>('SELECT id FROM kvt_goallifecycleactivity LIMIT 1');
  await window.delete('kvt_goallifecycleactivity', removed?.id ?? '');
  // For a delete one empty answer is enough: it counts as pushed at once. The insert and the
  // update further down are given a second push before the queue has to be empty.
  expect(await window.push()).toEqual(PUSHED_ALL(1));

  await queueObservations(1);
  await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Mine' });
  // The server is asked once more: somebody on the way may have answered in its place.
  await window.push();
  await window.push();
  expect(await window.queued()).toEqual([]);
  await window.close();
});

it('keeps a new row of a session until the server has given it a version', async () => {
  window = await openPushWindow(server, 'record API');
  const [id = ''] = await queueObservations(1);
  const match = { table: 'msemr_observation' };
  // The answer is a success that names the id but no version. Without a version a later change
  // would have nothing to start from, so the row stays an insert, with one attempt counted, and
  // the next push settles it.
  server.control.addRule({ match, times: 1, do: { status: 201, body: { id } } });
  await window.push();
  expect(await window.queued()).toEqual(['insert msemr_observation 1']);
  await window.push();
  expect(await window.queued()).toEqual([]);
  expect(window.remote('msemr_observation', id)).toMatchObject({ deleted: false });
  await window.close();
});

describe.each(PUSH_PATHS)('through the %s', (path) => {
  beforeEach(async () => {
    // Opened anew for each test, so neither the queue nor the local rows of one test reach the
    // next.
    window = await openPushWindow(server, path);
  });
  afterEach(async () => {
    // Some tests replace Date; the real clock has to be back before the window closes and the next
    // test starts.
    vi.useRealTimers();
    await window.close();
  });

  /** An observation of today's session with one trial, new on this device. */
  async function recordObservation(sessionId = window.id('session-ready')) {
    // The pattern comes from the seeded session even when the copy is meant for another one,
    // because a session that was just cloned has no observations to copy.
    const [seeded] = await window.rows<{ id: string; trial: string }>(
      `SELECT o.id, c.id AS trial FROM msemr_observation o
       JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
       WHERE o.kvt_encounterservice_id = ? LIMIT 1`,
      window.id('session-ready'),
    );
    const id = await window.clone('msemr_observation', seeded?.id ?? '', {
      kvt_encounterservice_id: sessionId,
    });
    // The trial has to point at the new observation. That makes the two inserts depend on each
    // other, which the tests of order and of held back changes build on.
    const trial = await window.clone('msemr_observationcomponent', seeded?.trial ?? '', {
      msemr_observation_id: id,
    });
    return { id, trial };
  }

  it('sends creates, updates and deletes, parents first, and takes over the versions', async () => {
    const { databaseService } = window;
    const { id, trial } = await recordObservation();
    const goal = window.id('mia-count');
    await databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'Wave first' });
    const [removed] = await window.rows<{ id: string }>('SELECT id FROM kvt_goallifecycleactivity LIMIT 1');
    await window.delete('kvt_goallifecycleactivity', removed?.id ?? '');

    // Four changes: the inserts of the observation and its trial, the update of the goal and the
    // delete of the activity.
    expect(await window.push()).toEqual(PUSHED_ALL(4));
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_observationcomponent', trial)).toMatchObject({ msemr_observation_id: id });
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_instructions: 'Wave first' });
    expect(window.remote('kvt_goallifecycleactivity', removed?.id ?? '')).toMatchObject({ deleted: true });
    expect(server.control.problems()).toEqual([]);

    // The next change is made from the version that the server has just given.
    await databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'Wave twice' });
    await databaseService.updateRecord('msemr_observation', id, { kvtemr_valuetext: 'Calm' });
    expect(await window.push()).toEqual(PUSHED_ALL(2));
    expect(server.control.problems()).toEqual([]);
  });

  it('sends what was recorded on a new goal after the goal', async () => {
    const goal = await window.clone('msemr_goal', window.id('mia-count'));
    const [recorded] = await window.rows<{ id: string; observation: string }>(
      'SELECT id, msemr_observation_id AS observation FROM msemr_observationcomponent LIMIT 1',
    );
    // The observation points at the new goal and the component at the observation, a chain of
    // three inserts that can only arrive in that order.
    const changes = { kvt_target_id: goal, kvt_encounterservice_id: window.id('session-ready') };
    const observation = await window.clone('msemr_observation', recorded?.observation ?? '', changes);
    await window.clone('msemr_observationcomponent', recorded?.id ?? '', {
      msemr_observation_id: observation,
    });

    expect(await window.push()).toEqual(PUSHED_ALL(3));
    expect(window.remote('msemr_observation', observation)).toMatchObject({ kvt_target_id: goal });
    expect(server.control.problems()).toEqual([]);
  });

  it('sends a target before its prompt levels, and names the one in force once that is through', async () => {
    // Target and prompt level point at each other: the level names its target, and the target
    // names the level in force. Neither can be sent complete before the other exists, so the
    // target goes first and the name of its level follows later.
    const goal = await window.clone('msemr_goal', window.id('mia-count'));
    const level = { kvt_target_id: goal, kvt_name: 'Model', kvt_sequence: 1 };
    // `first` becomes the level in force right away; `second` is the pattern for the one that
    // replaces it.
    const [first, second] = await Promise.all(
      [1, 2].map(() => window.clone('kvt_promptlevel', window.id('prompt-gesture'), level)),
    );
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_activeprompt_id: first });
    await window.push();
    await window.push();
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_activeprompt_id: first });

    const next = await window.clone('kvt_promptlevel', second ?? '', { kvt_name: 'Touch' });
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_activeprompt_id: next });
    await window.push();
    // Somebody else's change lands between the two pushes, when the new level may be through but
    // the target's reference to it still has to follow. The reference must not get lost over it.
    window.changeElsewhere('msemr_goal', goal, { msemr_name: 'Theirs' });
    await window.push();
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_activeprompt_id: next });

    const last = await window.clone('kvt_promptlevel', next, { kvt_name: 'Look' });
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_activeprompt_id: last });
    // This time the other change is there before the first push. Both have to survive: the level
    // chosen here and the name given elsewhere, as they are different fields.
    window.changeElsewhere('msemr_goal', goal, { msemr_name: 'Theirs again' });
    await window.push();
    await window.push();
    expect(window.remote('msemr_goal', goal)).toMatchObject({
      kvt_activeprompt_id: last,
      msemr_name: 'Theirs again',
    });

    const latest = await window.clone('kvt_promptlevel', last, { kvt_name: 'Point' });
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_activeprompt_id: latest });
    // A change of an earlier version of the app.
    await window.rows('UPDATE __pending_changes SET baseValues = NULL');
    // Now the two sides have to be brought together without the stored base values, and still
    // neither the level nor the other name may be lost.
    window.changeElsewhere('msemr_goal', goal, { msemr_name: 'Theirs once more' });
    await window.push();
    await window.push();
    expect(window.remote('msemr_goal', goal)).toMatchObject({
      kvt_activeprompt_id: latest,
      msemr_name: 'Theirs once more',
    });
    expect(await window.queued()).toEqual([]);
    expect(server.control.problems()).toEqual([]);
  });

  it('keeps the prompt level of a new target whose answer was lost', async () => {
    // Only Date is faked. Timers keep running for real, so requests and their timeouts work as
    // usual while the test moves the clock by hand.
    vi.useFakeTimers({ toFake: ['Date'] });
    const goal = await window.clone('msemr_goal', window.id('mia-count'));
    const changes = { kvt_target_id: goal, kvt_name: 'Model' };
    const level = await window.clone('kvt_promptlevel', window.id('prompt-gesture'), changes);
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_activeprompt_id: level });
    // The server carries the request out and the answer gets lost on the way, so the device can't
    // tell whether the target exists. The rule applies once; what follows is answered normally.
    server.control.addRule({ match: { table: 'msemr_goal' }, times: 1, do: { drop: 'after' } });
    await window.push();
    await window.push();
    // What is left waits until the first request can't land any more.
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    // Looks at the local row too: taking over the server's target, which was created without the
    // level, must not wipe the choice on this device.
    expect(await window.local('msemr_goal', goal)).toMatchObject({ kvt_activeprompt_id: level });
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_activeprompt_id: level });
    expect(await window.queued()).toEqual([]);
  });

  it('keeps what was changed while it was on the wire', async () => {
    const goal = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'First' });
    const rule = server.control.addRule({ match: { table: 'msemr_goal', op: 'upsert' }, do: { hold: true } });
    const pushing = window.push();
    // One application of the rule means that the request has reached the server. A change made
    // earlier could still be part of that request.
    await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_requiredmaterial: 'Cards' });
    server.control.removeRule(rule);
    expect(await pushing).toEqual(PUSHED_ALL(1));
    // The push was successful for what it had sent, yet the field changed meanwhile must stay
    // queued. Removing the entry on success without comparing would lose the cards.
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
    await window.push();
    expect(window.remote('msemr_goal', goal)).toMatchObject({
      kvt_instructions: 'First',
      kvt_requiredmaterial: 'Cards',
    });
    expect(server.control.problems()).toEqual([]);
  });

  it('sends an unanswered change again, and newer content only when the first request cannot land any more', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const goal = window.id('mia-count');
    const change = { kvt_instructions: 'First' };
    await window.databaseService.updateRecord('msemr_goal', goal, change);
    server.control.addRule({ match: { table: 'msemr_goal', op: 'upsert' }, do: BUSY[path] });
    const outcome = await window.push();
    // A busy answer is reported as a time since which there were only passing failures, and no
    // attempt is counted.
    expect(outcome).toMatchObject({ total: 1, pushed: 0, transientOnlySince: expect.any(String) });
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
    server.control.removeRule();

    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'Second' });
    // The server works again, but the first request might still be carried out late and overwrite
    // the newer text with "First". So nothing goes out until five minutes have passed on the
    // clock.
    expect(await window.push()).toMatchObject({ pushed: 0 });
    vi.setSystemTime(Date.now() + 5 * 60_000);
    expect(await window.push()).toEqual(PUSHED_ALL(1));
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_instructions: 'Second' });
  });

  it('sends newer content at once when all that became of the first request was a new token', async () => {
    const goal = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'First' });
    // The server turns the first request away for its expired token, so it can't land later. The
    // clock isn't moved in this test: if the newer text had to wait as after a busy answer, the
    // last check would fail.
    server.control.setTokens({ expireAccess: true });
    await window.push();
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'Second' });
    await window.push();
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_instructions: 'Second' });
  });

  it.each([
    ...FOREIGN_ANSWERS,
    NOTHING,
    ['an empty list', { status: 200, body: '[]' }],
    ['an empty object', { status: 200, body: '{}' }],
  ])('keeps what was recorded when a network answered with %s', async (_case, answer) => {
    // Without a match the rule covers every request, reads included, as a network that answers in
    // the server's place would.
    server.control.addRule({ do: answer });
    const { trial } = await recordObservation();
    const goal = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'Wave first' });
    await window.push();
    // All of them, and no attempt counts against one.
    expect((await window.queued()).filter((change) => change.endsWith(' 0'))).toHaveLength(3);

    server.control.removeRule();
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_observationcomponent', trial)).toMatchObject({ deleted: false });
    expect(window.remote('msemr_goal', goal)).toMatchObject({ kvt_instructions: 'Wave first' });
  });

  it.each(FOREIGN_ANSWERS)('keeps a delete that a network answered with %s', async (_case, answer) => {
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(
      'SELECT id FROM kvt_goallifecycleactivity LIMIT 1',
    );
    // A 404 page is the tempting case: taken for the server's word, it would mean that the row is
    // gone already, and the delete would leave the queue without having been carried out.
    server.control.addRule({ do: answer });
    await window.delete('kvt_goallifecycleactivity', id);
    await window.push();
    expect(await window.queued()).toEqual(['delete kvt_goallifecycleactivity 0']);

    server.control.removeRule();
    await window.push();
    expect(window.remote('kvt_goallifecycleactivity', id)).toMatchObject({ deleted: true });
  });

  it.each([...FOREIGN_ANSWERS, NOTHING])(
    'takes no row for gone because a network answered with %s',
    async (_case, answer) => {
      const { readServerRow } = await import('./rows/serverRows');
      server.control.addRule({ do: answer });
      // The read has to reject. An empty result would look the same as a row that the server
      // doesn't have.
      await expect(readServerRow('msemr_goal', window.id('mia-count'))).rejects.toThrow();
    },
  );

  it('creates a row once although the answer was lost', async () => {
    const { id } = await recordObservation();
    // The insert is carried out but its answer is lost. The second push has to find that the row
    // exists and finish, neither creating it again nor leaving it queued.
    server.control.addRule({ match: { table: 'msemr_observation' }, times: 1, do: { drop: 'after' } });
    await window.push();
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(window.remote('msemr_observation', id)).toMatchObject({ deleted: false });
  });

  it('counts an attempt for a refused change, and keeps what depends on it back', async () => {
    const { id } = await recordObservation();
    server.control.addRule({ match: { table: 'msemr_observation', id }, do: REFUSED[path] });
    // The trial is left out because its observation isn't there, so it keeps 0 attempts. After a
    // single refusal neither counts as parked.
    expect(await window.push()).toEqual({ total: 2, pushed: 0, parked: 0 });
    expect(await window.queued()).toEqual([
      'insert msemr_observation 1',
      'insert msemr_observationcomponent 0',
    ]);
    const { getLastPushFailures } = await import('./refusals/pushFailures');
    expect(getLastPushFailures()).toMatchObject([
      { tableName: 'msemr_observation', error: expect.stringContaining('Nonsense') },
    ]);
  });

  it('sends everything else, and the session of which it is submitted, when a new record is refused for good', async () => {
    const session = window.id('session-ready');
    const encounter = await window.clone(
      'msemr_encounter',
      String((await window.local('kvt_encounterassignment', session))?.kvt_encounter_id),
    );
    // A second session hangs on the new encounter, and an observation with its trial hangs on that
    // session. Refusing the one record therefore blocks four changes, while the seeded session has
    // nothing to do with them.
    const planned = await window.clone('kvt_encounterassignment', session, { kvt_encounter_id: encounter });
    await recordObservation(planned);
    // Ten failures are the limit for parking, so this stands in for ten refused pushes.
    await window.rows("UPDATE __pending_changes SET attempts = 10 WHERE tableName = 'msemr_encounter'");
    server.control.addRule({ match: { table: 'msemr_encounter', id: encounter }, do: REFUSED[path] });
    // The first push still tries the record once more.
    for (const _push of ['with it', 'without it']) {
      const { id, trial } = await recordObservation();
      await window.push();
      expect(window.remote('msemr_observationcomponent', trial)).toMatchObject({ msemr_observation_id: id });
    }
    await window.databaseService.updateRecord('kvt_encounterassignment', session, {
      statuscode: 'Submitted',
    });
    // All that is left waits for the parked record: no sync counts as failed for it.
    expect(await window.push()).toEqual({ total: 5, pushed: 1, parked: 4 });
    // The status is set locally as the text "Submitted" and reaches the server as this number.
    expect(window.remote('kvt_encounterassignment', session)).toMatchObject({ statuscode: 862590008 });
    // The encounter stands at 11 after three pushes: the first one tried it once more, and the two
    // after that left it alone.
    expect(await window.queued()).toEqual([
      'insert msemr_encounter 11',
      'insert kvt_encounterassignment 0',
      'insert msemr_observation 0',
      'insert msemr_observationcomponent 0',
    ]);
    expect(server.control.problems()).toEqual([]);
  });

  it('counts a sync as done while all that was recorded on a target waits for it, and it is refused for good', async () => {
    const goal = await window.clone('msemr_goal', window.id('mia-count'));
    const { id, trial } = await recordObservation();
    // Changes an insert that is still queued, so it adds no entry. The total stays at four: the
    // target, the observation, its trial and the answer that points at the trial.
    await window.databaseService.updateRecord('msemr_observation', id, { kvt_target_id: goal });
    const [answer] = await window.rows<{ id: string }>('SELECT id FROM kvt_goaltargetobservation LIMIT 1');
    await window.clone('kvt_goaltargetobservation', answer?.id ?? '', { kvt_observationcomponent_id: trial });
    await window.rows("UPDATE __pending_changes SET attempts = 10 WHERE tableName = 'msemr_goal'");
    server.control.addRule({ match: { table: 'msemr_goal', id: goal }, do: REFUSED[path] });
    // The first push still tries the target once more.
    for (const _push of ['with it', 'without it']) {
      expect(await window.push()).toEqual({ total: 4, pushed: 0, parked: 4 });
    }
  });

  it('submits no session before what was recorded on a target that the server refuses', async () => {
    const goal = await window.clone('msemr_goal', window.id('mia-count'));
    const session = window.id('session-ready');
    const { id } = await recordObservation(session);
    await window.databaseService.updateRecord('msemr_observation', id, { kvt_target_id: goal });
    await window.databaseService.updateRecord('kvt_encounterassignment', session, {
      statuscode: 'Submitted',
    });
    // With five failures the target is still below the limit and gets tried again, which makes
    // six. Here the blocked observation belongs to the session that is to be submitted, so the
    // submission has to wait with it.
    await window.rows("UPDATE __pending_changes SET attempts = 5 WHERE tableName = 'msemr_goal'");
    server.control.addRule({ match: { table: 'msemr_goal', id: goal }, do: REFUSED[path] });
    await window.push();
    expect(await window.queued()).toEqual([
      'insert msemr_goal 6',
      'insert msemr_observation 0',
      'insert msemr_observationcomponent 0',
      'update kvt_encounterassignment 0',
    ]);
    expect(server.control.problems()).toEqual([]);
  });

  it('parks a change after ten failures, tries it once an hour and when the user asks', async () => {
    const { retryHeldChangesNow } = await import('./order/pushLanes');
    const { refreshAccessTokenOnce } = await import('../../api/refreshAccessTokenOnce');
    vi.useFakeTimers({ toFake: ['Date'] });
    const goal = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', goal, { kvt_instructions: 'First' });
    await window.rows('UPDATE __pending_changes SET attempts = 10');
    server.control.addRule({
      match: { table: 'msemr_goal', op: 'upsert' },
      do: REFUSED[path],
    });
    // Tells whether the push really tried the change: a try is refused and raises the count in the
    // queue entry, while a skipped one leaves the entry as it was. The returned counts are the
    // same in both cases.
    const tries = async () => {
      const before = await window.queued();
      expect(await window.push()).toEqual({ total: 1, pushed: 0, parked: 1 });
      return (await window.queued())[0] !== before[0];
    };
    expect([await tries(), await tries()]).toEqual([true, false]);
    vi.setSystemTime(Date.now() + 60 * 60_000);
    await refreshAccessTokenOnce();
    expect([await tries(), await tries()]).toEqual([true, false]);
    // The clock stands still between the last skipped push and the next one, so it is this call
    // alone that lifts the wait of an hour.
    retryHeldChangesNow();
    expect(await tries()).toBe(true);
  });

  it.each([
    ['all can be read', 'no table'],
    ['trials can’t be read', 'msemr_observationcomponent'],
    ['sessions can’t be read', 'kvt_encounterassignment'],
  ])('sends a submitted session only after its data when %s', async (_case, unreadable) => {
    const session = window.id('session-ready');
    const { id } = await recordObservation(session);
    await window.databaseService.updateRecord('kvt_encounterassignment', session, {
      statuscode: 'Submitted',
    });
    const dropped = server.control.addRule({
      match: { table: 'msemr_observation', id },
      do: BUSY[path],
    });
    // Taken before the spy goes in, so the mock can hand queries on to the real method instead of
    // calling itself.
    const { executeSql } = window.databaseService;
    const reads = vi.spyOn(window.databaseService, 'executeSql');
    reads.mockImplementation(async (sql, values) => {
      // Fails each query that mentions the table, joins included. "no table" occurs in no query,
      // so in the first case all reads work.
      if (sql.includes(unreadable)) throw new Error('disk I/O error');
      return executeSql(sql, values);
    });
    await window.push();
    reads.mockRestore();
    // When the check for outstanding data can't be read, the session has to wait as if there were
    // some. Otherwise it could be submitted while the observation is still on this device.
    expect(await window.queued()).toContain('update kvt_encounterassignment 0');
    expect(window.remote('kvt_encounterassignment', session)?.statuscode).not.toBe(862590008);

    server.control.removeRule(dropped);
    vi.useFakeTimers({ toFake: ['Date'] });
    // The observation met a busy server, so its change and the session behind it may have to wait
    // until that first request can't land any more.
    vi.setSystemTime(Date.now() + 5 * 60_000);
    await window.push();
    expect(await window.queued()).toEqual([]);
    expect(window.remote('kvt_encounterassignment', session)).toMatchObject({ statuscode: 862590008 });
    expect(window.remote('msemr_observation', id)).toMatchObject({ deleted: false });
  });

  it('sends a submitted session only after what was deleted from it', async () => {
    const session = window.id('session-ready');
    const [recorded] = await window.rows<{ id: string }>(
      `SELECT c.id FROM msemr_observationcomponent c JOIN msemr_observation o ON o.id = c.msemr_observation_id
       WHERE o.kvt_encounterservice_id = ? LIMIT 1`,
      session,
    );
    await window.delete('msemr_observationcomponent', recorded?.id ?? '');
    await window.databaseService.updateRecord('kvt_encounterassignment', session, {
      statuscode: 'Submitted',
    });
    // Holds the delete at the server, so the test can look at the session while the outcome of the
    // delete is still open.
    const held = server.control.addRule({
      match: { table: 'msemr_observationcomponent' },
      do: { hold: true },
    });
    const pushing = window.push();
    await vi.waitFor(() => expect(server.control.rules()).toMatchObject([{ applied: 1 }]));
    expect(window.remote('kvt_encounterassignment', session)?.statuscode).not.toBe(862590008);
    server.control.removeRule(held);
    expect(await pushing).toEqual(PUSHED_ALL(2));
    expect(window.remote('kvt_encounterassignment', session)?.statuscode).toBe(862590008);
  });

  it('leaves the queue alone while the credential slot holds somebody else', async () => {
    await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Mine' });
    const { auth0Service } = await import('../../auth/provider/auth0Service');
    // The slot now gives the credentials of another person than the one whose changes are queued.
    // Sending with them would put the changes under the wrong name.
    vi.mocked(auth0Service.getSessionCredentials).mockResolvedValue({
      accessToken: 'a token',
      email: 'supervisor@practice.example',
    });
    // Drops the requests made while the window was opened, so the empty list below speaks for the
    // push alone.
    server.control.clearRequests();
    await expect(window.push()).rejects.toMatchObject({ name: 'SlotIdentityMismatchError' });
    expect(server.control.requests()).toEqual([]);
    // The push rejects before it touches the queue: the change is still there with no attempt
    // counted, ready for when its owner is back.
    expect(await window.queued()).toEqual(['update msemr_goal 0']);
  });
});
