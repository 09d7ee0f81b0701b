/*
 * Runs whole passes of the old copy push against a served test backend, once for each push path.
 * Each test builds a small database from SQL, seals it with the session key and puts it where the
 * push looks for the old copy. It then runs a pass, opens the copy again and compares the marks
 * and the remaining queue, in part also the rows on the server. The window is opened anew before
 * each test and closed after it, and the helpers use whichever is current.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { databaseImage } from '../../../../../tests/support/database/databaseImages';
import { openPushWindow, PUSH_PATHS, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';

interface OldChange {
  id: string;
  record: string;
  operation?: string;
  table?: string;
  /** The version that the change was made from; null when nobody knows it. */
  base?: string | null;
  dirty?: string[];
  name?: string;
  version?: string | null;
}

/**
 * The window's session key and the key that seals the image must be the same, or the pass can't
 * open the copy.
 */
const KEY = 'the key of the session';

const server = await serveTests();
let window: PushWindow;

describe.each(PUSH_PATHS)('through the %s', (path) => {
  // The versions that the fresh window holds locally. A change based on one of them still fits, as
  // long as nobody changes the row elsewhere.
  let versions: Record<'mia-count' | 'mia-trials', string>;

  beforeEach(async () => {
    window = await openPushWindow(server, path);
    window.databaseService.setSessionDatabaseKey(KEY);
    const versionOf = async (name: string) =>
      String((await window.local('msemr_goal', window.id(name)))?.version);
    versions = { 'mia-count': await versionOf('mia-count'), 'mia-trials': await versionOf('mia-trials') };
  });
  afterEach(() => window.close());

  // Writes a value as SQL text: null and undefined become NULL, and quotes are doubled, so O'Brien
  // becomes 'O''Brien'. Numbers are quoted as well.
  const literal = (value: unknown) =>
    value === null || value === undefined ? 'NULL' : `'${String(value).replaceAll("'", "''")}'`;

  // Replaces the old copy with one that has these changes queued. The marks, by change id, stand
  // for what an earlier pass left behind.
  async function store(changes: OldChange[], marks: Record<string, string> = {}): Promise<void> {
    const rows = changes.map((change, index) => {
      const { id, record, operation = 'update', table = 'msemr_goal', base, dirty, name = 'Old' } = change;
      const baseValues = base === null || base === undefined ? null : JSON.stringify({ version: base });
      // The index serves as the creation time, so the queue keeps the order of the list. Missing
      // dirty fields stay undefined and end up as NULL.
      const queued = [id, table, record, operation, index, dirty && JSON.stringify(dirty), baseValues];
      // Both data tables have three columns, so the same three values fit either of them.
      const row = [record, name, change.version ?? null].map(literal).join();
      return `INSERT INTO __pending_changes VALUES (${queued.map(literal).join()});
        ${operation === 'delete' ? '' : `INSERT INTO ${table} VALUES (${row});`}`;
    });
    const states = Object.entries(marks).map(
      ([id, state]) => `INSERT INTO __old_copy_push VALUES ('${id}', '${state}', NULL, 0, '2020');`,
    );
    const image = databaseImage({
      sql: `CREATE TABLE __pending_changes (id, tableName, recordId, operation, createdAt, dirtyFields, baseValues);
        CREATE TABLE msemr_goal (id, msemr_name, version);
        CREATE TABLE msemr_observation (id, kvtemr_valuetext, version);
        CREATE TABLE __old_copy_push (changeId TEXT PRIMARY KEY, state TEXT NOT NULL, reason TEXT,
          attempts INTEGER NOT NULL DEFAULT 0, at TEXT NOT NULL);
        ${rows.join('\n')} ${states.join('\n')}`,
    });
    const { deriveSessionSealKey, sealImage } = await import('../../../../database/files/sealedPayload');
    const { slotStore } = await import('../../../../database/files/slotStore');
    const { PLAIN_DB_KEY } = await import('../../../../database/files/slotKeys');
    // Writes to the same slot each time, so a second call within a test puts a new copy in place
    // of the first.
    await slotStore.write(PLAIN_DB_KEY, await sealImage(image, await deriveSessionSealKey(KEY)));
  }

  /** Runs a pass; gives what became of each change, and which are still queued. */
  async function run() {
    const { runOldCopyPush } = await import('./runOldCopyPush');
    await runOldCopyPush(window.signal);
    // The pass closes its own handle, so the result is read through a new one.
    const copy = await window.databaseService.openLegacySlotForOldCopyPush();
    if (!copy || copy === 'absent') throw new Error('The old copy is gone');
    const records = await copy.db.executeSql<{ changeId: string; state: string; reason: string | null }>(
      'SELECT changeId, state, reason FROM __old_copy_push ORDER BY changeId',
    );
    const queued = await copy.db.executeSql<{ id: string }>('SELECT id FROM __pending_changes ORDER BY id');
    copy.close();
    return {
      outcomes: Object.fromEntries(records.map((row) => [row.changeId, row.reason ?? row.state])),
      queued: queued.map(({ id }) => id),
    };
  }

  it('sends what still fits, and holds what may be out of date', async () => {
    const [sent, moved] = [window.id('mia-count'), window.id('mia-trials')];
    const [note] = await window.rows<{ id: string; version: string }>(
      'SELECT id, version FROM msemr_observation WHERE kvtemr_valuetext IS NOT NULL LIMIT 1',
    );
    // Moves the version on the server, so that the change "b" was made from an outdated row.
    window.changeElsewhere('msemr_goal', moved, { msemr_name: 'Newer' });
    await store([
      {
        id: 'a',
        record: sent,
        base: versions['mia-count'],
        version: versions['mia-count'],
        name: 'From the old copy',
      },
      { id: 'b', record: moved, dirty: ['msemr_name'], version: versions['mia-trials'] },
      {
        id: 'c',
        table: 'msemr_observation',
        record: note?.id ?? '',
        version: note?.version,
        dirty: ['kvtemr_valuetext'],
      },
      {
        id: 'd',
        table: 'msemr_observation',
        record: crypto.randomUUID(),
        operation: 'delete',
        base: 'W/"x"',
      },
      { id: 'e', record: crypto.randomUUID(), operation: 'delete', base: versions['mia-count'] },
    ]);
    // There is no outcome for "e": the held delete "d" blocks every later delete, so "e" is only
    // counted as dependent and stays queued without a mark.
    expect(await run()).toEqual({
      outcomes: { a: 'sent', b: 'version-moved', c: 'no-base-clinical', d: 'clinical-delete' },
      queued: ['b', 'c', 'd', 'e'],
    });
    expect(window.remote('msemr_goal', sent)).toMatchObject({ msemr_name: 'From the old copy' });
    expect(window.remote('msemr_goal', moved)).toMatchObject({ msemr_name: 'Newer' });
  });

  it('counts a create as sent when an interrupted pass has delivered it', async () => {
    const [landed, existing] = [window.id('mia-count'), window.id('mia-trials')];
    const changes = [landed, existing].map((record, index) => ({
      id: 'ab'[index] ?? '',
      record,
      operation: 'insert',
    }));
    // Both records exist on the server already. Only "a" carries the mark of a begun send, so
    // finding its row counts as delivery, while the row of "b" counts as a conflict.
    await store(changes, { a: 'sending' });
    expect(await run()).toEqual({ outcomes: { a: 'sent', b: 'row-exists' }, queued: ['b'] });
  });

  it('tries again after an outage, and looks no more into a copy that is settled', async () => {
    const version = versions['mia-count'];
    await store([{ id: 'a', record: window.id('mia-count'), base: version, version }]);
    // Each path has its own way of saying "busy", and both make the pass stop without holding the
    // change.
    const busy = path === 'platform' ? { result: { retry: true } } : { status: 503, body: 'Busy' };
    server.control.addRule({ match: { table: 'msemr_goal', op: 'upsert' }, do: busy });
    // The mark was written before the send and stays, as does the queue entry, so the next pass
    // can pick the change up.
    expect(await run()).toEqual({ outcomes: { a: 'sending' }, queued: ['a'] });
    server.control.removeRule();
    // This pass leaves nothing to try, which settles the copy.
    expect(await run()).toEqual({ outcomes: { a: 'sent' }, queued: [] });
    await store([{ id: 'b', record: window.id('mia-count'), base: version, version }]);
    // That it is settled is stored outside the copy, by account and slot. The new copy in the same
    // slot is therefore not looked into, and "b" has no mark.
    expect(await run()).toEqual({ outcomes: {}, queued: ['b'] });
  });
});
