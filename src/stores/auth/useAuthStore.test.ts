/*
 * Plays whole stories of a device against the auth store: first sign-in, restart, lock, lockout,
 * change of person and sign-out. The device, its window and a scripted server are set up once at
 * the top, and the stories steer them through `signIn.as`, `window.answers`, `host` and
 * `server.control`. Those settings must stand before the store action that meets them. Results are
 * read from the store through `state()`, and where the store could mislead, also from the secure
 * storage, the account list, the alerts or the database files.
 */
import fs from 'node:fs';
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../tests/support/authWindow';
import { noSessionState } from '../../../tests/support/noSessionState';
import type { DiscoveredEnv } from '../../config/environmentKeys';
import { accountKeyOfEntry } from '../../services/accounts/records/accountLists';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
const TRAVELER = 'traveler@practice.example';
const PIN = '2468';
const WRONG_PIN = '1357';

/**
 * In this module `window` is the opened app window of the test device and hides the browser's
 * global of that name.
 */
const { signIn, server, host, window, reopen } = await installAccountDevice(openAuthWindow, CLINICIAN);

/**
 * A function and not a kept value: the store's state is replaced on every change, so a snapshot
 * taken before an action would go stale.
 */
const state = () => window.auth.getState();

/** The app ends and starts again on the same device. */
async function restart(): Promise<void> {
  // Reopening alone does not start the store. Tests that must change something between the two
  // steps call `reopen()` and `initialize()` themselves.
  await reopen();
  await state().initialize();
}

it('builds the database after a first sign-in, and locks the restored session behind the PIN', async () => {
  await state().initialize();
  expect(state()).toMatchObject({ isLoading: false, isAuthenticated: false, needsPinEntry: false });

  const shownProgress: number[] = [];
  const stopFollowing = window.auth.subscribe(({ syncProgressFraction }) => {
    // Updates without a fraction are skipped, so the list holds only numbers that were really
    // reported.
    if (syncProgressFraction !== undefined) shownProgress.push(syncProgressFraction);
  });
  await window.signInFirst('pin', PIN);
  stopFollowing();
  expect(shownProgress.at(-1)).toBe(1);
  // Compares the list with a sorted copy, so progress may pause but not go back: 0.2, 0.5, 0.5, 1
  // passes, while 0.5, 0.2, 1 fails.
  expect(shownProgress).toEqual(shownProgress.toSorted((first, second) => first - second));
  expect(state()).toMatchObject({ isAuthenticated: true, needsInitialSync: false, isPinEnabled: true });
  const learners = await window.count('contact');
  // Without this check, the comparison after the restart could pass with zero rows on both sides.
  expect(learners).toBeGreaterThan(0);

  await restart();
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: true, error: null });
  await state().unlockWithPin(PIN);
  expect(state()).toMatchObject({ isLocked: false, error: null });
  expect(await window.count('contact')).toBe(learners);
});

it('restores the session from the device while the server keeps silent', async () => {
  await window.signInFirst('pin', PIN);
  await reopen();
  // The rule names no path, and it is added after the reopening but before the start. Restoring
  // and unlocking therefore have to manage with what the device holds.
  const silence = server.control.addRule({ do: { hold: true } });
  await state().initialize();
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: true, userEmail: CLINICIAN });
  await state().unlockWithPin(PIN);
  expect(state()).toMatchObject({ isLocked: false, needsInitialSync: false });
  server.control.removeRule(silence);
});

it("opens the account with the server's key when the keystore has lost the device's", async () => {
  await window.signInFirst('pin', PIN);
  await window.settle();
  // With the key slots emptied, the key has to come from elsewhere. The session must still come
  // back locked, with no new download and no new choice of a lock.
  for (const key of window.keySlots()) await window.secureStorage.remove(key);
  await restart();
  expect(state()).toMatchObject({
    isAuthenticated: true,
    isLocked: true,
    needsInitialSync: false,
    needsSecuritySetup: false,
  });
});

it('lets somebody try again who has closed the window of the identity provider', async () => {
  await state().initialize();
  // Null plays the closed window. The sign-in then answers false without an error, and
  // `authenticating` must be false again, or a second try could be held up.
  signIn.as = null;
  expect(await state().loginWithAuth0()).toBe(false);
  expect(state()).toMatchObject({ isLoading: false, authenticating: false, error: null });
  signIn.as = CLINICIAN;
  expect(await state().loginWithAuth0()).toBe(true);
});

it('asks whoever signs in while the organization removes an account to sign in again', async () => {
  await state().initialize();
  const { markAccountRemoved } = await import('../../services/accounts/markAccountRemoved');
  // Runs in the middle of the sign-in and removes itself first, so the second sign-in goes through
  // undisturbed.
  signIn.onSignedIn = () => {
    signIn.onSignedIn = null;
    // The removed account is not the one signing in. Neither call is awaited, so both run
    // alongside the sign-in, as a removal from outside would.
    void markAccountRemoved('north~somebody-else');
    void window.auth0Service.clearCredentialsStrict();
  };
  expect(await state().loginWithAuth0()).toBe(false);
  expect(state().error).toMatch(/^Your organization removed an account .* Please sign in again\.$/);
  expect(await state().loginWithAuth0()).toBe(true);
});

it('says what to do when nothing can be sealed, as with a keyring that is locked or missing', async () => {
  await state().initialize();
  // The keystore is locked only after the start, so the failure falls on the sign-in itself. Once
  // it is available again the same call succeeds, with no restart between.
  host.keystore.state = 'locked';
  expect(await state().loginWithAuth0()).toBe(false);
  expect(state().error).toMatch(/^The keystore of this computer is locked or missing/);
  host.keystore.state = 'available';
  expect(await state().loginWithAuth0()).toBe(true);
});

it('offers the accounts after the PIN when the app ended before one was chosen', async () => {
  await state().loginWithAuth0();
  await state().setupSecurityChoice('pin', PIN);
  // The restart falls between choosing a lock and choosing an account. The PIN exists by then but
  // no account is open, so the PIN can only lead to the list.
  await restart();
  expect(state()).toMatchObject({ needsPinEntry: true, isAuthenticated: false });
  await state().loginWithPin(PIN);
  expect(state()).toMatchObject({ needsPinEntry: false, isLoading: false, error: null });
  expect(window.pickerOwners()).toEqual([CLINICIAN]);
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, needsInitialSync: false, isPinEnabled: true });
});

it('opens the account with the PIN alone when the provider holds no session any more', async () => {
  await window.signInFirst('pin', PIN);
  // Without a session at the provider the start does not restore a locked session but asks for a
  // PIN. That is why `loginWithPin` is used here and not `unlockWithPin`.
  await window.auth0Service.clearCredentials();
  await restart();
  expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: true, isLoading: false });

  // One wrong PIN of five leaves four. The right one afterwards must set the count back to 0, or
  // later slips would add up with this one.
  await state().loginWithPin(WRONG_PIN);
  expect(state()).toMatchObject({
    isAuthenticated: false,
    pinLoginAttempts: 1,
    error: 'Incorrect PIN. 4 attempts remaining.',
  });
  await state().loginWithPin(PIN);
  expect(state()).toMatchObject({
    isAuthenticated: true,
    needsInitialSync: false,
    pinLoginAttempts: 0,
    error: null,
  });
  expect(await window.count('contact')).toBeGreaterThan(0);
});

it('counts wrong PINs across a change of method and a restart, and asks for the password after the fifth', async () => {
  await window.signInFirst('pin', PIN);
  state().lock();
  // Three wrong tries come before the change of method and the restart. The store must then show 3
  // again, the next miss leaves 5 - 4 = 1, and the one after that is the fifth and ends in the
  // lockout.
  for (let attempt = 0; attempt < 3; attempt += 1) await state().unlockWithPin(WRONG_PIN);
  state().setUnlockMethod('biometric');
  await restart();
  expect(state()).toMatchObject({ isLocked: true, pinLoginAttempts: 3 });
  await state().unlockWithPin(WRONG_PIN);
  expect(state().error).toBe('Incorrect PIN. 1 attempt remaining.');
  await state().unlockWithPin(WRONG_PIN);

  // Exactly one alert is expected, so the four misses before the lockout must have shown their
  // message in the store only.
  expect(window.alerts.map(({ title }) => title)).toEqual(['Too many attempts']);
  expect(state()).toMatchObject({
    isAuthenticated: false,
    requiresForgotPinReset: true,
    isPinEnabled: false,
  });
  // The lockout must take the key off the device too. Signing out in the store alone would leave
  // the account within reach of the next start.
  expect(await window.secureStorage.get('database_key')).toBeNull();

  await restart();
  expect(state()).toMatchObject({ isAuthenticated: false, isLoading: false });
  await state().loginWithAuth0();
  expect(state().needsSecuritySetup).toBe(true);
  await state().setupSecurityChoice('pin', '8642');
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, needsInitialSync: false, error: null });
  expect(await window.count('contact')).toBeGreaterThan(0);
});

it('locks and unlocks with biometry, and keeps the lock when the person cancels', async () => {
  await window.signInFirst('biometric');
  await restart();
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: true, isPinEnabled: false });
  // A cancelled prompt must end in the quiet return of `unlockWithBiometric`: still locked, and no
  // error text for something the person did on purpose.
  host.touchId.answer = { ok: false, code: 'canceled', message: 'The person cancelled' };
  await state().unlockWithBiometric();
  expect(state()).toMatchObject({ isLocked: true, error: null });
  host.touchId.answer = { ok: true };
  await state().unlockWithBiometric();
  expect(state()).toMatchObject({ isLocked: false, biometryType: 'TouchID' });

  // Biometry can open a session that is there, but it cannot renew one that the provider no longer
  // holds. The message therefore names the owner who has to sign in.
  await window.auth0Service.clearCredentials();
  await restart();
  expect(state()).toMatchObject({ isAuthenticated: false, hasAttemptedBiometricAutoLogin: false });
  await state().loginWithBiometric();
  expect(state().error).toBe(
    `Your session for ${CLINICIAN} needs to be renewed. Please sign in again as ${CLINICIAN}. Your work on this device is saved.`,
  );
});

it('owes a sign-in to whoever gets past the lock without opening it', async () => {
  await window.signInFirst('pin', PIN);
  state().lock();
  // Leaving the lock unopened sets `isSignInOwed`, and only a completed sign-in clears it.
  // Otherwise this way out would be a way round the PIN.
  state().signInWithPasswordFromLock();
  expect(state()).toMatchObject({ isAuthenticated: false, isSignInOwed: true });
  expect(await state().loginWithAuth0()).toBe(true);
  expect(state().isSignInOwed).toBe(false);
  await window.openFirstAccount();

  // The organization takes the open account away while another one stays on the device.
  const { SIGNED_OUT_FIELDS } = await import('../../services/accounts/leaving/signedOutFields');
  window.auth.setState(SIGNED_OUT_FIELDS);
  expect(state().isSignInOwed).toBe(false);
  // The same fields are applied a second time, now to a locked session, and the result differs.
  // Whether a sign-in is owed thus depends on the state that was left, not on the fields alone.
  window.auth.setState({ isAuthenticated: true, isLocked: true });
  window.auth.setState(SIGNED_OUT_FIELDS);
  expect(state().isSignInOwed).toBe(true);
});

it.each([
  [
    'was disconnected',
    { isAuthenticated: true, isLocked: true },
    async () => {
      await window.signInFirst('pin', PIN);
      const { loadStoredAccounts } = await import('../../services/accounts/signIn/storedAccounts');
      const [account] = await loadStoredAccounts();
      if (account) await state().disconnectAccount(account);
    },
  ],
  [
    'is still to be chosen after the sign-in',
    { isAuthenticated: false, isSignInOwed: true },
    async () => {
      await state().loginWithAuth0();
      await state().setupSecurityChoice('password');
    },
  ],
])(
  'owes a sign-in to whoever comes back to the list when an account %s',
  async (_case, landing, reachList) => {
    await reachList();
    expect(window.pickerOwners()).toEqual([CLINICIAN]);
    // No session is open while the list is shown, so `lock` takes its path without a session: the
    // list is emptied and a sign-in is owed, in place of a PIN prompt.
    state().lock('background-timeout');
    expect(state()).toMatchObject({
      isSignInOwed: true,
      envManagerMode: null,
      error: 'Brevan Vima locked after two minutes in the background.',
    });
    expect(window.pickerOwners()).toEqual([]);

    expect(await state().loginWithAuth0()).toBe(true);
    // Holding the download keeps the opening of the account unfinished, so that the next lock
    // falls in the middle of it.
    const download = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { hold: true } });
    const opening = window.openFirstAccount();
    // A progress text shows that the opening is under way. Locking earlier would only repeat the
    // case tested above.
    await vi.waitFor(() => expect(state().syncProgressMessage).not.toBe(''));
    state().lock('background-timeout');
    // While the opening still runs nothing is owed yet. Where the person lands is settled after
    // the download is released: behind a lock where a PIN exists, or back at the sign-in where
    // only the password was chosen.
    expect(state().isSignInOwed).toBe(false);
    server.control.removeRule(download);
    await opening;
    expect(state()).toMatchObject(landing);
  },
);

it('lets somebody in again whose session ended by itself behind the lock', async () => {
  await window.signInFirst('pin', PIN);
  state().lock();
  const { routeAfterInitialSyncFailure } = await import('./launch/routeAfterInitialSyncFailure');
  const { openAccountAtCall } = await import('../../services/accounts/signIn/openAccountAtCall');
  // The failure is routed by hand while the lock is on. The session ends without the lock having
  // been opened, so a sign-in must be owed here as well.
  await routeAfterInitialSyncFailure(window.auth, openAccountAtCall(), new Error('the download failed'));
  expect(state()).toMatchObject({ isAuthenticated: false, isSignInOwed: true });

  expect(await state().loginWithAuth0()).toBe(true);
  expect(state().isSignInOwed).toBe(false);
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: false });
});

it('owes a sign-in to whoever tries too many PINs at the start', async () => {
  await window.signInFirst('pin', PIN);
  await window.auth0Service.clearCredentials();
  await restart();
  // These are tries at the start, through `loginWithPin`, and not at the lock. The fifth must
  // close the PIN screen and leave a sign-in owed.
  for (let attempt = 0; attempt < 5; attempt += 1) await state().loginWithPin(WRONG_PIN);
  expect(state()).toMatchObject({ needsPinEntry: false, isLoading: false, isSignInOwed: true });
});

it('asks somebody who types the password each time for it, and never for an earlier PIN', async () => {
  await window.signInFirst('password');
  const { databaseKeyService } = await import('../../services/auth/keys/databaseKeyService');
  // Plants a mark of a PIN although the person chose the password. The start must go by the
  // choice, or it would ask for a PIN that this person does not have.
  await databaseKeyService.setHasPin(true);
  await restart();
  expect(state()).toMatchObject({ isAuthenticated: false, isLoading: false, needsPinEntry: false });
  await state().loginWithAuth0();
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, isPinEnabled: false });
});

it('sets a PIN up later without asking the server for the key', async () => {
  await window.signInFirst('password');
  // Taken before the server goes offline and compared at the end: setting up a PIN must neither
  // fetch a key nor replace the stored ones.
  const keys = await window.storedKeys();
  server.control.scenario('offline');
  await state().setupSecurityChoice('pin', PIN);
  expect(state()).toMatchObject({ isAuthenticated: true, isPinEnabled: true });
  expect(await window.storedKeys()).toEqual(keys);
});

it.each([
  [
    'went while it waited',
    /^Your organization has removed your Vima access/,
    async () => {
      const { raiseWipeGeneration } = await import('../../services/accounts/records/accountMarks');
      const { getAccountKey } = await import('../../ground/environment/environments');
      await raiseWipeGeneration(getAccountKey());
    },
  ],
  [
    'has lost its key and its sign-in',
    /Please sign in again, then retry setup/,
    async () => {
      const { databaseKeyService } = await import('../../services/auth/keys/databaseKeyService');
      // The stored slots, the key in memory and the provider's credentials all have to go. With
      // any one of them left, the setup could still get hold of a key.
      for (const key of window.keySlots()) await window.secureStorage.remove(key);
      databaseKeyService.clearMemory();
      await window.auth0Service.clearCredentials();
    },
  ],
])('says why a PIN was not set up when the account %s', async (_case, message, harm) => {
  await window.signInFirst('password');
  const { withAccountLifecycle } = await import('../../services/accounts/accountLifecycle');
  // Not awaited, so `setupSecurityChoice` is called while the harm is still under way and has to
  // notice what changed in the meantime.
  const before = withAccountLifecycle(harm);
  const setup = state().setupSecurityChoice('pin', PIN);
  // By its name the screens know that the text is for people.
  await expect(setup).rejects.toMatchObject({
    name: 'SecuritySetupError',
    message: expect.stringMatching(message),
  });
  await before;
  expect(state().isPinEnabled).toBe(false);
});

it('asks for the password once biometry was switched off and no PIN was chosen', async () => {
  await window.signInFirst('biometric');
  // No PIN was ever set, so switching biometry off leaves the password as the only way in, and the
  // restart must not show the PIN screen.
  await state().disableBiometric();
  await restart();
  expect(state()).toMatchObject({ isAuthenticated: false, isLoading: false, needsPinEntry: false });
});

it('leaves no key of the account on the device after a lockout, an earlier one neither', async () => {
  await window.signInFirst('pin', PIN);
  const { databaseKeyService } = await import('../../services/auth/keys/databaseKeyService');
  const { getAccountKey } = await import('../../ground/environment/environments');
  // Stores a second key over the one from the sign-in, so that there is a displaced key to look
  // for later. The 36 characters encode to 48 in base64, without padding.
  await databaseKeyService.storeWhole(btoa('k'.repeat(36)));
  state().lock();
  for (let attempt = 0; attempt < 5; attempt += 1) await state().unlockWithPin(WRONG_PIN);
  // Three places are checked one by one: the stored slots, the displaced key and the key that is
  // open. Any of them could bring the account back without a sign-in.
  expect(await window.storedKeys()).toEqual([]);
  expect(await databaseKeyService.recallDisplacedKey(getAccountKey())).toBeNull();
  expect(await databaseKeyService.getOpenKeyOrCause()).toMatchObject({ key: null });

  // The server still has the one that opens the database.
  await state().loginWithAuth0();
  await state().setupSecurityChoice('password');
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, needsInitialSync: false, error: null });
  // The choice was made.
  expect(state().needsSecuritySetup).toBe(false);
});

it('refuses to sign out offline while a change is queued, and changes nothing', async () => {
  await window.signInFirst('pin', PIN);
  await window.queueChange();
  server.control.scenario('offline');
  // The server's scenario alone does not change what the browser reports, so `onLine` is replaced
  // too, and the service is made to look again before the sign-out.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false);
  await window.syncService.refreshConnectivity();
  const refusal =
    "Can't Sign Out — You have changes that must be synced before signing out. Try again when you are online.";
  await expect(state().logout()).rejects.toThrow(refusal);
  expect(state()).toMatchObject({ isAuthenticated: true, error: refusal });
  // The refused sign-out must leave the queue as it was. The one change is still there to be sent
  // later.
  expect(await window.syncService.getPendingChangeCount()).toBe(1);
});

it('asks before a sign-out takes notes that nobody has finished, and goes on as before without a yes', async () => {
  await window.signInFirst('pin', PIN);
  // One unfinished note is enough to bring up the question. The answers are put in line before
  // each call, because the question is asked while `logout` runs.
  vi.spyOn(noSessionState.sessionNotePersister, 'countUnfinishedNotes').mockResolvedValue(1);
  window.answers.push('Cancel');
  expect(await state().logout()).toBe(false);
  expect([state().isAuthenticated, window.syncService.paused]).toEqual([true, false]);
  window.answers.push('Sign Out Anyway');
  expect(await state().logout()).toBe(true);
  expect(state().isAuthenticated).toBe(false);
});

it('goes on syncing when a sign-out stops before anything is deleted', async () => {
  await window.signInFirst('pin', PIN);
  const clearOwed = await import('../../services/auth/unlock/biometricClearOwed');
  // Fails once at a step before any deletion. The person stays signed in, and the sync must not be
  // left paused, or changes would silently stop being sent.
  vi.spyOn(clearOwed, 'markBiometricClearOwed').mockRejectedValueOnce(new Error('storage is full'));
  await expect(state().logout()).rejects.toThrow('storage is full');
  expect([state().isAuthenticated, window.syncService.paused]).toEqual([true, false]);
});

it('has the person sign in again after a sign-out that stopped half-way, and builds what was deleted', async () => {
  await window.signInFirst('pin', PIN);
  const { initialSyncService } = await import('../../services/sync/initial/initialSyncService');
  // Here the failure comes once deletion has begun, so staying signed in is no longer possible.
  // The person ends signed out with the cause shown, and the next opening downloads the data
  // again.
  vi.spyOn(initialSyncService, 'reset').mockRejectedValueOnce(new Error('the disk failed'));
  await expect(state().logout()).rejects.toThrow('the disk failed');
  expect(state()).toMatchObject({ isAuthenticated: false, error: 'the disk failed' });
  expect(await state().loginWithAuth0()).toBe(true);
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, needsInitialSync: false, error: null });
  expect(await window.count('contact')).toBeGreaterThan(0);
});

/** What is asked of the stopwatches that the device keeps. */
async function watchStopwatches() {
  const { accountParts } = await import('../../services/accounts/accountParts');
  // The spy only watches: the real removal still runs underneath, so the checks for leftovers stay
  // meaningful.
  return vi.spyOn(accountParts, 'removeAccountStopwatches');
}

it('keeps work that an account recorded after it was left and opened again', async () => {
  signIn.as = TRAVELER;
  await state().loginWithAuth0();
  await state().setupSecurityChoice('password');
  const [north, south] = window.envPicker.getState().discoveredEnvs;
  const open = (account = north) => state().selectDiscoveredEnv(account?.env as DiscoveredEnv, TRAVELER);
  // North is opened, left for south and opened again. The change is then queued offline, so it
  // belongs to north and has not reached the server when the app ends.
  await open(north);
  await open(south);
  await open(north);
  server.control.scenario('offline');
  await window.queueChange();
  await restart();

  server.control.reset();
  await state().loginWithAuth0();
  await open(south);
  const clearDrafts = vi.spyOn(noSessionState.sessionNotePersister, 'clearDraftsForAccount');
  const clearStopwatches = await watchStopwatches();
  expect(await state().logout()).toBe(true);
  // Signing out of south may clear only what is marked as south's. Entries without a mark are left
  // alone, because they could belong to north, which still holds unsent work.
  for (const { mock } of [clearDrafts, clearStopwatches]) {
    expect(mock.calls).toEqual([[expect.stringContaining('south'), { includeUntagged: false }]]);
  }
  expect(state().error).toContain('may hold changes that haven');
  expect(fs.readdirSync(host.workerDb?.dbDir ?? '')).toEqual([expect.stringContaining('north')]);
});

it.each([{}, { keepUnprovenData: true }])(
  'leaves nothing of the person behind after a sign-out (%j)',
  async (options) => {
    await window.signInFirst('pin', PIN);
    const clearStopwatches = await watchStopwatches();
    expect(await state().logout(options)).toBe(true);
    expect(state()).toMatchObject({ isAuthenticated: false, userEmail: null, error: null });
    // No other account remains on the device here, so entries without a mark go as well, unlike in
    // the test with two accounts.
    expect(clearStopwatches).toHaveBeenCalledWith(expect.any(String), { includeUntagged: true });
    expect(fs.readdirSync(host.workerDb?.dbDir ?? '')).toEqual([]);
    await restart();
    expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: false });
  },
);

it.each(['pin', 'biometric'] as const)(
  'has the next person choose a lock of their own after a sign-out (%s)',
  async (method) => {
    await window.signInFirst(method, PIN);
    expect(await state().logout()).toBe(true);
    signIn.as = SUPERVISOR;
    await state().loginWithAuth0();
    expect(state()).toMatchObject({ needsSecuritySetup: true, error: null });
    // The store asking for a new lock is not enough. The PIN of the person before must also fail
    // when it is checked directly.
    expect(await state().verifyPin(PIN)).toBe(false);
  },
);

it('restores nobody the account of somebody else who uses the same device', async () => {
  await window.signInFirst('pin', PIN);
  signIn.as = TRAVELER;
  // Another person signs in from within the open session to look for more accounts. After that the
  // device's sign-in and the account on it belong to different people, and the restart must refuse
  // to join them.
  await state().discoverMoreEnvs();
  state().requireReauthentication();
  expect(await state().loginWithAuth0()).toBe(true);
  await restart();
  expect(state()).toMatchObject({
    isAuthenticated: false,
    error: `This device is signed in as ${TRAVELER}. Sign in as ${CLINICIAN} to open this account.`,
  });
});

it('puts accounts away when another person takes the device, and gives them back', async () => {
  // Of two accounts one was opened here.
  signIn.as = TRAVELER;
  await window.signInFirst('pin', PIN);
  state().requireReauthentication();
  signIn.as = SUPERVISOR;
  window.answers.push('Cancel');
  expect(await state().loginWithAuth0()).toBe(false);
  // A declined switch must also drop the credentials just received, or the next start would find
  // the device signed in as the second person.
  expect(await window.auth0Service.getSessionCredentials()).toBeNull();

  // Emptied so that the check below sees only the question of the second try and not the one that
  // was cancelled.
  window.alerts.length = 0;
  window.answers.push('Continue');
  expect(await state().loginWithAuth0()).toBe(true);
  expect(window.alerts.map(({ title }) => title)).toEqual(['Switch this device to your account?']);
  expect(window.alerts[0]?.message).toMatch(/choose how to lock this device next\.$/);
  expect(window.pickerOwners()).toEqual([SUPERVISOR]);
  expect(state().needsSecuritySetup).toBe(true);

  signIn.as = TRAVELER;
  window.answers.push('Continue');
  expect(await state().loginWithAuth0()).toBe(true);
  // The accounts were only put away: coming back shows the first person's list again, and none of
  // the other person's entries.
  expect(window.pickerOwners()).toEqual([TRAVELER]);
  await state().setupSecurityChoice('password');
  await window.openFirstAccount();
  expect(state()).toMatchObject({ isAuthenticated: true, userEmail: TRAVELER, needsInitialSync: false });
});

it('keeps the accounts of people who get another e-mail address', async () => {
  const newAddress = 'dana.moss@practice.example';
  const signInAgain = async () => {
    state().requireReauthentication();
    signIn.as = newAddress;
    window.answers.push('Continue');
    await window.signInFirst('password');
    return [state().userFirstName, await window.count('__pending_changes')];
  };
  signIn.as = TRAVELER;
  await window.signInFirst('pin', PIN);
  const { loadStoredAccounts } = await import('../../services/accounts/signIn/storedAccounts');
  const [north = '', south = ''] = (await loadStoredAccounts()).map(accountKeyOfEntry);
  // Refused uploads keep the change waiting on the device. It can then serve as proof that the
  // same database is opened after the address has changed.
  server.control.addRule({ match: { op: 'upsert' }, do: { status: 503 } });
  await window.queueChange();
  server.control.changeEmail(TRAVELER, newAddress);
  // The 1 is the change queued under the old address. A database built anew would have 0, and the
  // change would be lost.
  expect(await signInAgain()).toEqual(['Dana', 1]);

  // Built only now, from rows that know the new address alone.
  await state().switchDiscoveredEnv(south);
  expect(state()).toMatchObject({ isAuthenticated: true, userFirstName: 'Dana', error: null });
  await state().switchDiscoveredEnv(north);
  // Two sign-ins in all, one with each address, so switching between the accounts asked for none.
  // No alerts means that the new address was not taken for another person.
  expect(signIn.popups).toHaveLength(2);
  expect(window.alerts).toEqual([]);
});

it('leaves whoever comes back to the device no lock of the person who has signed out since', async () => {
  await window.signInFirst('pin', PIN);
  await window.queueChange();
  state().requireReauthentication();
  signIn.as = SUPERVISOR;
  // One answer is for the switch of person, the other for the sign-out at the end, in the order in
  // which the questions come.
  window.answers.push('Continue', 'Sign Out Anyway');
  await window.signInFirst('pin', '8642');
  expect(await state().logout()).toBe(true);

  signIn.as = CLINICIAN;
  expect(await state().loginWithAuth0()).toBe(true);
  expect(state()).toMatchObject({ needsSecuritySetup: true, error: null });
  // The clinician's accounts are back, but the PIN that the supervisor chose must not open them. A
  // new lock is to be chosen instead.
  expect([window.pickerOwners(), await state().verifyPin('8642')]).toEqual([[CLINICIAN], false]);
});

it('hides the accounts from somebody else after a forgotten PIN, and never takes them for the person before', async () => {
  await window.signInFirst('pin', PIN);
  state().forgotPin();
  signIn.as = 'visitor@practice.example';
  window.answers.push('Continue');
  expect(await state().loginWithAuth0()).toBe(false);
  expect(state().error).toContain('No Brevan environment');
  // The visitor has no environment, so the sign-in fails and must change nothing: no account is
  // hidden, and the device still belongs to the person before.
  expect(await window.secureStorage.get('hidden_accounts')).toBeNull();
  expect(await window.secureStorage.get('user_email')).toBe(CLINICIAN);

  signIn.as = 'newcomer@practice.example';
  window.answers.push('Continue');
  expect(await state().loginWithAuth0()).toBe(true);
  expect(window.pickerOwners()).toEqual(['newcomer@practice.example']);
  // The newcomer must not inherit the identity of the person before. An id left in the store would
  // tie the new list to the wrong user.
  expect(state().userId).toBeNull();
});

it.each([
  ['the password instead', () => state().signInWithPasswordFromLock()],
  ['a forgotten PIN', () => state().forgotPin()],
  ['a session that the server refuses', () => state().requireReauthentication()],
])('does not lead from the lock to accounts that open without it, by %s', async (_way, leave) => {
  await window.signInFirst('pin', PIN);
  const { repopulateEnvPicker } = await import('../../services/accounts/signIn/storedAccounts');
  // Fills the account list before the lock goes on. An empty list at the end then shows that
  // leaving the lock clears it, and not that it was empty all along.
  await repopulateEnvPicker('as after an account was added');
  state().lock();
  leave();
  expect(state()).toMatchObject({ isAuthenticated: false, isLocked: false });
  expect(window.pickerOwners()).toEqual([]);
});

it('completes a key of an earlier installation with the PIN, and takes no wrong PIN for a right one', async () => {
  await window.signInFirst('password');
  const pin = await window.storeKeyInParts();
  // The helper decides the PIN, so the wrong one has to be picked to differ from it: if `pin` is
  // 1357 the test uses 2468, and otherwise 1357.
  const wrongPin = pin === WRONG_PIN ? PIN : WRONG_PIN;
  await restart();
  expect(state()).toMatchObject({ isAuthenticated: false, needsPinEntry: true });

  await state().loginWithPin(wrongPin);
  expect(state()).toMatchObject({ isAuthenticated: false, error: 'Incorrect PIN. 4 attempts remaining.' });
  // Forgets the requests made so far, so the empty list below speaks only for the sign-in with the
  // right PIN: the key was completed on the device and not fetched.
  server.control.clearRequests();
  await state().loginWithPin(pin);
  expect(state()).toMatchObject({ isAuthenticated: true, needsInitialSync: false, error: null });
  expect(await window.secureStorage.get('database_key_split')).toBeNull();
  expect(server.control.requests(undefined, '/api/user/databaseKey')).toEqual([]);

  await restart();
  // The start now restores a locked session instead of asking for a PIN to complete the key, as it
  // did before the conversion.
  expect(state()).toMatchObject({ isAuthenticated: true, isLocked: true });
  await state().unlockWithPin(pin);
  expect(state().isLocked).toBe(false);
});

it('takes no PIN for right because the database is open already', async () => {
  await window.signInFirst('password');
  const pin = await window.storeKeyInParts();
  const stored = await window.storedKeys();
  // The app is not restarted, so the database can still be open when the PIN is tried. An open
  // database must not count as proof that the PIN is right.
  state().requireReauthentication();
  await state().loginWithPin(pin === WRONG_PIN ? PIN : WRONG_PIN);
  expect(state()).toMatchObject({ isAuthenticated: false, error: 'Incorrect PIN. 4 attempts remaining.' });
  // A wrong PIN must not convert or overwrite the stored parts, or the right one could no longer
  // complete them.
  expect(await window.storedKeys()).toEqual(stored);
});

it('unlocks with the PIN that an earlier installation kept as the end of its whole key', async () => {
  await window.signInFirst('password');
  const pin = await window.storeKeyInParts({ isWhole: true });
  await restart();
  await state().loginWithPin(pin);
  expect(state()).toMatchObject({ isAuthenticated: true, isPinEnabled: true });
  // The first use was a sign-in at the start. Locking again checks that the same PIN has also been
  // taken over for the ordinary lock.
  state().lock();
  await state().unlockWithPin(pin);
  expect(state()).toMatchObject({ isLocked: false, error: null });
});

it('unlocks with the PIN of an earlier installation after a sign-in with the password', async () => {
  await window.signInFirst('password');
  const pin = await window.storeKeyInParts();
  await restart();
  // Goes past the PIN screen, so the parts are not joined by a PIN at the start. The lock must
  // still tell the right PIN from a wrong one afterwards.
  state().signInWithPasswordFromLock();
  await state().loginWithAuth0();
  await window.openFirstAccount();
  state().lock();
  await state().unlockWithPin(pin === WRONG_PIN ? PIN : WRONG_PIN);
  expect(state()).toMatchObject({ isLocked: true, error: 'Incorrect PIN. 4 attempts remaining.' });
  await state().unlockWithPin(pin);
  expect(state()).toMatchObject({ isLocked: false, error: null });
});
