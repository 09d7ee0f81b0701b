import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { type PracticeServer, startPracticeServer } from '../../../../practice-server/startPracticeServer';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';
import type { PushOutcome } from './pushTypes';

let server: PracticeServer;
let window: SyncWindow;
let push: () => Promise<PushOutcome>;

beforeAll(async () => {
  server = await startPracticeServer({ port: 0 });
});
afterAll(() => server.stop());

describe.each(['record API', 'platform'] as const)('through the %s', (path) => {
  beforeEach(async () => {
    page.reset();
    server.control.reset();
    server.control.removeRule();
    server.control.clearProblems();
    window = await openSyncWindow(server);
    const { featureFlagService } = await import('../../flags/featureFlagService');
    featureFlagService.saveServerValues(window.accountKey, { 'feature:brevan-push': path === 'platform' });
    const { runIncrementalPull } = await import('../pull/runIncrementalPull');
    const { startPush } = await import('./startPush');
    const { signal } = new AbortController();
    await runIncrementalPull({ signal });
    push = () => startPush(signal);
  });
  afterEach(() => window.close());

  it('sends an update', async () => {
    const id = window.id('mia-count');
    await window.databaseService.updateRecord('msemr_goal', id, { kvt_instructions: 'Wave first' });
    expect(await push()).toEqual({ total: 1, pushed: 1, parked: 0 });
    expect(server.control.row('north', 'msemr_goal', id)).toMatchObject({ kvt_instructions: 'Wave first' });
    expect(server.control.problems()).toEqual([]);
  });
});
