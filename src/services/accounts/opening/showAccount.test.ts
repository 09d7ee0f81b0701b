/*
 * Plays sign-ins, switches, downloads and locks against each other and checks which screen the
 * window lands on. Most tests start slow work, lock or leave while it is pending, and then let it
 * finish, so that a late success would show if it undid the lock. The device, server and window
 * come from one shared installation, and the state is read afresh through a function because each
 * change replaces what was read before. Several tests end by signing in or unlocking again, to
 * prove that the person is not shut out.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
const TRAVELER = 'traveler@practice.example';
const PIN = '2468';

const { signIn, server, window, reopen } = await installAccountDevice(openAuthWindow, TRAVELER);

const state = () => window.auth.getState();
/**
 * The index picks among several accounts of one person, and a missing one gives an empty key
 * instead of an error.
 */
const keyOf = async (person: string, index = 0) => {
  const { loadStoredAccounts } = await import('../signIn/storedAccounts');
  const { accountKeyOfEntry } = await import('../records/accountLists');
  const accounts = (await loadStoredAccounts()).filter(({ authEmail }) => authEmail === person);
  return accounts.map(accountKeyOfEntry)[index] ?? '';
};
const open = async (person: string) => {
  const { loadStoredAccounts } = await import('../signIn/storedAccounts');
  const account = (await loadStoredAccounts()).find(({ authEmail }) => authEmail === person);
  if (!account) throw new Error(`${person} has no account here`);
  await state().selectDiscoveredEnv(account.env, person);
};

/** Work that downloads an account, held back by the server until `act` is over. */
async function during(download: () => Promise<unknown>, act: () => void, status = 200): Promise<void> {
  // Holding the pull keeps the download pending for as long as the test needs, so the order of
  // events does not depend on timing.
  const held = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { hold: true } });
  const work = download();
  // Without this wait the action could run before the download has begun, and the test would not
  // cover the overlap.
  await vi.waitFor(() =>
    expect(server.control.requests(undefined, '/api/v1/pull').length).toBeGreaterThan(0),
  );
  act();
  // Added before the hold is lifted, so that no gap opens in which a later pull gets a normal
  // answer.
  if (status !== 200) server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { status } });
  server.control.removeRule(held);
  // The download may well fail here; the tests judge only the state that it leaves.
  await work.catch(() => undefined);
}

/** The lock came after a while away. */
const lock = () => state().lock('background-timeout');

it.each([
  ['with the password', 200, () => state().signInWithPasswordFromLock(), false],
  ['without the PIN', 200, () => state().forgotPin(), true],
  [
    'with the password, while the other account fails to open,',
    500,
    () => state().signInWithPasswordFromLock(),
    false,
  ],
])(
  'asks whoever left the lock %s during a switch to sign in',
  async (_way, status, leave, requiresForgotPinReset) => {
    await window.signInFirst('pin', PIN);
    // The traveler's second account, as the first is already open and switching to it would
    // download nothing new.
    const second = await keyOf(TRAVELER, 1);
    // The first sign-in has pulled as well, and its requests would end the wait in `during` too
    // early.
    server.control.clearRequests();
    await during(
      () => state().switchDiscoveredEnv(second),
      () => {
        // Both run in one go while the pull is held: the window locks, and the person then leaves
        // the lock screen before the switch can finish.
        lock();
        leave();
      },
      status,
    );
    // The finished or failed switch must neither sign the person in nor leave a spinner or an
    // account list behind; a sign-in stays owed.
    expect(state()).toMatchObject({
      isAuthenticated: false,
      isSignInOwed: true,
      isSwitchingEnv: false,
      envManagerMode: null,
      requiresForgotPinReset,
    });
    expect(window.pickerOwners()).toEqual([]);

    expect(await state().loginWithAuth0()).toBe(true);
    // Only the forgotten PIN requires a new one, so the password case goes straight on to opening
    // the account.
    if (requiresForgotPinReset) await state().setupSecurityChoice('pin', '8642');
    await open(TRAVELER);
    expect(state()).toMatchObject({ isAuthenticated: true, isLocked: false, needsSecuritySetup: false });
  },
);

// The chosen security method decides the landing: with a PIN there is something to unlock with,
// and without one only a new sign-in will do.
it.each([
  ['the PIN', 'pin', { isAuthenticated: true, isLocked: true, lockReason: 'background-timeout' }],
  ['a sign-in', 'password', { isAuthenticated: false, isSignInOwed: true }],
] as const)(
  'asks for %s when the window locked while the first account was downloaded',
  async (_way, method, landing) => {
    await state().loginWithAuth0();
    await state().setupSecurityChoice(method, PIN);
    await during(() => window.openFirstAccount(), lock);
    expect(state()).toMatchObject(landing);
  },
);

it('asks for the PIN when the window locked while the database was built again', async () => {
  await window.signInFirst('pin', PIN);
  window.auth.setState({ needsInitialSync: true });
  const { initialSyncService } = await import('../../sync/initial/initialSyncService');
  // Answers a single call, so that the rebuild counts as completed without depending on what was
  // really downloaded.
  vi.spyOn(initialSyncService, 'hasCompletedInitialSync').mockResolvedValueOnce(true);
  const building = state().performInitialSync();
  // The build has been started but not awaited, so the lock falls in the middle of it.
  lock();
  await building;
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: true, needsInitialSync: false });
  await state().unlockWithPin(PIN);
  expect(state().isLocked).toBe(false);
});

// Until a lock is chosen there is nothing to unlock with. Whoever returns must therefore sign in
// again before being offered the choice, or a passer-by could set a PIN of their own.
it.each([
  ['after the first sign-in', async () => undefined],
  [
    'after a forgotten PIN',
    async () => {
      await state().setupSecurityChoice('pin', PIN);
      await window.openFirstAccount();
      state().forgotPin();
      await state().loginWithAuth0();
    },
  ],
])('lets nobody who comes back after a while choose the lock %s', async (_when, prepare) => {
  await state().loginWithAuth0();
  await prepare();
  expect(state().needsSecuritySetup).toBe(true);
  lock();
  expect(state()).toMatchObject({ isAuthenticated: false, isSignInOwed: true });
  expect(await state().loginWithAuth0()).toBe(true);
  expect(state().needsSecuritySetup).toBe(true);
});

it('lets nobody in by a sign-in that was given up for lack of the server', async () => {
  // Fails one request only, so the sign-in is given up while the restart below finds a working
  // server.
  server.control.addRule({
    match: { path: '/api/v1/auth/discoverable-envs' },
    times: 1,
    do: { status: 503 },
  });
  expect(await state().loginWithAuth0()).toBe(false);
  await reopen();
  await state().initialize();
  expect(state()).toMatchObject({ isAuthenticated: false, isLoading: false, needsSecuritySetup: false });
  expect(window.pickerOwners()).toEqual([]);
});

// The clinician's switch succeeds and the supervisor's build fails, which leaves nobody signed in.
// The traveler, two switches back, is then refused, while the clinician's account, the last one
// that opened, may be opened again.
it('opens a third person’s account to nobody after a switch that failed', async () => {
  await window.signInFirst('pin', PIN);
  for (const other of [CLINICIAN, SUPERVISOR]) {
    signIn.as = other;
    await state().discoverMoreEnvs();
    const build = vi.spyOn(window.databaseService, 'initializeFreshForClientSync');
    if (other === SUPERVISOR) build.mockRejectedValueOnce(new Error('no room'));
    await state().switchDiscoveredEnv(await keyOf(other));
  }
  expect(state()).toMatchObject({ isAuthenticated: false, isSignInOwed: false });

  await expect(open(TRAVELER)).rejects.toThrow('its owner has to sign in');
  expect(state().isAuthenticated).toBe(false);
  await open(CLINICIAN);
  expect(state()).toMatchObject({ isAuthenticated: true, userEmail: CLINICIAN });
});

it('opens nothing with a PIN that was typed before the window locked', async () => {
  await window.signInFirst('pin', PIN);
  lock();
  const unlocking = state().unlockWithPin(PIN);
  // The second lock comes while the PIN is still being checked, so the correct PIN belongs to an
  // earlier lock and must not lift this one.
  lock();
  await unlocking;
  expect(state()).toMatchObject({ isLocked: true, error: null });

  await window.auth0Service.clearCredentials();
  await reopen();
  await state().initialize();
  const opening = state().loginWithPin(PIN);
  // Waits until the sign-in is really under way, since a lock before that would not test the
  // overlap.
  await vi.waitFor(() => expect(state().isLoading).toBe(true));
  lock();
  await opening;
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: true });
  // The same PIN works once it is typed after the lock, which shows that the attempt was dropped
  // and not counted as an error.
  await state().unlockWithPin(PIN);
  expect(state()).toMatchObject({ isLocked: false, error: null });
});
