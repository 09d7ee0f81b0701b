import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { serveTests } from '../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../tests/support/syncWindow';

vi.mock('../../../config/constants', async (original) => ({
  ...(await original<typeof import('../../../config/constants')>()),
  SYNC_RETRY_DELAY_MS: 1,
}));

const PULL = { path: '/api/v1/pull' };
const PUSH = { path: '/api/v1/push' };
const HOUR_MS = 60 * 60_000;

const server = await serveTests();
let window: SyncWindow;
let runSyncCycle: typeof import('./runSyncCycle').runSyncCycle;
let phases: string[];

beforeEach(async () => {
  window = await openSyncWindow(server, 'all');
  const { refreshServerFeatureFlags } = await import('../../../ground/flags/serverFeatureFlagService');
  await refreshServerFeatureFlags();
  ({ runSyncCycle } = await import('./runSyncCycle'));
  const { onSyncPhase } = await import('./syncPhases');
  phases = [];
  onSyncPhase((phase) => {
    if (phases.at(-1) !== phase) phases.push(phase);
  });
});
afterEach(() => window.close());

const update = (name: string, values: Record<string, string>) =>
  window.databaseService.updateRecord('msemr_goal', window.id(name), values);
const serverGoal = (name: string) => server.control.row('north', 'msemr_goal', window.id(name));

it('sends what changed here, brings what changed there, and sends what was changed meanwhile', async () => {
  await runSyncCycle();
  expect(phases).toEqual(['pushing', 'pulling', 'done']);
  // The first pull owes some tables another one, which comes before the push.
  await runSyncCycle();
  phases.length = 0;

  await update('mia-count', { kvt_instructions: 'Wave first' });
  server.control.changeRow('north', 'msemr_goal', window.id('mia-trials'), { msemr_name: 'Renamed' });
  const rule = server.control.addRule({ match: PULL, do: { hold: true } });
  const cycle = runSyncCycle();
  await vi.waitFor(() => expect(phases).toEqual(['pushing', 'pulling']));
  await update('mia-baseline', { kvt_instructions: 'While pulling' });
  server.control.removeRule(rule);
  await cycle;

  expect(phases).toEqual(['pushing', 'pulling', 'pushing', 'done']);
  expect(serverGoal('mia-count')).toMatchObject({ kvt_instructions: 'Wave first' });
  expect(serverGoal('mia-baseline')).toMatchObject({ kvt_instructions: 'While pulling' });
  const [pulled] = await window.rows(
    'SELECT msemr_name FROM msemr_goal WHERE id = ?',
    window.id('mia-trials'),
  );
  expect(pulled).toEqual({ msemr_name: 'Renamed' });
  expect(await window.databaseService.getPendingChangeCount()).toBe(0);
  expect(server.control.problems()).toEqual([]);
});

it('asks nothing of the server while the device holds the credentials of somebody else', async () => {
  const { auth0Service } = await import('../../auth/provider/auth0Service');
  const { PracticeDevice } = await import('../../../../practice-server/PracticeDevice');
  const { tokens } = await PracticeDevice.signIn(server.url, 'supervisor@practice.example');
  vi.mocked(auth0Service.getSessionCredentials).mockResolvedValue({
    accessToken: tokens.access_token,
    idToken: tokens.id_token,
    email: 'supervisor@practice.example',
    expiresAt: Date.now() / 1000 + 60,
  });
  server.control.clearRequests();
  await expect(runSyncCycle()).rejects.toMatchObject({ name: 'SlotIdentityMismatchError' });
  const refusal = await import('./pullRefusal');
  expect([refusal.lastPullRefusal(), refusal.lastPullRefusalEmail()]).toEqual([
    'wrongIdentity',
    'supervisor@practice.example',
  ]);
  expect(phases).toEqual(['error']);
  expect(server.control.requests(undefined, '/api/v1/pu')).toEqual([]);
});

it('takes back after an update what an earlier version had kept although the server had emptied it', async () => {
  const id = window.id('mia-count');
  const instructions = async () =>
    (await window.rows('SELECT kvt_instructions FROM msemr_goal WHERE id = ?', id))[0]?.kvt_instructions;
  server.control.setClock({ stampOffsetMs: -HOUR_MS });
  server.control.changeRow('north', 'msemr_goal', id, { kvt_instructions: null });
  server.control.setClock({ stampOffsetMs: 0 });
  await runSyncCycle();
  await window.rows('UPDATE msemr_goal SET kvt_instructions = ? WHERE id = ?', 'Taken out', id);
  await runSyncCycle();
  expect(await instructions()).toBe('Taken out');
  window.preferencesStorage.setString(`sync_schema_version_${window.accountKey}`, '7');
  await update('mia-count', { kvt_requiredmaterial: 'Unsent' });
  await runSyncCycle();
  expect(await instructions()).toBeNull();
  expect(serverGoal('mia-count')).toMatchObject({ kvt_instructions: null, kvt_requiredmaterial: 'Unsent' });
});

describe('what an earlier version left unsent goes out after an update while everything is downloaded anew,', () => {
  let longWait: AbortController;
  const cancelFirstCycle = async () => {
    const cancelled = expect(runSyncCycle()).rejects.toMatchObject({ name: 'SyncCancelledError' });
    await vi.waitFor(() => expect(phases).toEqual(['pulling']));
    const { cancelInFlightSync } = await import('../status/cancellation');
    cancelInFlightSync();
    await cancelled;
  };
  it.each([
    ['at once when a moved database holds it', () => oweMovedDatabase(), () => undefined],
    ['when that takes long', () => undefined, () => longWait.abort()],
    ['with the next sync when that was cancelled', cancelFirstCycle, () => undefined],
  ])('%s', async (_case, prepare, wait) => {
    longWait = new AbortController();
    vi.spyOn(AbortSignal, 'timeout').mockReturnValue(longWait.signal);
    await runSyncCycle();
    await runSyncCycle();
    window.preferencesStorage.setString(`sync_schema_version_${window.accountKey}`, '7');
    await update('mia-count', { kvt_instructions: 'Unsent' });
    const rule = server.control.addRule({ match: PULL, do: { hold: true } });
    phases.length = 0;
    await prepare();
    const cycle = runSyncCycle();
    await vi.waitFor(() => expect(phases).toContain('pulling'));
    wait();
    await vi.waitFor(() => expect(serverGoal('mia-count')).toMatchObject({ kvt_instructions: 'Unsent' }));
    server.control.removeRule(rule);
    await cycle;
    expect(phases.at(-1)).toBe('done');
  });

  async function oweMovedDatabase() {
    const { owedPushKey } = await import('../repair/movedDatabaseMarks');
    window.preferencesStorage.setString(owedPushKey(window.accountKey), 'true');
  }
});

it('does not insist when the server refuses the pull', async () => {
  server.control.scenario('access-revoked');
  await expect(runSyncCycle()).rejects.toMatchObject({ httpStatus: 403 });
  const { lastPullRefusal } = await import('./pullRefusal');
  expect(lastPullRefusal()).toBe('accessRevoked');
  expect(phases).toEqual(['pushing', 'pulling', 'error']);
});

it('shows an error when it fails before its first attempt, and reports none of an earlier person’s records', async () => {
  const failures = await import('../push/refusals/pushFailures');
  failures.recordPushFailure({
    tableName: 'msemr_observation',
    error: 'refused',
    item: 'of the account before',
  });
  const { preferencesStorage } = window;
  const store = preferencesStorage.setStringAsync.bind(preferencesStorage);
  vi.spyOn(preferencesStorage, 'setStringAsync').mockImplementation((key, value) =>
    key.startsWith('sync_schema_version') ? Promise.reject(new Error('disk is full')) : store(key, value),
  );
  await expect(runSyncCycle()).rejects.toThrow('disk is full');
  expect(phases).toEqual(['error']);
  // Support gets them with the copy of the database.
  expect(failures.getLastPushFailures()).toEqual([]);
});

it('brings the history of all learners who are new to the user at once, until it is complete', async () => {
  const { featureFlagService } = await import('../../../ground/flags/featureFlagService');
  const isEnabled = featureFlagService.isEnabled.bind(featureFlagService);
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation(
    (flag) => flag === 'enableSyncRosterObservation' || isEnabled(flag),
  );
  const repairs = await import('../pull/owed/rosterRepairs');
  const { runOwedWork } = await import('./runOwedWork');
  const learners = ['a', 'b', 'c', 'd', 'e', 'f'];
  await repairs.addPendingRosterRepairs(learners);
  const run = async () => {
    server.control.clearRequests();
    const { signal } = new AbortController();
    const accountKey = window.accountKey as Parameters<typeof runOwedWork>[0]['accountKey'];
    await runOwedWork({ accountKey, signal, pushLeftOutage: null, endedTransientOnly: false });
    const pulls = server.control.requests(undefined, PULL.path);
    return [pulls.map(({ query }) => query.tables), repairs.readPendingRosterRepairs()];
  };
  server.control.addRule({ match: PULL, times: 1, do: { pullError: 'msemr_goal' } });
  expect(await run()).toEqual([[undefined], learners]);
  // What has come is not asked for again: a table that the server always fails would bring it all with every sync.
  expect(await run()).toEqual([['msemr_goal'], []]);
  await repairs.addPendingRosterRepairs(learners);
  expect(await run()).toEqual([[undefined], []]);
});

it('tells the screens what a pull brought before its connection broke', async () => {
  const { onSyncLanded } = await import('../onSyncLanded');
  const readAgain = vi.fn();
  onSyncLanded(readAgain);
  server.control.addRule({ match: PULL, do: { cutAfterLines: 30 } });
  await runSyncCycle();
  expect(phases.at(-1)).toBe('error');
  expect(readAgain).toHaveBeenCalledOnce();
});

it('tries three times when the network fails', async () => {
  server.control.addRule({ match: PULL, do: { drop: 'before' } });
  await expect(runSyncCycle()).rejects.toThrow();
  expect(phases).toEqual([
    'pushing',
    'pulling',
    'idle',
    'pushing',
    'pulling',
    'idle',
    'pushing',
    'pulling',
    'error',
  ]);
});

describe('changes whose pushes get no answer', () => {
  beforeEach(async () => {
    await runSyncCycle();
    await update('mia-count', { kvt_instructions: 'Unanswered' });
    server.control.addRule({ match: PUSH, do: { drop: 'before' } });
    vi.useFakeTimers({ toFake: ['Date'] });
  });
  afterEach(() => vi.useRealTimers());

  it('wait for four hours, then count as an error until they are sent', async () => {
    await runSyncCycle();
    expect(phases.at(-1)).toBe('pendingRetry');
    vi.setSystemTime(Date.now() + 4 * HOUR_MS - 60_000);
    await runSyncCycle();
    expect(phases.at(-1)).toBe('pendingRetry');
    vi.setSystemTime(Date.now() + 61_000);
    await runSyncCycle();
    expect(phases.at(-1)).toBe('error');

    server.control.removeRule();
    vi.setSystemTime(Date.now() + 60_000);
    await runSyncCycle();
    expect(phases.at(-1)).toBe('done');
    expect(serverGoal('mia-count')).toMatchObject({ kvt_instructions: 'Unanswered' });
  });
});

it('ends as cancelled when the account closes in the middle', async () => {
  const rule = server.control.addRule({ match: PULL, do: { hold: true } });
  const cycle = expect(runSyncCycle()).rejects.toMatchObject({ name: 'SyncCancelledError' });
  await vi.waitFor(() => expect(phases.at(-1)).toBe('pulling'));
  const { cancelInFlightSync } = await import('../status/cancellation');
  cancelInFlightSync();
  await cycle;
  server.control.removeRule(rule);
  expect(phases).toEqual(['pushing', 'pulling']);
});
