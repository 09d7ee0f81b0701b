/*
 * Runs the owed push of a moved database against a test server and follows the two stored marks.
 * Before each test a new window is opened and the check mark set, as after a move. The module
 * under test is imported only once the window is open. The server is shared, so a test has to take
 * back its own rules.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';

const server = await serveTests();
let window: SyncWindow;
let run: () => Promise<unknown>;
let checkKey: string;
let owedKey: string;

beforeEach(async () => {
  window = await openSyncWindow(server);
  const { accountKey, databaseService, preferencesStorage } = window;
  const { runMovedDatabaseOwedPush } = await import('./movedDatabase');
  run = () => runMovedDatabaseOwedPush(accountKey, new AbortController().signal, { pushing: false });
  checkKey = `legacy_moved_check_${databaseService.workerDbName()}`;
  owedKey = `legacy_claim_push_owed_${accountKey}`;
  await preferencesStorage.setStringAsync(checkKey, 'true');
  await databaseService.ensurePendingChangesTable();
});
afterEach(() => window.close());

const marks = () => [checkKey, owedKey].map((key) => window.preferencesStorage.getString(key));

async function queueChange(): Promise<void> {
  // The pull brings the row here first, so that the update has something to change and queues it.
  const { runIncrementalPull } = await import('../pull/runIncrementalPull');
  await runIncrementalPull({ signal: new AbortController().signal, tables: ['msemr_goal'] });
  await window.databaseService.updateRecord('msemr_goal', window.id('mia-count'), { msemr_name: 'Moved' });
}

describe('a database that was moved here', () => {
  it('owes nothing without queued changes', async () => {
    expect([await run(), marks()]).toEqual([null, [undefined, undefined]]);
  });

  it('has its changes sent first, and owes them until they are', async () => {
    await queueChange();
    const refusing = server.control.addRule({ match: { method: 'PATCH' }, do: { status: 400 } });
    await run();
    // The count succeeded, so the check mark is gone; the refused push leaves the other one.
    expect(marks()).toEqual([undefined, 'true']);
    server.control.removeRule(refusing);
    // This run starts from the owed mark alone. One of one pushed settles it.
    expect(await run()).toMatchObject({ total: 1, pushed: 1 });
    expect(marks()).toEqual([undefined, undefined]);
    expect(server.control.row('north', 'msemr_goal', window.id('mia-count'))?.msemr_name).toBe('Moved');
  });
});
