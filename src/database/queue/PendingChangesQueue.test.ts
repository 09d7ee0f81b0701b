/*
 * Pins down how the queue of pending changes merges, claims and settles entries. A change is
 * enqueued, claimed with the revision it has at that moment, and settled with that same revision;
 * a change made in between raises the revision, so the entry stays and holds only what is still
 * owed. The first group runs against each test engine with a fresh database holding one
 * observation, and its helpers act on that row. The last group uses the memory engine and asks the
 * queue about sessions, changed columns and a table with fewer columns.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import {
  openTestDatabase,
  TEST_ENGINES,
  type TestDatabase,
} from '../../../tests/support/database/testDatabase';
import type { PendingChange, PendingOperation } from '../base/types';
import { clinicalTableStatements } from '../tables/clinicalSchema';
import { addSentValues, parseSentValues } from './settlePendingChange';

/**
 * The arguments of one enqueue call for the observation o1; without a list, the change names no
 * columns.
 */
type Call = [operation: PendingOperation, dirtyFields?: string[]];
/**
 * The fields that the remaining entry must have, or null when the queue must be empty.
 */
type Expected = Partial<PendingChange> | null;

const TABLE = 'msemr_observation';

describe.each(TEST_ENGINES)('on the %s engine', (engine) => {
  let db: TestDatabase;

  // The observation o1 belongs to session s1, which is where the expected deletedFromSessionId
  // comes from. Its version 'v1' lacks the W/ form that a later test sets to show that the server
  // has the row.
  beforeEach(async () => {
    db = await openTestDatabase(engine);
    await db.executeBatch(clinicalTableStatements());
    await db.executeSql(
      `INSERT INTO ${TABLE} (id, kvt_encounterservice_id, version) VALUES ('o1', 's1', 'v1')`,
    );
  });
  afterEach(() => db.close());

  const enqueue = (...[operation, dirtyFields]: Call) =>
    db.queue.enqueueChange(TABLE, 'o1', operation, dirtyFields);
  const queued = async () => (await db.queue.getPendingChanges())[0] ?? null;
  // Returns the entry's id along with the claim, since settling needs both the id and the claimed
  // revision.
  const claim = async () => {
    const row = await queued();
    if (!row) throw new Error('nothing is queued');
    return { id: row.id, ...(await db.queue.pushed.claimPendingChange(row)) };
  };

  // An entry starts at revision 0 and gains 1 per merged change. Column lists are united, so a,
  // then b and a, give ["a","b"]. An update without a list leaves an earlier list as it is, but an
  // entry that began without one stays at null, and an empty list counts as none. An insert
  // followed by a delete cancels out, while a delete followed by an insert becomes an update.
  it.each<[calls: Call[], expected: Expected]>([
    [[['insert'], ['delete']], null],
    [[['insert'], ['update', ['a']]], { operation: 'insert', dirtyFields: null, revision: 1 }],
    [[['insert'], ['insert']], { operation: 'insert', revision: 1 }],
    [
      [
        ['update', ['a']],
        ['update', ['b', 'a']],
      ],
      { operation: 'update', dirtyFields: '["a","b"]', revision: 1 },
    ],
    [[['update', ['a']], ['update']], { dirtyFields: '["a"]' }],
    [[['update'], ['update', ['b']]], { dirtyFields: null }],
    [[['update', []]], { dirtyFields: null, revision: 0 }],
    [[['update', ['a']], ['insert']], { operation: 'insert', dirtyFields: null }],
    [[['update', ['a']], ['delete']], { operation: 'delete', dirtyFields: null, deletedFromSessionId: 's1' }],
    [[['delete'], ['insert']], { operation: 'update', dirtyFields: null, revision: 1 }],
    [[['delete'], ['update', ['a']]], { operation: 'update', dirtyFields: null, deletedFromSessionId: 's1' }],
    [[['delete'], ['delete']], { operation: 'delete', revision: 1 }],
  ])('merges %j', async (calls, expected) => {
    // Not awaited one by one: they are merged in the order in which they were made.
    await Promise.all(calls.map((call) => enqueue(...call)));
    if (expected) expect(await queued()).toMatchObject(expected);
    else expect(await queued()).toBeNull();
  });

  // The row is gone from its table when the update arrives, so the deletion stands. In the merge
  // cases above the row still exists, and there a delete followed by an update becomes an update.
  it('keeps a deletion when an update of the row comes late', async () => {
    await enqueue('delete');
    await db.executeSql(`DELETE FROM ${TABLE}`);
    await enqueue('update', ['msemr_comment']);
    expect(await queued()).toMatchObject({ operation: 'delete' });
  });

  it('tells the server of a deletion when it has the row, also while the row is queued as new again', async () => {
    // With a version of this form, insert and delete no longer cancel out: dropping the entry
    // would leave the row on the server.
    await db.executeSql(`UPDATE ${TABLE} SET version = 'W/"1"'`);
    await enqueue('insert');
    await enqueue('delete');
    expect(await queued()).toMatchObject({ operation: 'delete', deletedFromSessionId: 's1' });
  });

  // Here the first change has been delivered, so the outcome differs from a plain merge. After a
  // sent insert only the new column is owed, as an update; after a sent delete a new row is owed
  // as an insert, not as an update.
  it.each<[before: Call, meanwhile: Call, owed: Expected]>([
    [['insert'], ['update', ['msemr_comment']], { operation: 'update', dirtyFields: '["msemr_comment"]' }],
    [['insert'], ['delete'], { operation: 'delete' }],
    [['delete'], ['insert'], { operation: 'insert' }],
    [
      ['update', ['msemr_status']],
      ['update', ['msemr_comment']],
      { operation: 'update', dirtyFields: '["msemr_comment"]' },
    ],
  ])('keeps what is owed when %j was sent and %j came meanwhile', async (before, meanwhile, owed) => {
    await enqueue(...before);
    const { id, revision } = await claim();
    // Read before the comment is changed, so this is the row as it was sent; it must become the
    // conflict base once the push is settled.
    const record = await db.getRecordById(TABLE, 'o1');
    await db.executeSql(`UPDATE ${TABLE} SET msemr_comment = 'Calm'`);
    await enqueue(...meanwhile);
    // The claim holds revision 0, but the change made meanwhile raised the entry to 1. The entry
    // therefore stays, loses its in-flight mark and keeps only the undelivered part, while the row
    // and its conflict base take version v2.
    await db.queue.pushed.removePendingChange(id, {
      revision,
      delivered: { tableName: TABLE, recordId: 'o1', operation: before[0] },
      rebase: { table: TABLE, record, version: 'v2' },
    });
    expect(await queued()).toMatchObject({ ...owed, revision: 1, inFlightRevision: null });
    expect(await db.queue.getConflictBase(TABLE, 'o1')).toEqual({ ...record, version: 'v2' });
    expect(await db.getRecordById(TABLE, 'o1')).toMatchObject({ version: 'v2' });
  });

  // An attempt reported for revision 0 isn't counted once the entry stands at 1, because the newer
  // content has not been tried yet. The in-flight mark is cleared in either case, so the entry can
  // be claimed again.
  it('deletes a settled row that did not change, and counts attempts only against such a row', async () => {
    await enqueue('update');
    const sent = await claim();
    await enqueue('update');
    await db.queue.pushed.incrementPendingAttempt(sent.id, sent.revision);
    expect(await queued()).toMatchObject({ attempts: 0, inFlightRevision: null });

    const again = await claim();
    await db.queue.pushed.incrementPendingAttempt(again.id, again.revision, () => undefined);
    expect(await queued()).toMatchObject({ attempts: 1, inFlightRevision: null });

    await claim();
    await db.queue.pushed.removePendingChange(again.id);
    expect(await queued()).toBeNull();
    // Settling an entry that is already gone must not throw.
    await db.queue.pushed.removePendingChange(again.id);
  });

  // The guard runs before the write and stops it by throwing. This holds for claiming, for
  // counting an attempt and even for an unconditional removal, so the entry stays as it was.
  it('writes nothing for a push whose connection is gone', async () => {
    await enqueue('update');
    const change = (await queued()) as PendingChange;
    const { id } = change;
    const gone = () => {
      throw new Error('gone');
    };
    await expect(db.queue.pushed.claimPendingChange(change, gone)).rejects.toThrow('gone');
    await expect(
      db.queue.pushed.removePendingChange(id, { unconditional: true, beforeWrite: gone }),
    ).rejects.toThrow();
    await expect(db.queue.pushed.incrementPendingAttempt(id, null, gone)).rejects.toThrow('gone');
    expect(await queued()).toMatchObject({ attempts: 0, inFlightRevision: null });
  });

  it('reads thousands of changes in the order in which they were made', async () => {
    await db.queue.ensurePendingChangesTable();
    // Three neighbouring rows share a creation time, and times repeat after 1500 rows, so ties
    // must fall back on insertion order. The scrambled ids show that they don't decide: rows 1 and
    // 1500 both have time 000, and their ids are made from 419 and 1000, of which the second sorts
    // first as text.
    await db.executeSql(
      `WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 2499)
       INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt)
       SELECT hex(i * 7919 % 2500), '${TABLE}', i, 'update', printf('%03d', (i / 3) * 37 % 500) FROM n`,
    );
    const given = (await db.queue.getPendingChanges()).map(({ createdAt, recordId }) => [
      createdAt,
      Number(recordId),
    ]);
    expect(given).toHaveLength(2500);
    expect(given).toEqual(
      given.toSorted(([a, i], [b, j]) => String(a).localeCompare(String(b)) || Number(i) - Number(j)),
    );
  });

  it('claims and settles many changes in one go, each by its own guard', async () => {
    const goals = ['g1', 'g2', 'g3'];
    for (const id of goals) await db.queue.upsertRecord('msemr_goal', id, { id, msemr_name: id });
    await enqueue('update', ['version']);
    const changes = await db.queue.getPendingChanges();
    const gone = () => {
      throw new Error('gone');
    };
    // Only g2 gets the failing guard; the changes handled along with it must be unaffected.
    const guardOf = ({ recordId }: PendingChange) => (recordId === 'g2' ? gone : undefined);
    const claims = await Promise.allSettled(
      changes.map((change) => db.queue.pushed.claimPendingChange(change, guardOf(change))),
    );
    // A rejected claim maps to false, so the list shows both the order of the changes and the one
    // that failed.
    expect(claims.map((claim) => claim.status === 'fulfilled' && claim.value?.record?.id)).toEqual([
      'g1',
      false,
      'g3',
      'o1',
    ]);
    // Nothing was enqueued after the claims, so revision 0 still matches and the entries are
    // removed. For g2 the guard stops the removal and the new version alike, which leaves it
    // queued with a null version.
    await Promise.allSettled(
      changes.map((change) =>
        db.queue.pushed.removePendingChange(change.id, {
          revision: 0,
          rebase: { table: change.tableName, version: `${change.recordId}-v2` },
          beforeWrite: guardOf(change),
        }),
      ),
    );
    expect((await db.queue.getPendingChanges()).map(({ recordId }) => recordId)).toEqual(['g2']);
    const versions = await db.executeSql('SELECT version FROM msemr_goal ORDER BY id');
    expect(versions.map(({ version }) => version)).toEqual(['g1-v2', null, 'g3-v2']);
    expect(await db.getRecordById(TABLE, 'o1')).toMatchObject({ version: 'o1-v2' });
  });

  it('records with a claim what is about to be sent, and answers one of no changes at all', async () => {
    await enqueue('update', ['version']);
    const { id } = (await queued()) as PendingChange;
    // The second id has no entry and must simply be absent from the result, just as an empty list
    // of ids gives an empty map.
    const claimForSending = () =>
      db.queue.pushed.claimPendingChanges(TABLE, [id, 'gone'], { isForSending: true });
    const [first, none] = await Promise.all([
      claimForSending(),
      db.queue.pushed.claimPendingChanges(TABLE, [], { isForSending: true }),
    ]);
    // The entry names only the version column, so that column alone is recorded with its current
    // value.
    const sentValues = '[{"version":"v1"}]';
    expect([...first]).toEqual([[id, expect.objectContaining({ sentValues, earlierSentValues: null })]]);
    expect(none.size).toBe(0);
    expect(await queued()).toMatchObject({ sentValues, inFlightRevision: 0 });
    // Claiming again without an answer in between hands back the values of the first sending as
    // the earlier ones.
    expect((await claimForSending()).get(id)).toMatchObject({ earlierSentValues: sentValues });
  });

  it('settles the other changes when the table of one can’t be written', async () => {
    await enqueue('update');
    // Enqueuing works without the table; only the rebase, which has to write the new version into
    // it, fails.
    await db.queue.enqueueChange('missing_table', 'm1', 'update');
    const settled = await Promise.allSettled(
      (await db.queue.getPendingChanges()).map(({ id, tableName }) =>
        db.queue.pushed.removePendingChange(id, { revision: 0, rebase: { table: tableName, version: 'v2' } }),
      ),
    );
    expect(settled.map(({ status }) => status)).toEqual(['fulfilled', 'rejected']);
    expect(await db.getRecordById(TABLE, 'o1')).toMatchObject({ version: 'v2' });
  });

  it('stores a record and its queue entry together or not at all', async () => {
    await db.queue.upsertRecord('msemr_goal', 'g1', { id: 'g1', msemr_name: 'Greets', Deleted: false });
    await db.queue.updateRecord('msemr_goal', 'g1', { msemr_name: 'Greets others' });
    expect(await db.getRecordById('msemr_goal', 'g1')).toMatchObject({
      msemr_name: 'Greets others',
      Deleted: 0,
    });
    // The update merges into the insert that is still queued, which raises the revision to 1 but
    // keeps the operation.
    expect(await queued()).toMatchObject({ tableName: 'msemr_goal', operation: 'insert', revision: 1 });

    // Makes the queue entry fail once after the record write has been asked for; the record must
    // then be missing as well, or it would be stored without ever being pushed.
    vi.spyOn(db.queue, 'enqueueWithin').mockRejectedValueOnce(new Error('disk full'));
    await expect(db.queue.upsertRecord('msemr_goal', 'g2', { id: 'g2' })).rejects.toThrow('disk full');
    expect(await db.getRecordById('msemr_goal', 'g2')).toBeNull();
  });

  it('keeps the row as it was before the first of several updates', async () => {
    await db.queue.updateRecord(TABLE, 'o1', { msemr_status: 'final' });
    await db.queue.updateRecord(TABLE, 'o1', { msemr_comment: 'x' });
    // The base is taken at the first update, when the status was still null; the second update
    // must not replace it with the half-changed row.
    expect(await db.queue.getConflictBase(TABLE, 'o1')).toMatchObject({ version: 'v1', msemr_status: null });
    const changed = new Map([['o1', new Set(['msemr_status', 'msemr_comment'])]]);
    expect(await db.queue.getDirtyFieldsMap(TABLE, ['o1'])).toEqual(changed);
  });

  // The rollback also removes the queue table created inside the transaction. If the queue still
  // believed that the table existed, the next change would fail instead of creating it again.
  it('forgets the table when the transaction that created it rolls back', async () => {
    const failed = db.transaction(async (tx) => {
      await tx.enqueueChange(TABLE, 'o1', 'update');
      throw new Error('no');
    });
    await expect(failed).rejects.toThrow('no');
    await enqueue('update');
    expect(await db.queue.getPendingChangeCount()).toBe(1);
  });

  it('goes on with later changes after one failed', async () => {
    // The null id makes this write fail. The next one is enqueued before the failure is awaited,
    // so it shows that a rejected write doesn't block those lined up behind it.
    const failing = db.queue.enqueueChange(TABLE, null as unknown as string, 'update');
    const next = enqueue('update');
    await expect(failing).rejects.toThrow();
    await next;
    await db.queue.settleQueuedWrites();
    expect(await db.queue.getPendingChangeCount()).toBe(1);
  });
});

it('remembers what a new row was when it was sent first, however often no answer came', () => {
  let sentValues: string | null = null;
  for (let minutes = 0; minutes < 15; minutes++) {
    sentValues = addSentValues({ sentValues, dirtyFields: null }, { id: 'new', minutes });
  }
  // Of 15 sendings, 11 are kept: the first, and the last ten from 5 to 14. Sendings 1 to 4 are
  // dropped, so the list stays bounded without losing the first one.
  expect(parseSentValues(sentValues).map(({ minutes }) => minutes)).toEqual([
    0, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14,
  ]);
});

describe('questions to the queue', () => {
  let db: TestDatabase;
  // The rows form a chain: a1 points to component c1, c1 to observation o1, and o1 to session s1.
  // Session s2 has no observations and serves as the counterexample.
  beforeEach(async () => {
    db = await openTestDatabase('memory');
    await db.executeBatch(clinicalTableStatements());
    await db.executeBatch([
      [
        "INSERT INTO kvt_encounterassignment (id, kvt_encounter_id, version) VALUES ('s1', 'e1', ''), ('s2', 'e2', 'W/\"x\"')",
        [],
      ],
      ["INSERT INTO msemr_observation (id, kvt_encounterservice_id) VALUES ('o1', 's1')", []],
      ["INSERT INTO msemr_observationcomponent (id, msemr_observation_id) VALUES ('c1', 'o1')", []],
      ["INSERT INTO kvt_goaltargetobservation (id, kvt_observationcomponent_id) VALUES ('a1', 'c1')", []],
    ]);
  });
  afterEach(() => db.close());

  // The component and the goal target row don't name the session themselves, so the queue has to
  // follow their parents up to the observation.
  it.each([
    ['msemr_observation', 'o1'],
    ['msemr_observationcomponent', 'c1'],
    ['kvt_goaltargetobservation', 'a1'],
  ])('finds a queued %s of a session', async (table, id) => {
    expect(await db.queue.hasPendingObservationChangesForSession('s1')).toBe(false);
    await db.queue.enqueueChange(table, id, 'update');
    expect(await db.queue.hasPendingObservationChangesForSession('s1')).toBe(true);
    expect(await db.queue.hasPendingObservationChangesForSession('s2')).toBe(false);
  });

  it('finds a queued delete of a session', async () => {
    await db.queue.enqueueChange('msemr_observation', 'o1', 'delete');
    // With the row gone, the session can only come from the id kept in the queue entry. Asking for
    // S1 also shows that letter case doesn't matter.
    await db.executeSql('DELETE FROM msemr_observation');
    expect(await db.queue.hasPendingObservationChangesForSession('S1')).toBe(true);
  });

  it('tells which sessions still wait, and which the server never had', async () => {
    // The change is to the encounter e2, not to the assignment, yet it makes s2 wait because s2
    // refers to that encounter.
    await db.queue.enqueueChange('msemr_encounter', 'e2', 'update');
    expect(await db.queue.getEncounterAssignmentIdsWithPendingSync(['s1', 's2'])).toEqual(new Set(['s2']));
    expect(await db.queue.getEncounterAssignmentIdsNotYetOnServer(['s1', 's2'])).toEqual(new Set(['s1']));
  });

  it('finds changed columns whatever the letter case of the id', async () => {
    await db.queue.enqueueChange('msemr_goal', 'AB', 'update', ['x']);
    await db.queue.enqueueChange('msemr_goal', 'cd', 'update');
    // The key keeps the spelling of the queue entry, not that of the question. An entry without a
    // column list gives null, and an id that isn't queued is left out.
    expect(await db.queue.getDirtyFieldsMap('msemr_goal', ['ab', 'cd', 'ef'])).toEqual(
      new Map([
        ['AB', new Set(['x'])],
        ['cd', null],
      ]),
    );
  });

  it('completes the table of an older build', async () => {
    await db.executeSql(
      `CREATE TABLE __pending_changes (id TEXT PRIMARY KEY, tableName TEXT NOT NULL, recordId TEXT NOT NULL,
         operation TEXT NOT NULL, createdAt TEXT NOT NULL, attempts INTEGER NOT NULL DEFAULT 0)`,
    );
    await db.executeSql(
      "INSERT INTO __pending_changes VALUES ('1', 'msemr_goal', 'g', 'update', '2024', 12)",
    );
    // Enqueuing adds the columns that the table lacks and merges into the existing row. That row
    // had no column list, so the merged one stays null; the revision goes from 0 to 1 and the 12
    // attempts are reset.
    await db.queue.enqueueChange('msemr_goal', 'g', 'update', ['x']);
    expect(await db.queue.getPendingChanges()).toMatchObject([
      { id: '1', attempts: 0, revision: 1, dirtyFields: null },
    ]);
  });
});
