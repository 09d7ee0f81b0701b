/*
 * Runs whole pulls against a test server and checks what ends up in the local database and in the
 * result. Each test opens its own window on the shared server, then pulls either the server's own
 * rows or an answer scripted line by line. A scripted answer can also be held back, so that local
 * edits and pushes happen after the request but before its rows arrive. The cases cover conflicts
 * with queued changes, tables that fail or are held, broken and cancelled streams, and refused
 * tokens.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';
import { SYNCED_TABLES } from '../../../database/tables/syncedTables';
import type { PullOptions } from './pullTypes';

const PULL = { path: '/api/v1/pull' };

const server = await serveTests();
let window: SyncWindow;
let pull: (options?: Partial<PullOptions>) => Promise<import('./pullTypes').PullResult>;

beforeEach(async () => {
  window = await openSyncWindow(server);
  const { runIncrementalPull } = await import('./runIncrementalPull');
  // The pulls of one test share this signal unless they pass their own, which the later spread
  // lets win. The token test depends on it, because an ended retry is remembered by signal.
  const { signal } = new AbortController();
  pull = (options) => runIncrementalPull({ signal, ...options });
});
afterEach(() => window.close());

/**
 * Objects become JSON lines, while texts go out as they are, so that a test can send a broken
 * line.
 */
const answerOf = (lines: readonly (object | string)[]) => ({
  status: 200,
  body: lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))).join('\n'),
  headers: { 'Content-Type': 'application/x-ndjson' },
});

/** Answers the next pull with these lines. */
function answerWith(...lines: (object | string)[]): void {
  // The rule serves a single request; a pull after it gets the server's own rows again.
  server.control.addRule({ match: PULL, times: 1, do: answerOf(lines) });
}

/** Begins a pull of the table; the function that this gives lets the answer arrive. */
async function holdPull(table: string, ...lines: object[]): Promise<() => Promise<unknown>> {
  const rule = server.control.addRule({ match: PULL, do: { ...answerOf(lines), hold: true } });
  // Earlier requests are forgotten, so that the count below can only be met by this pull.
  server.control.clearRequests();
  const running = pull({ tables: [table] });
  // Returns once the request has reached the server. Whatever the test changes from here on is
  // newer than the question, though the rows arrive later.
  await vi.waitFor(() => expect(server.control.requests(undefined, '/api/v1/pull')).toHaveLength(1));
  return () => {
    // Taking the rule away releases the held answer; the caller then waits for the pull to end.
    server.control.removeRule(rule);
    return running;
  };
}

/**
 * Gives undefined when the row is not here, which the deletion tests rely on.
 */
const goalName = async (id: string) =>
  (await window.rows<{ name: string }>('SELECT msemr_name AS name FROM msemr_goal WHERE id = ?', id))[0]
    ?.name;

it('brings every table whole', async () => {
  const result = await pull();
  expect(result).toMatchObject({ allComplete: true, failures: new Map(), unserved: new Set() });
  expect(result.completed.size).toBe(SYNCED_TABLES.length);
  expect(result.scopeRevisions.get('contact')).toBe(2);
  for (const table of result.completed) {
    const [local] = await window.rows(`SELECT count(*) AS count FROM ${table}`);
    // The table name is compared along with the count, so that a mismatch tells which table it
    // was.
    expect([table, local?.count]).toEqual([table, server.control.rows('north', table).length]);
  }
  expect(server.control.problems()).toEqual([]);
});

// The first answer names no table, so its date must not set the clock, whether or not the pull
// rejects. The second comes from the server itself, whose stamp is set one hour back. The limit of
// 50 minutes leaves ten for the time that the test takes.
it.each([
  ['all tables', []],
  ['one table', ['contact']],
])('takes the time from the server’s answer for %s, and from nobody else’s', async (_which, tables) => {
  const { serverNow } = await import('../../../ground/platform/serverClock');
  server.control.setClock({ stampOffsetMs: -3_600_000 });
  answerWith({ error: 'blocked' });
  await pull({ tables }).catch(() => undefined);
  expect(serverNow()).toBeNull();
  await pull({ tables });
  expect(serverNow()).toBeLessThan(Date.now() - 3_000_000);
});

// When the database can't be made lasting, the pull must not report the table as complete, or its
// rows would not be asked for again after a loss. Once persisting works, the same pull completes.
it('holds a table whose rows would be gone with the window', async () => {
  const persist = vi.spyOn(window.databaseService, 'persistNow').mockResolvedValue(false);
  const held = await pull({ tables: ['msemr_goal'] });
  expect(held).toMatchObject({ allComplete: false, completed: new Set() });
  expect([...held.failures.keys()]).toEqual(['msemr_goal']);
  persist.mockRestore();
  expect(await pull({ tables: ['msemr_goal'] })).toMatchObject({ allComplete: true });
});

// A null from the server has to overwrite the local value instead of being passed over as missing.
// The columns hold texts, a number and a date.
it.each([
  ['msemr_goal', 'kvt_instructions', 'Offer a peanut'],
  ['kvt_phasechangecriteria', 'kvt_minimumproviders', 3],
  ['msemr_careteamparticipant', 'msemr_periodend', '2030-01-01T10:00:00.000Z'],
  ['msemr_observation', 'msemr_comment', 'Calm'],
])('empties in a row of %s what a colleague has taken out of %s', async (table, column, value) => {
  const id = String(server.control.rows('north', table)[0]?.id);
  const shown = async (values: Record<string, unknown>) => {
    server.control.changeRow('north', table, id, values);
    await pull({ tables: [table] });
    const [row] = await window.rows(`SELECT ${column} AS value FROM ${table} WHERE id = ?`, id);
    return row?.value;
  };
  // Shows first that the column arrives at all; without this, the null below would also pass for a
  // column that is never written.
  expect(await shown({ [column]: value })).toBeTruthy();
  expect(await shown({ [column]: null })).toBeNull();
});

describe('a record with a queued change', () => {
  const north = (name: string, values: Record<string, unknown> | null) =>
    server.control.changeRow('north', 'msemr_goal', window.id(name), values);

  // The rows must be here before a test can queue a change on them.
  beforeEach(async () => {
    await pull({ tables: ['msemr_goal'] });
  });

  // The merge goes by column: the server changed both, but the queued change covers the
  // instructions alone, so the name is taken over. The change stays queued, since a pull doesn't
  // deliver it.
  it('keeps what was changed here and takes the rest from the server', async () => {
    const id = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', id, { kvt_instructions: 'Wave first' });
    north('mia-count', { msemr_name: 'Greets people', kvt_instructions: 'Say hello' });
    await pull({ tables: ['msemr_goal'] });
    expect(await window.rows('SELECT msemr_name, kvt_instructions FROM msemr_goal WHERE id = ?', id)).toEqual(
      [{ msemr_name: 'Greets people', kvt_instructions: 'Wave first' }],
    );
    expect(await window.databaseService.getPendingChangeCount()).toBe(1);
  });

  // While the server still says Canceled, the queued Scheduled stands. Submitted on the server
  // beats the queued status, as the session has moved on there.
  it.each([
    ['comes again as it was', 'Canceled', 'Scheduled'],
    ['was submitted meanwhile', 'Submitted', 'Submitted'],
  ])('that brings a canceled session back %s', async (_name, onServer, expected) => {
    const table = 'kvt_encounterassignment';
    await pull({ tables: [table] });
    const id = window.id('session-canceled');
    const scheduled = { statuscode: 'Scheduled', kvt_cancellationreason: null };
    const { getAssignmentById } = await import('../../../queries/sessions/sessions');
    await window.databaseService.updateRecord(table, id, scheduled);
    // The new duration makes the served row differ from the local one even where its status is
    // unchanged.
    server.control.changeRow('north', table, id, { statuscode: onServer, kvt_duration: 61 });
    await pull({ tables: [table] });
    expect(await getAssignmentById(id)).toMatchObject({ statuscode: expected });
  });

  // The two conflicts mirror each other, and the local side wins both: an edited row survives the
  // server's deletion, and a row deleted here does not return although the server has changed it.
  it('outlives its deletion on the server, and stays deleted when it was deleted here', async () => {
    const [changed, deleted] = [window.id('mia-count'), window.id('mia-trials')];
    await window.databaseService.updateRecord('msemr_goal', changed, { msemr_name: 'Mine' });
    await window.databaseService.enqueueChange('msemr_goal', deleted, 'delete');
    await window.rows('DELETE FROM msemr_goal WHERE id = ?', deleted);
    north('mia-count', null);
    north('mia-trials', { msemr_name: 'Still there' });
    await pull({ tables: ['msemr_goal'] });
    expect([await goalName(changed), await goalName(deleted)]).toEqual(['Mine', undefined]);
  });

  it('is removed with its deletion on the server when nothing is queued', async () => {
    north('mia-count', null);
    await pull({ tables: ['msemr_goal'] });
    expect(await goalName(window.id('mia-count'))).toBeUndefined();
  });
});

describe('a row that the server sends again', () => {
  const table = 'msemr_observationcomponent';
  const readAll = () => window.rows(`SELECT * FROM ${table} ORDER BY id`);
  // Measures how far the write epoch moved during the pull; 0 means that no app data was written.
  const pullAgain = async () => {
    const { getAppDataWriteEpoch } = await import('../../../database/base/appDataWriteEpoch');
    const before = getAppDataWriteEpoch();
    await pull({ tables: [table] });
    return getAppDataWriteEpoch() - before;
  };

  // One row is deleted on the server before the first pull, so that the repeated pulls are checked
  // with a deletion among the server's records too.
  beforeEach(async () => {
    const [first] = server.control.rows('north', table);
    server.control.changeRow('north', table, String(first?.id), null);
    await pull({ tables: [table] });
  });

  // The first repeat brings nothing new and must not write. Then one row is altered and another
  // removed behind the pull's back, and the next repeat has to restore both.
  it('is written only when it differs from the one that is here', async () => {
    const before = await readAll();
    expect(await pullAgain()).toBe(0);
    await window.rows(`UPDATE ${table} SET kvt_sequence = 99 WHERE id = ?`, String(before[0]?.id));
    await window.rows(`DELETE FROM ${table} WHERE id = ?`, String(before[1]?.id));
    expect(await pullAgain()).toBeGreaterThan(0);
    expect(await readAll()).toEqual(before);
  });

  // Follow-up work on a row can fail after the row itself is stored. The next pull then finds no
  // difference in the row, yet has to do that work again.
  it('comes in again when what follows from it was not done', async () => {
    const { syncParts } = await import('../syncParts');
    const note = vi.spyOn(syncParts, 'notePulledSessionData');
    await pullAgain();
    expect(note).not.toHaveBeenCalled();

    note.mockRejectedValueOnce(new Error('busy'));
    const id = String((await readAll())[0]?.id);
    server.control.changeRow('north', table, id, { kvt_sequence: 7 });
    // The first pull stores the change and its follow-up fails, the second makes up for it, and
    // the third has nothing left to do. That makes two calls with the same id, not three.
    for (const _ of ['fails', 'is made up for', 'is done']) await pullAgain();
    expect(note.mock.calls.map(([{ ids }]) => ids)).toEqual([[id], [id]]);
  });
});

// The held answer carries the old text for three rows whose newer state is pushed before it
// arrives. By then the queue no longer protects the first two, so the pull has to notice that
// their changes were delivered after it asked.
it('does not put back what the server took a change of after it was asked', async () => {
  const table = 'msemr_goal';
  const [changed, deleted, changedAgain] = [
    window.id('mia-count'),
    window.id('mia-trials'),
    window.id('mia-baseline'),
  ];
  await pull({ tables: [table] });
  const finishPull = await holdPull(
    table,
    { t: table, c: ['id', 'kvt_instructions'] },
    { t: table, v: [changed, deleted, changedAgain].map((id) => [id, 'Old']) },
    { t: table, done: true },
  );

  const { databaseService } = window;
  for (const id of [changed, changedAgain]) {
    await databaseService.updateRecord(table, id, { kvt_instructions: 'New' });
  }
  await databaseService.enqueueChange(table, deleted, 'delete');
  await window.rows('DELETE FROM msemr_goal WHERE id = ?', deleted);
  const { startPush } = await import('../push/startPush');
  expect(await startPush(new AbortController().signal)).toMatchObject({ total: 3, pushed: 3 });
  // Queues a change of another column after the push. Looking at the queue alone would protect
  // just the name and let the old instructions in.
  await databaseService.updateRecord(table, changedAgain, { msemr_name: 'Newer' });
  await finishPull();

  const rows = await window.rows(
    'SELECT id, kvt_instructions AS text FROM msemr_goal WHERE id IN (?, ?, ?)',
    changed,
    deleted,
    changedAgain,
  );
  expect(new Map(rows.map(({ id, text }) => [id, text]))).toEqual(
    new Map([
      [changed, 'New'],
      [changedAgain, 'New'],
    ]),
  );
});

// The same race for notes, but without a push in the test: the edit and the deletion go through
// the notes' own functions while the answer is held. The old text must neither replace the edit
// nor bring the deleted note back.
it('does not put back a note that was written on the server first and then here', async () => {
  const [edited, deleted] = [crypto.randomUUID(), crypto.randomUUID()];
  const notes = await import('../../../queries/learners/careTeamNotes');
  const write = (id: string, noteText: string) =>
    notes.upsertLocalCareTeamNote({ id, patientId: 'mia', title: null, noteText, authorContactId: null });
  for (const id of [edited, deleted]) await write(id, 'Old');
  const finishPull = await holdPull(
    'annotation',
    { t: 'annotation', c: ['id', 'objectid_id', 'notetext'] },
    { t: 'annotation', v: [edited, deleted].map((id) => [id, 'mia', 'Old']) },
    { t: 'annotation', done: true },
  );
  await write(edited, 'New');
  await notes.deleteLocalCareTeamNote(deleted);
  await finishPull();
  expect(await window.rows('SELECT id, notetext FROM annotation')).toEqual([{ id: edited, notetext: 'New' }]);
});

describe('a table that fails', () => {
  const tables = ['msemr_goal', 'contact', 'account'];

  // Two ways to fail stand beside one success. Goal rows without a column header can't be assigned
  // to columns and fail on this side; contact is failed by the server, and it alone appears in
  // serverFailed. Account completes regardless.
  it('leaves the others alone, whoever failed it', async () => {
    answerWith(
      { t: 'msemr_goal', v: [['11111111-1111-4111-8111-111111111111']] },
      { t: 'msemr_goal', done: true },
      { t: 'contact', error: 'The table could not be read.' },
      { t: 'account', c: ['id'] },
      { t: 'account', done: true, s: 1 },
    );
    const result = await pull({ tables });
    expect(result).toMatchObject({ allComplete: false, completed: new Set(['account']) });
    expect(result.serverFailed).toEqual(new Set(['contact']));
    expect([...result.failures]).toEqual([
      ['msemr_goal', 'rows arrived before their column header — the batch was dropped'],
      ['contact', 'The table could not be read.'],
    ]);
  });

  it('keeps the rows that could be written, and does not complete', async () => {
    // Makes the database refuse a single row, so that the batch fails in its middle.
    await window.rows(
      `CREATE TRIGGER refuse BEFORE INSERT ON account WHEN NEW.name = 'Bad' BEGIN SELECT RAISE(ABORT, 'refused'); END`,
    );
    answerWith(
      { t: 'account', c: ['id', 'name'] },
      { t: 'account', v: [['a', 'Good'], ['b', 'Bad'], ['c']] },
      { t: 'account', done: true },
    );
    const { failures, completed } = await pull({ tables });
    expect([failures.get('account'), completed.size]).toEqual([expect.stringContaining('refused'), 0]);
    expect(await window.rows('SELECT id, name FROM account')).toEqual([
      { id: 'a', name: 'Good' },
      { id: 'c', name: null },
    ]);
  });

  // Named tables that the answer passes over are reported as unserved and don't spoil allComplete.
  it('is not failed by an answer that never mentions it', async () => {
    answerWith({ t: 'contact', c: ['id'] }, { t: 'contact', done: true });
    expect(await pull({ tables })).toMatchObject({
      allComplete: true,
      unserved: new Set(['msemr_goal', 'account']),
    });
    // An empty answer is no result for a pull of all tables: such a pull requires lines, and
    // without them it rejects instead of reporting everything as unserved.
    answerWith('');
    await expect(pull()).rejects.toMatchObject({ name: 'NotNdjsonResponseError' });
  });

  // Account was done before the broken line and completes. Contact is reported done after it and
  // is held all the same, as its rows may have been on that line; msemr_goal was still open too.
  it('is held with every unfinished one by a line that can not be read', async () => {
    const lines = [
      { t: 'account', c: ['id'] },
      { t: 'account', done: true },
      '{"t":"contact","v',
      {
        t: 'contact',
        done: true,
      },
    ];
    answerWith(...lines);
    const { completed, failures } = await pull({ tables });
    expect([[...completed], [...failures.keys()]]).toEqual([['account'], ['msemr_goal', 'contact']]);
    answerWith(...lines);
    // For a caller who keeps completed tables, the same answer counts as a cut: the error is in
    // cutBy and no table is marked as failed.
    expect(await pull({ tables, keepCompletedOnCut: true })).toMatchObject({
      heldLine: true,
      cutBy: { name: 'UnreadableStreamLineError' },
      failures: new Map(),
    });
  });
});

// No start time is given, so the answer stands for the whole table, and a local row that it lacks
// is gone on the server. The queued row is spared, because its change has not reached the server
// yet.
it('removes the rows that a table sent whole no longer has, but none with a queued change', async () => {
  const table = 'kvt_clientfieldvalue';
  for (const id of ['kept', 'gone', 'queued']) await window.rows(`INSERT INTO ${table} (id) VALUES (?)`, id);
  await window.databaseService.enqueueChange(table, 'queued', 'update');
  answerWith({ t: table, c: ['id'] }, { t: table, v: [['kept']] }, { t: table, done: true });
  await pull({ tables: [table] });
  expect(await window.rows(`SELECT id FROM ${table} ORDER BY id`)).toEqual([
    { id: 'kept' },
    { id: 'queued' },
  ]);
});

describe('a connection that breaks', () => {
  it('leaves the completed tables as they are, where that is wanted', async () => {
    // Each added rule cuts a single pull, hence it is added again for the second one.
    const cut = { match: PULL, times: 1, do: { cutAfterLines: 20 } };
    server.control.addRule(cut);
    await expect(pull()).rejects.toThrow();
    server.control.addRule(cut);
    const result = await pull({ keepCompletedOnCut: true });
    // After a cut, tables that had not come yet are not listed as unserved, since the stream might
    // still have brought them.
    expect(result).toMatchObject({ allComplete: false, cutBy: expect.any(Error), unserved: new Set() });
    expect(result.completed.size).toBeGreaterThan(3);
    // One line is too little to complete a table. With nothing to keep, the pull rejects even with
    // the option.
    server.control.addRule({ ...cut, do: { cutAfterLines: 1 } });
    await expect(pull({ keepCompletedOnCut: true })).rejects.toThrow();
  });

  // Both are triggered from onTableDone, so that they strike in the middle of a running stream.
  // The closed database has to surface as a cancellation too, not as a failure of the tables.
  it('ends as cancelled when the sync was, or when the database closed under it', async () => {
    const controller = new AbortController();
    const cancelled = pull({ signal: controller.signal, onTableDone: () => controller.abort() });
    await expect(cancelled).rejects.toMatchObject({ name: 'SyncCancelledError' });

    const closed = pull({ onTableDone: () => void window.databaseService.close() });
    await expect(closed).rejects.toMatchObject({ name: 'SyncCancelledError' });
  });

  it('ends as cancelled, and without a word, when the account takes no more rows', async () => {
    const { runRefusingDataWrites } = await import('../../../ground/platform/commandGate');
    const { addLogSink } = await import('../../../ground/logger/logger');
    const warnings: string[] = [];
    // Replaced once the refusal begins; until then there is nothing to end.
    let reopen = () => {};
    const close = () => {
      // The sink is added at the moment of closing, so the list holds just the warnings that the
      // refusal itself would cause.
      addLogSink({ write: (record) => void (record.level === 'warn' && warnings.push(record.message)) });
      // Writes are refused for as long as this promise is pending, so it can't be awaited here;
      // reopen ends it.
      void runRefusingDataWrites(
        () =>
          new Promise<void>((resolve) => {
            reopen = resolve;
          }),
      );
    };
    await expect(pull({ onTableDone: close })).rejects.toMatchObject({ name: 'SyncCancelledError' });
    reopen();
    expect(warnings).toEqual([]);
  });
});

describe('a refused token', () => {
  // An expired token costs one refresh and the pull still completes. That success leaves no mark
  // on the signal, so the next refusal may spend its own retry.
  it('is refreshed once, for every pull of the same sync', async () => {
    server.control.setTokens({ expireAccess: true });
    expect(await pull({ tables: ['account'] })).toMatchObject({ allComplete: true });

    // Without a limit on its uses, the rule refuses the fresh token as well.
    server.control.addRule({ match: PULL, do: { status: 401 } });
    const { apiEvents } = await import('../../http/apiEvents');
    const reauthRequired = vi.fn();
    apiEvents.on('reauthRequired', reauthRequired);
    server.control.clearRequests();
    for (let i = 0; i < 2; i++) await expect(pull()).rejects.toMatchObject({ httpStatus: 401 });
    // The first pull sends twice, with the old token and with the fresh one. The second sees that
    // the retry for this signal was already refused and sends once: 2 + 1 = 3. The request to sign
    // in again goes out with the refused retry, hence once.
    expect(server.control.requests(undefined, '/api/v1/pull')).toHaveLength(3);
    expect(reauthRequired).toHaveBeenCalledOnce();
  });
});
