/*
 * Makes local changes, lets a rule on the practice server alter or replace the answers, pushes,
 * and compares the server's rows with what is still queued. A change has to stay queued while
 * nothing shows that the server has it, and to leave once an answer or the row itself shows it, or
 * once that question is refused. Rules have to be added before the push they are meant for. The
 * window is opened anew for each test, while the server is shared. The last test puts the question
 * to `readServerRecords` directly.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import type { RuleEffect } from '../../../../../practice-server/traffic/Rules';
import { openPushWindow, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const SESSIONS = 'kvt_encounterassignment';
const GOALS = 'msemr_goal';
const PHASES = 'kvt_goallifecycleactivity';
/**
 * Names no method or operation, so it catches the reading back of a row as well as the change
 * itself; tests that mean only the list add `method: 'GET'`.
 */
const TABLE_REQUESTS = { path: '/record/north/tables/*' };

type Row = Record<string, unknown>;

const server = await serveTests();
let window: PushWindow;
let goal: string;

beforeEach(async () => {
  window = await openPushWindow(server, 'record API');
  goal = window.id('mia-count');
});
afterEach(() => window.close());

/**
 * The tests count on the server still taking the change here, with only its reply left blank; a
 * rule with `status` and `body` replies in its place instead. Without `times` it holds for the
 * later upserts too.
 */
const answerWithNothing = () =>
  server.control.addRule({ match: { op: 'upsert' }, do: { emptyAnswer: true } });
const written = () => server.control.requests().filter(({ method }) => /POST|PATCH/.test(method));

it('sees from the rows that a server took them without a word', async () => {
  answerWithNothing();
  const session = window.id('session-ready');
  const { kvt_encounter_id: encounter } = (await window.local(SESSIONS, session)) ?? {};
  const end = { kvt_periodend: '2026-03-02 11:07:00' };
  await window.databaseService.updateRecord(SESSIONS, session, end);
  // The server computes this one itself: it isn't sent, and stays different there.
  await window.databaseService.updateRecord('msemr_encounter', String(encounter), { kvtemr_duration: 33 });
  const observation = await window.clone('msemr_observation', window.id('session-ready-note'));

  expect(await window.push()).toMatchObject({ total: 3, pushed: 3 });
  expect([await window.queued(), written().length]).toEqual([[], 3]);
  expect(window.remote('msemr_observation', observation)).toBeDefined();
  expect(await window.rows('SELECT * FROM sync_conflict_queue')).toEqual([]);

  // The next change is made from the version that the row has there.
  await window.databaseService.updateRecord('msemr_observation', observation, { msemr_comment: 'Calm' });
  expect(await window.push()).toMatchObject({ total: 1, pushed: 1 });
  expect(server.control.problems()).toEqual([]);
});

it.each([
  ['as it was', {}],
  ['changed by others', { kvt_instructions: 'Theirs' }],
])('keeps a change for which a network answered with nothing, the row being %s', async (_case, theirs) => {
  await window.databaseService.updateRecord(GOALS, goal, { msemr_name: 'Mine' });
  // With a change of others on the row, a new version there is no proof for `hasArrived`:
  // `msemr_name` isn't 'Mine' yet, so the comparison of columns has to keep this change from being
  // settled.
  if (Object.keys(theirs).length > 0) window.changeElsewhere(GOALS, goal, theirs);
  server.control.addRule({ match: { table: GOALS, op: 'upsert' }, times: 1, do: { status: 200, body: '' } });
  await window.push();
  await window.push();
  expect(window.remote(GOALS, goal)).toMatchObject({ msemr_name: 'Mine', ...theirs });
  expect(await window.queued()).toEqual([]);
});

it('keeps what was added to a new row since the server has it, when a network answered with nothing', async () => {
  const id = await window.clone('msemr_observation', window.id('session-ready-note'));
  const first = window.remote('msemr_observation', window.id('session-ready-note')) ?? {};
  // Puts the row on the server under the same id, as if an earlier request had landed, but with
  // the comment 'First'. Finding the id is then no proof: settling the change would lose the rest
  // of 'First, and more'.
  window.changeElsewhere('msemr_observation', id, { ...first, id, msemr_comment: 'First' });
  await window.databaseService.updateRecord('msemr_observation', id, { msemr_comment: 'First, and more' });
  const match = { table: 'msemr_observation', op: 'upsert' } as const;
  server.control.addRule({ match, times: 1, do: { status: 200, body: '' } });
  await window.push();
  await window.push();
  expect(window.remote('msemr_observation', id)).toMatchObject({ msemr_comment: 'First, and more' });
  expect(await window.queued()).toEqual([]);
});

it('is through with a change of which the server keeps a part to itself', async () => {
  answerWithNothing();
  const session = window.id('session-ready');
  server.control.verdict(session, 'Failed');
  await window.pull();
  await window.databaseService.updateRecord(SESSIONS, session, { statuscode: 'Submitted' });
  await window.push();
  expect(window.remote(SESSIONS, session)).toMatchObject({ statuscode: 862590007 });
  expect(await window.queued()).toEqual([]);
});

/** Each makes one change here, and gives how to see whether the server has it. */
const CHANGES = {
  async update() {
    await window.databaseService.updateRecord(GOALS, goal, { msemr_name: 'Mine' });
    return () => window.remote(GOALS, goal)?.msemr_name === 'Mine';
  },
  async insert() {
    const id = await window.clone('msemr_observation', window.id('session-ready-note'));
    return () => window.remote('msemr_observation', id) !== null;
  },
  async delete() {
    const [{ id = '' } = {}] = await window.rows<{ id: string }>(`SELECT id FROM ${PHASES} LIMIT 1`);
    await window.delete(PHASES, id);
    // A deleted row stays there with a mark, so for a row that isn't found at all this gives
    // false.
    return () => window.remote(PHASES, id)?.deleted === true;
  },
};

// The third item limits the kinds of change. The empty list isn't tried with deletions: as the
// answer to a read it says that the row is gone, which is just what a deletion is after.
it.each<[string, RuleEffect, (keyof typeof CHANGES)[]?]>([
  ['{}', { status: 200, body: {} }],
  ['null', { status: 200, body: null }],
  ['a word', { status: 200, body: 'Blocked' }],
  ['a message', { status: 200, body: { message: 'Blocked' } }],
  ['404', { status: 404, body: { message: 'No route' } }],
  ['[]', { status: 200, body: [] }, ['update', 'insert']],
  ['204', { status: 204 }, ['update', 'insert']],
])('keeps a change while a network answers everything with %s', async (_case, answer, kinds) => {
  // The kinds run one after the other in the same window, so each has to end with an empty queue
  // for the next one's count of 1 to hold. With 404, a PATCH is tried once more as POST, gets 404
  // again, and the error keeps the change queued.
  for (const kind of kinds ?? (['update', 'insert', 'delete'] as const)) {
    const hasArrived = await CHANGES[kind]();
    server.control.addRule({ match: TABLE_REQUESTS, do: answer });
    await window.push();
    expect(await window.queued()).toHaveLength(1);
    server.control.removeRule();
    await window.push();
    expect([hasArrived(), await window.queued()]).toEqual([true, []]);
  }
});

it('keeps a deletion while only that is answered by somebody on the way', async () => {
  const hasArrived = await CHANGES.delete();
  // Reads aren't touched by these rules, so they can still show the row as live and contradict the
  // answer to the deletion.
  for (const answer of [{ status: 404 }, { status: 200, body: [] }]) {
    server.control.addRule({ match: { op: 'delete' }, times: 1, do: answer });
    await window.push();
    expect(await window.queued()).toHaveLength(1);
  }
  await window.push();
  expect([hasArrived(), await window.queued()]).toEqual([true, []]);
});

// An id in other case or a version is enough by itself, so the last case doesn't need the list
// that no longer holds the row. A list, `{ value: row }`, `{}` and an empty text give neither at
// their top level, so the row is read back; where that is refused with 401 or 403, the first
// answer has to do.
it.each<[string, (row: Row) => unknown, RuleEffect?]>([
  ['an id in capitals', (row) => ({ ...row, id: String(row.id).toUpperCase() })],
  ['a row without its id', ({ id: _id, ...row }) => row],
  ['the row in a list', (row) => [row]],
  ['the row in an object', (row) => ({ value: row })],
  ['{}', () => ({})],
  ['nothing', () => ''],
  ['a row without its id, and lets nobody ask for it (403)', ({ id: _id, ...row }) => row, { status: 403 }],
  ['{}, and lets nobody ask for the row (401)', () => ({}), { status: 401 }],
  ['nothing, and lets nobody ask for the row (403)', () => '', { status: 403 }],
  [
    'the version alone, and lists the row no more',
    ({ version }) => ({ version }),
    { status: 200, body: { value: [] } },
  ],
])('believes a server that answers with %s', async (_form, inForm, list) => {
  const { apiClient } = await import('../../../api/apiClient');
  apiClient.interceptors.response.use((answer) =>
    /post|patch/.test(answer.config.method ?? '') ? { ...answer, data: inForm(answer.data) } : answer,
  );
  if (list) server.control.addRule({ match: { ...TABLE_REQUESTS, method: 'GET' }, do: list });
  const arrivals = [await CHANGES.update(), await CHANGES.insert()];
  await window.push();
  expect([arrivals.map((hasArrived) => hasArrived()), await window.queued()]).toEqual([[true, true], []]);
});

it.each([
  ['was deleted elsewhere', null],
  ['may not be asked for', 403],
])('is through with the deletion of a row that isn’t found, and %s', async (_case, refusal) => {
  const [{ id = '' } = {}] = await window.rows<{ id: string }>(`SELECT id FROM ${PHASES} LIMIT 1`);
  await window.delete(PHASES, id);
  window.changeElsewhere(PHASES, id, null);
  server.control.addRule({ match: { op: 'delete' }, do: { status: 404 } });
  // Without this rule the reads go through and show no row. With 403 nobody can tell, and the
  // deletion is settled all the same instead of being sent with each push.
  if (refusal) server.control.addRule({ match: { method: 'GET' }, do: { status: refusal } });
  await window.push();
  expect(await window.queued()).toEqual([]);
});

it.each<[string, RuleEffect]>([
  ['nothing', { emptyAnswer: true }],
  ['{}', { status: 200, body: {} }],
  ['null', { status: 200, body: null }],
])('takes no row for gone that the organization has, when the answer is %s', async (_case, answer) => {
  const { readServerRecords } = await import('./readServerRecords');
  const nobodys = crypto.randomUUID();
  // One batch of ids goes in, so one entry comes out. An id missing from its object, like
  // `nobodys`, counts as gone; when the list says nothing either, the entry has to be null, since
  // `{}` would declare the existing goal gone too.
  const read = () => readServerRecords(GOALS, ['statecode'], [[goal, nobodys]], 'test');
  server.control.addRule({ match: { path: '/record/north/api/record/get' }, do: answer });
  expect(await read()).toEqual([{ [goal]: { statecode: 0, version: expect.any(String) } }]);
  const list = { ...TABLE_REQUESTS, method: 'GET' };
  const rule = server.control.addRule({ match: list, do: answer });
  expect(await read()).toEqual([null]);
  server.control.removeRule(rule);
  // Otherwise what refers to the row would wait for ever.
  server.control.addRule({ match: list, do: { status: 403 } });
  expect(await read()).toEqual([{}]);
});
