/*
 * Runs the owed full re-pulls against a test server and a freshly opened sync window, and checks
 * what each run leaves behind in the owed set, the local tables, the queued changes and the
 * server's request log. A test owes a table, scripts the server's answer where the real one won't
 * do, and then runs one or more sync cycles. The owed set and the back-off carry over from one run
 * to the next within a test, so the order of the runs matters.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { serveTests } from '../../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../../tests/support/syncWindow';

const PULL = { path: '/api/v1/pull' };

const server = await serveTests();
let window: SyncWindow;
let repulls: typeof import('./owedRepulls');
let run: () => Promise<void>;

// Both modules are imported after the window has opened; the `typeof import` above is only a type
// and loads nothing.
beforeEach(async () => {
  window = await openSyncWindow(server);
  repulls = await import('./owedRepulls');
  const { runOwedFullRepulls } = await import('./runOwedFullRepulls');
  run = () => runOwedFullRepulls(new AbortController().signal);
});
afterEach(() => window.close());

/**
 * Goes through `oweFullRepull`, so owing a table a second time joins the new entry with the
 * present one.
 */
const owe = (table: string, awaitedColumn: string | null = null, repairsConfig?: boolean) =>
  repulls.oweFullRepull([{ table, awaitedColumn, repairsConfig }]);
const owed = () => repulls.owedRepulls().map(({ table }) => table);
const requests = () => server.control.requests(undefined, '/api/v1/pull').length;

/**
 * Answers one pull with the given objects, one JSON text per line. A rule that no pull used up
 * stays in force for the next one.
 */
function answerWith(...lines: object[]): void {
  const body = lines.map((line) => JSON.stringify(line)).join('\n');
  const headers = { 'Content-Type': 'application/x-ndjson' };
  server.control.addRule({ match: PULL, times: 1, do: { status: 200, body, headers } });
}

it('pulls the table whole and removes what the server no longer returns', async () => {
  // Neither row is on the server. Only the queued change tells them apart, so 'gone' must go and
  // 'queued' must stay.
  for (const id of ['gone', 'queued']) await window.rows('INSERT INTO contact (id) VALUES (?)', id);
  await window.databaseService.enqueueChange('contact', 'queued', 'update');
  await owe('contact');
  await run();
  expect(owed()).toEqual([]);
  const local = await window.rows<{ id: string }>('SELECT id FROM contact');
  const served = server.control.rows('north', 'contact').map(({ id }) => id);
  expect(local.map(({ id }) => id).sort()).toEqual([...served, 'queued'].sort());
});

it('removes nothing on the word of an empty answer', async () => {
  await window.rows("INSERT INTO annotation (id) VALUES ('note')");
  await owe('annotation');
  // A header and an end without a row between them: the table counts as complete and is no longer
  // owed, yet the prune must not take that as proof that the local row is gone.
  answerWith({ t: 'annotation', c: ['id'] }, { t: 'annotation', done: true });
  await run();
  expect([owed(), await window.rows('SELECT id FROM annotation')]).toEqual([[], [{ id: 'note' }]]);
});

it('keeps a table owed that came without what it awaits, and waits after the third time', async () => {
  await owe('contact');
  // Attempts 1 and 2 bring no delay, the third brings 30 minutes. The fourth run therefore finds
  // the table not due and sends nothing, which leaves 3 requests.
  for (let i = 0; i < 4; i++) {
    answerWith({ t: 'contact', c: ['id'] }, { t: 'contact', done: true, s: 1 });
    await run();
  }
  expect([owed(), requests()]).toEqual([['contact'], 3]);

  // The fourth answer was never fetched and would otherwise be given to the pull of `account`.
  server.control.removeRule();
  await owe('account', 'no_such_column');
  await run();
  expect(owed()).toEqual(['contact', 'account']);
});

it('keeps what is here of a column for as long as the table waits for it', async () => {
  const id = window.id('mia-count');
  const { runIncrementalPull } = await import('../runIncrementalPull');
  const shownAfterPull = async () => {
    await runIncrementalPull({ signal: new AbortController().signal, tables: ['msemr_goal'] });
    return window.rows('SELECT msemr_name AS name FROM msemr_goal WHERE id = ?', id);
  };
  // The first pull fetches the value that the server then empties. While the column is awaited,
  // the server's null must not replace it; once the entry is cleared, the same pull takes the null
  // over.
  const [known] = await shownAfterPull();
  server.control.changeRow('north', 'msemr_goal', id, { msemr_name: null });
  await owe('msemr_goal', 'msemr_name');
  expect(await shownAfterPull()).toEqual([known]);
  await repulls.clearOwedRepull('msemr_goal');
  expect(await shownAfterPull()).toEqual([{ name: null }]);
});

it('counts no attempt when the connection broke, and stops altogether when access is refused', async () => {
  await owe('account');
  await owe('msemr_location');
  // Two tables in four runs make 8 broken pulls. Had these counted as attempts, the third would
  // have started a delay and the fourth run would have sent nothing.
  server.control.addRule({ match: PULL, times: 8, do: { cutAfterLines: 1 } });
  for (let i = 0; i < 4; i++) await run();
  expect([owed(), requests()]).toEqual([['account', 'msemr_location'], 8]);
  // One request more, not two: the refusal of `account` ends the run before `msemr_location` is
  // asked for. Both stay owed, and the next run, with no rule left, clears them.
  server.control.addRule({ match: PULL, times: 1, do: { status: 403 } });
  await run();
  expect([owed(), requests()]).toEqual([['account', 'msemr_location'], 9]);
  await run();
  expect(owed()).toEqual([]);
});

it('queues configuration that only this device has', async () => {
  const { databaseService, id } = window;
  const { runIncrementalPull } = await import('../runIncrementalPull');
  await runIncrementalPull({ signal: new AbortController().signal, tables: ['msemr_goal'] });
  const [stranded, queued, empty] = ['mia-count', 'mia-trials', 'mia-rate'].map(id);
  for (const name of ['mia-count', 'mia-trials', 'mia-rate']) {
    server.control.changeRow('north', 'msemr_goal', id(name), { kvt_instructions: null });
  }
  // Gives the rows a local value that the server lacks, except for `empty`, which has nothing to
  // queue.
  await databaseService.executeSql(
    `UPDATE msemr_goal SET kvt_instructions = CASE WHEN id = ? THEN NULL ELSE 'Only here' END`,
    [empty],
  );
  await databaseService.enqueueChange('msemr_goal', queued ?? '', 'update', ['msemr_name']);
  // The second call says nothing about the repair, so it must not take back the one ordered by the
  // first.
  await owe('msemr_goal', null, true);
  await owe('msemr_goal');
  await run();
  const changes = await databaseService.getPendingChanges();
  const dirtyFieldsOf = (recordId?: string) =>
    changes.find((change) => change.recordId === recordId)?.dirtyFields;
  // The stranded row gets its column queued, the row with a change of its own keeps that change as
  // it was, and the empty one gets none.
  expect([dirtyFieldsOf(stranded), dirtyFieldsOf(queued), dirtyFieldsOf(empty)]).toEqual([
    '["kvt_instructions"]',
    '["msemr_name"]',
    undefined,
  ]);
  expect(owed()).toEqual([]);

  // What somebody else changes until it is sent stays.
  server.control.changeRow('north', 'msemr_goal', stranded ?? '', { msemr_name: 'Renamed' });
  const { startPush } = await import('../../push/startPush');
  await startPush(new AbortController().signal);
  const [sent] = server.control.rows('north', 'msemr_goal').filter(({ id }) => id === stranded);
  expect(sent).toMatchObject({ msemr_name: 'Renamed', kvt_instructions: 'Only here' });
});

it('leaves out what a colleague took out while the server failed the table', async () => {
  const id = window.id('mia-count');
  const { runIncrementalPull } = await import('../runIncrementalPull');
  await runIncrementalPull({ signal: new AbortController().signal, tables: ['msemr_goal'] });
  server.control.changeRow('north', 'msemr_goal', id, { kvt_instructions: null });
  await window.rows("UPDATE msemr_goal SET kvt_instructions = 'Offer a peanut' WHERE id = ?", id);
  // Owed without a word about the repair, and with no earlier entry to inherit it from. The
  // server's null then counts as a deletion: it replaces the local text, and nothing is queued to
  // bring the text back.
  await repulls.oweFullRepullIfNotOwed([{ table: 'msemr_goal', awaitedColumn: null }]);
  await run();
  expect(await window.databaseService.getPendingChanges()).toEqual([]);
  expect(await window.rows('SELECT kvt_instructions FROM msemr_goal WHERE id = ?', id)).toEqual([
    { kvt_instructions: null },
  ]);
});
