// A signed-in window with the practice server's rows in its database, ready to push through either way.
import type { PracticeServer } from '../../practice-server/startPracticeServer';
import type { SqlRow } from '../../src/database/base/types';
import { openSyncWindow } from './syncWindow';

export type PushPath = 'record API' | 'platform';
export const PUSH_PATHS: readonly PushPath[] = ['record API', 'platform'];

export async function openPushWindow(server: PracticeServer, path: PushPath) {
  const window = await openSyncWindow(server);
  const { databaseService } = window;
  const { featureFlagService } = await import('../../src/ground/flags/featureFlagService');
  featureFlagService.saveServerValues(window.accountKey, { 'feature:brevan-push': path === 'platform' });
  const { runIncrementalPull } = await import('../../src/services/sync/pull/runIncrementalPull');
  const { startPush } = await import('../../src/services/sync/push/startPush');
  const { getRecordById } = await import('../../src/queries/records');
  const { signal } = new AbortController();
  const pull = () => runIncrementalPull({ signal });
  // On an empty database most pushes succeed by doing nothing.
  if (!(await pull()).allComplete) throw new Error('The synthetic rows did not arrive');
  server.control.clearRequests();
  server.control.clearProblems();

  return {
    ...window,
    signal,
    pull,
    push: () => startPush(signal),
    /** The row as this device holds it. */
    local: (table: string, id: string) => getRecordById(table, id),
    /** The row as the server holds it. */
    remote: (table: string, id: string) => server.control.row('north', table, id),
    /** Another device changes the row, or deletes it. */
    changeElsewhere: (table: string, id: string, values: Record<string, unknown> | null) =>
      server.control.changeRow('north', table, id, values),
    /** Creates a row here like an existing one; gives its id. */
    async clone(table: string, id: string, changes: SqlRow = {}): Promise<string> {
      const copyId = crypto.randomUUID();
      const row = await getRecordById(table, id);
      await databaseService.upsertRecord(table, copyId, { ...row, ...changes, id: copyId, version: null });
      return copyId;
    },
    async delete(table: string, id: string): Promise<void> {
      await databaseService.transaction(async (tx) => {
        await tx.enqueueChange(table, id, 'delete');
        await tx.executeSql(`DELETE FROM ${table} WHERE id = ?`, [id]);
      });
    },
    /** What is queued, as "operation table" with the attempts that failed. */
    queued: async () =>
      (await databaseService.getPendingChanges()).map(
        ({ operation, tableName, attempts }) => `${operation} ${tableName} ${attempts}`,
      ),
  };
}

export type PushWindow = Awaited<ReturnType<typeof openPushWindow>>;
