import { afterEach, beforeEach, expect, it } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

const SESSIONS = 'kvt_encounterassignment';
const GOALS = 'msemr_goal';

const server = await serveTests();
let window: PushWindow;
let goal: string;

beforeEach(async () => {
  window = await openPushWindow(server, 'record API');
  goal = window.id('mia-count');
});
afterEach(() => window.close());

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

it.each([
  ['nobody has', false],
  ['the organization has', true],
])('asks twice for a row that %s when the answer is empty', async (_case, exists) => {
  const { readServerRecords } = await import('./readServerRecords');
  server.control.addRule({ match: { path: '/record/north/api/record/get' }, do: { emptyAnswer: true } });
  const id = exists ? goal : crypto.randomUUID();
  // Without an answer nobody may take the row for gone.
  expect(await readServerRecords(GOALS, ['statecode'], [[id]], 'test')).toEqual([exists ? null : {}]);
});
