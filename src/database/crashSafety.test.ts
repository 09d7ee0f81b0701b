/*
 * Kills the database worker in the middle of parallel writes, round after round, and checks after
 * each reopening that nothing acknowledged was lost. An id enters `acknowledged` only once its
 * upsert has resolved, so that set is what the database must still hold. Rows and ids pile up over
 * the rounds, so each check covers the earlier ones too.
 */
import { afterAll, beforeAll, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../tests/support/browserGlobals';
import { openDatabaseWindow } from '../../tests/support/database/databaseWindow';
import { installRemoteWorkerDb, type RemoteWorkerDb } from '../../tests/support/database/remoteWorkerDb';

/** CRASH_ROUNDS=50 for the long run. */
const ROUNDS = Number(process.env.CRASH_ROUNDS ?? 5);
const LONGEST_BURST_MS = 120;
const WRITERS = 4;

installBrowserGlobals();
let worker: RemoteWorkerDb;
beforeAll(() => {
  worker = installRemoteWorkerDb('process');
});
afterAll(() => worker.dispose());

it('goes on with every acknowledged data point and its queue row when the worker is killed while recording', async () => {
  const { databaseService: db } = await openDatabaseWindow({ sessionKey: null });
  await db.initializeFreshForClientSync();
  await db.finalizeBulkLoad();
  await db.ensurePendingChangesTable();
  const acknowledged = new Set<string>();

  for (let round = 0; round < ROUNDS; round += 1) {
    let isAlive = true;
    const record = async (writer: number) => {
      for (let point = 0; isAlive; point += 1) {
        const id = `${round}-${writer}-${point}`;
        try {
          await db.upsertRecord('msemr_observation', id, { id, kvtemr_valuetext: 'x'.repeat(point % 900) });
          acknowledged.add(id);
        } catch (error) {
          // Before the kill an error is a real failure; after it, the writer's last upsert may
          // fail and simply stays unacknowledged.
          if (isAlive) throw error;
        }
      }
    };
    const burst = Promise.all(Array.from({ length: WRITERS }, (_, writer) => record(writer)));
    await new Promise((resolve) => setTimeout(resolve, Math.random() * LONGEST_BURST_MS));
    // Lowered before the kill, so the errors it causes are swallowed and the writers end.
    isAlive = false;
    // Subscribed before the kill, so that the reopening can't be missed.
    const reopened = new Promise<void>((resolve) => {
      const stop = db.subscribeReady(() => {
        if (!db.isReady()) return;
        stop();
        resolve();
      });
    });
    await worker.kill();
    await burst;
    await reopened;

    const [check] = await db.executeSql<{ integrity_check: string }>('PRAGMA integrity_check');
    const stored = await db.executeSql<{ id: string; queued: string | null }>(
      `SELECT o.id, pc.operation AS queued FROM msemr_observation o
       LEFT JOIN __pending_changes pc ON pc.tableName = 'msemr_observation' AND pc.recordId = o.id`,
    );
    const ids = new Set(stored.map(({ id }) => id));
    // A stored row that was never acknowledged is allowed, but it needs its queue row like the
    // others; equal counts rule out queue rows without data.
    expect({
      integrity: check?.integrity_check,
      lost: [...acknowledged].filter((id) => !ids.has(id)),
      notQueued: stored.filter(({ queued }) => queued !== 'insert'),
      queueRows: await db.getPendingChangeCount(),
    }).toEqual({ integrity: 'ok', lost: [], notQueued: [], queueRows: stored.length });
  }
  // Without one acknowledged write, the rounds would have proved nothing.
  expect(acknowledged.size).toBeGreaterThan(0);
  await db.close();
}, 300_000);
