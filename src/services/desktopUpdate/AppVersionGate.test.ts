/*
 * Exercises the version gate with faked server answers and a faked token. The gate keeps its last
 * verdict in module variables, so `startGate` loads a fresh copy each time and hands it out with
 * the spy on the list request and the environment switch. One test goes through answers that block
 * or let pass; the other follows how long a verdict holds and what a failure leaves behind.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';

const page = installBrowserGlobals();

const NO_ANSWER = new Error('no answer');

/** What the server answers; an error stands for no answer. */
async function startGate(blocked: unknown, minimum: unknown = '', token: string | null = 'token') {
  // Has to come before the imports below: they then give a gate without a verdict, and the spies
  // sit on the same module copies that this gate uses.
  vi.resetModules();
  const { default: axios } = await import('axios');
  const { apiClient } = await import('../api/apiClient');
  const { secureStorage } = await import('../../ground/storage/secureStorage');
  const { setEnvironment } = await import('../../ground/environment/environments');
  const answer = async (data: unknown) => {
    if (data instanceof Error) throw data;
    return { data };
  };
  // The blocked list is asked with plain `axios` and the minimum through `apiClient`, so each
  // needs its own spy and can fail alone.
  const listRequest = vi.spyOn(axios, 'get').mockImplementation(() => answer(blocked) as never);
  vi.spyOn(apiClient, 'get').mockImplementation(() => answer(minimum) as never);
  vi.spyOn(secureStorage, 'get').mockResolvedValue(token);
  const { AppVersionGate } = await import('./AppVersionGate');
  return { AppVersionGate, listRequest, setEnvironment };
}

beforeEach(() => {
  page.reset();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test('only an answer that names this version, or a higher minimum, blocks', async () => {
  // The expectations fit a build that counts as 3.13.1: a trailing .0 makes no difference, while
  // 3.13 is another version. In the last case the minimum of 9 is never asked without a token, and
  // the failed list counts as empty, so the verdict is ok.
  const cases: [blocked: unknown, minimum: unknown, token: string | null, expected: unknown][] = [
    [['3.13.1.0'], '', 'token', { reason: 'blacklisted', isForceUpdate: true }],
    [['3.13', 'v3.13.1', 7, null], '', 'token', { reason: 'ok', isForceUpdate: false }],
    ['not a list', ' "3.14" ', 'token', { reason: 'below-minimum', minimumVersion: '3.14' }],
    [[], '3.13.1', 'token', { reason: 'ok', minimumVersion: '3.13.1' }],
    [[], '3.14-beta', 'token', { reason: 'ok', minimumVersion: '' }],
    [NO_ANSWER, '3.13.10', 'token', { reason: 'below-minimum' }],
    [['3.13.1'], NO_ANSWER, 'token', { reason: 'blacklisted' }],
    [NO_ANSWER, '9', null, { reason: 'ok' }],
  ];
  for (const [blocked, minimum, token, expected] of cases) {
    // A new gate for each case; otherwise the verdict of the case before would still be fresh and
    // `evaluate` would give null.
    const { AppVersionGate } = await startGate(blocked, minimum, token);
    expect(await AppVersionGate.evaluate()).toMatchObject(expected as object);
  }
});

test('a verdict holds for half an hour in its own environment; a failed question leaves none', async () => {
  const { AppVersionGate, listRequest, setEnvironment } = await startGate([]);
  const nowMs = 1_000_000;
  // The second call starts while the first is still running and shares its promise, hence one
  // request for two decisions.
  const [first, second] = await Promise.all([
    AppVersionGate.evaluate({ nowMs }),
    AppVersionGate.evaluate({ nowMs }),
  ]);
  expect([first?.reason, second?.reason, listRequest.mock.calls.length]).toEqual(['ok', 'ok', 1]);
  // 29 minutes is still within the 30, so the last verdict stands and null comes back.
  expect(await AppVersionGate.evaluate({ nowMs: nowMs + 29 * 60_000 })).toBeNull();
  expect(await AppVersionGate.evaluate({ nowMs, force: true })).not.toBeNull();
  setEnvironment('qa');
  // The time is the same as that of the last verdict, so only the changed environment can make the
  // gate ask again.
  expect(await AppVersionGate.evaluate({ nowMs })).not.toBeNull();

  // Spying again on a method that is still spied on would give the old spy with its earlier calls,
  // and the count below would be off.
  listRequest.mockRestore();
  const offline = await startGate(NO_ANSWER, NO_ANSWER);
  expect(await offline.AppVersionGate.evaluate()).toBeNull();
  expect(await offline.AppVersionGate.evaluate()).toBeNull();
  // Two requests for two calls: when both questions fail, neither a check time nor a decision is
  // kept, so the next call asks again at once.
  expect([offline.listRequest.mock.calls.length, offline.AppVersionGate.getLastDecision()]).toEqual([
    2,
    null,
  ]);
});
