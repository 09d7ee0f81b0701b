/*
 * Runs failures through routeAfterInitialSyncFailure() against a real auth window and checks the
 * store state that each leaves behind. Every test starts signed in as the same person with an
 * initial sync pending; tests with several failures take a snapshot of that state and put it back
 * between them. What the modules remember is not part of the snapshot, and the tests of repeated
 * failures depend on that.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { type AuthWindow, openAuthWindow } from '../../../../tests/support/authWindow';
import { page } from '../../../../tests/support/installedBrowserGlobals';

let window: AuthWindow;
let fail: (error: unknown) => Promise<void>;

beforeEach(async () => {
  page.reset();
  window = await openAuthWindow();
  // Imported inside the hook and not at the top: the module remembers the account it last sent to
  // recovery, and two tests each expect a first recovery, so they can't share that memory.
  const { routeAfterInitialSyncFailure } = await import('./routeAfterInitialSyncFailure');
  const { openAccountAtCall } = await import('../../../services/accounts/signIn/openAccountAtCall');
  const { noteProven } = await import('../../../services/accounts/records/whoIsHere');
  noteProven('a@practice.example');
  window.auth.setState({ isAuthenticated: true, needsInitialSync: true, userEmail: 'a@practice.example' });
  // The open account is read anew at each call, as it is at the moment of the failure.
  fail = (error) => routeAfterInitialSyncFailure(window.auth, openAccountAtCall(), error);
});
afterEach(async () => {
  // Spies go before the window closes, so that closing it runs with the real functions.
  vi.restoreAllMocks();
  await window.close();
});

/**
 * Loaded on demand, so that the classes are the ones the code under test compares with: instanceof
 * fails for a class from a second copy of a module.
 */
const errors = () => import('../../../services/sync/initial/initialSyncErrors');
const state = () => window.auth.getState();

it('leads to the screen that can help', async () => {
  const { InitialSyncOfflineError } = await errors();
  const { DatabaseKeyNotProvisionedError } = await import(
    '../../../services/auth/keys/fetchServerDatabaseKey'
  );
  const { SlotIdentityMismatchError } = await import('../../../services/auth/identity/identityErrors');
  const { UnsyncedWorkKeptError } = await import('../../../database/custody/custodyErrors');
  const kept = "Couldn't open your local data. Please try again — nothing has been deleted.";
  // toMatchObject checks only the fields named here, so each case lists what sets its landing
  // apart. Just one case may be an open failure that leads to recovery: a second would find the
  // account remembered and end on the sign-in screen.
  const cases: [error: Error, landing: object][] = [
    [
      new InitialSyncOfflineError(),
      { needsInitialSync: true, initialSyncWaitingForConnection: true, initialSyncRetryDelayMs: 3000 },
    ],
    [
      new Error('DATABASE_OPEN_FAILED: no'),
      { isAuthenticated: true, needsSecurityRecovery: true, error: null },
    ],
    [new DatabaseKeyNotProvisionedError(), { isAuthenticated: true, needsSecuritySetup: true, error: null }],
    [
      new UnsyncedWorkKeptError('test'),
      { isAuthenticated: false, needsSecurityRecovery: false, error: kept },
    ],
    [
      new SlotIdentityMismatchError('key', 'b@practice.example', false),
      {
        isAuthenticated: false,
        sessionPreservedForReauth: true,
        error:
          'This device is signed in as b@practice.example. Sign in as a@practice.example to open this account.',
      },
    ],
    [new Error('anything'), { isAuthenticated: false, needsInitialSync: false, error: 'anything' }],
  ];
  const start = state();
  for (const [error, landing] of cases) {
    window.auth.setState(start);
    await fail(error);
    // The second argument names the failing case, since all of them share this one assertion.
    expect(state(), String(error)).toMatchObject(landing);
  }
});

it('offers a way out of a damaged database once a security recovery has not helped', async () => {
  const start = state();
  await fail(new Error('DATABASE_OPEN_FAILED: no'));
  expect(state().needsSecurityRecovery).toBe(true);
  // Resets the store but not the remembered account, which is why the same error now leads to the
  // sign-in screen.
  window.auth.setState(start);
  await fail(new Error('DATABASE_OPEN_FAILED: no'));
  expect(state()).toMatchObject({
    isAuthenticated: false,
    needsSecurityRecovery: false,
    error: "Couldn't open your local data. Please try again — nothing has been deleted.",
  });
});

it('says so, instead of waiting for ever, when the account was taken away before its database was built', async () => {
  const { markAccountRemoved } = await import('../../../services/accounts/markAccountRemoved');
  const { getAccountKey } = await import('../../../ground/environment/environments');
  // Goes through performInitialSync() instead of fail(): the removal has to be noticed by the sync
  // itself, and the sync must come to an end.
  await markAccountRemoved(getAccountKey());
  await state().performInitialSync();
  expect(state()).toMatchObject({
    isAuthenticated: false,
    needsInitialSync: false,
    error: expect.stringContaining('has removed your Vima access'),
  });
});

it('waits longer after each token failure, up to half a minute', async () => {
  const { Auth0TransientError } = await import('../../../services/auth/identity/identityErrors');
  // 0.5 is the middle of the spread and makes its factor 1 - 0.25 + 0.5 × 0.5 = 1, so the delays
  // come out exact.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  const delays: number[] = [];
  for (let attempt = 0; attempt < 5; attempt += 1) {
    // The state is not reset in this loop, because each delay grows from the one before: 3000
    // doubles to 6000, 12000 and 24000, then 48000 is cut to 30000 and stays there.
    await fail(new Auth0TransientError('NETWORK'));
    delays.push(state().initialSyncRetryDelayMs);
  }
  expect(delays).toEqual([6000, 12000, 24000, 30000, 30000]);
});

it('clears leftovers of an earlier installation once, and always ends with a message', async () => {
  const { InitialSyncAuthError } = await errors();
  const start = state();
  // Only the first clearing fails. It must not use up the one permitted attempt, which the second
  // failure below then takes.
  vi.spyOn(window.secureStorage, 'clearAll').mockRejectedValueOnce(new Error('the disk failed'));
  await fail(new InitialSyncAuthError());
  const configurationMessage = state().error;
  expect(state()).toMatchObject({ isAuthenticated: false, needsInitialSync: false });
  expect(configurationMessage).toContain('server configuration issue');

  window.auth.setState(start);
  await fail(new InitialSyncAuthError());
  expect(state().error).toContain('We refreshed some outdated data on this device.');

  window.auth.setState(start);
  await fail(new InitialSyncAuthError());
  // The clearing has succeeded once, so the third failure gets the configuration message again and
  // not another promise of refreshed data.
  expect(state().error).toBe(configurationMessage);
});
