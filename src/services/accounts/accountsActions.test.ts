/*
 * Drives the account actions through the store's state, against a device, a server and a host that
 * are installed once at the top and shared by the tests below. A test usually names who answers
 * the sign-in, gets that person's account keys, opens one, and then switches, signs out or
 * disconnects. Trouble is brought in by server rules, by spies on the window's own services and by
 * prepared answers to alerts. The results are read from the store's state, the stored values, the
 * database files and the list of accounts, so a refusal can be told from a change that was half
 * made.
 */
import { describe, expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../tests/support/accountWindow';
import { page } from '../../../tests/support/installedBrowserGlobals';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';
const TRAVELER = 'traveler@practice.example';

const { signIn, server, host, window, reopen } = await installAccountDevice(openAccountWindow);

/**
 * The name stays in signIn.as after the call, so a sign-in that a later action asks for is
 * answered by the same person until a test assigns somebody else. The result is the list of
 * account keys, in the order that the tests destructure.
 */
const signInAs = (email: string) => {
  signIn.as = email;
  return window.addAccountsOf(email);
};
/**
 * A random id for each call keeps two queued changes from naming the same record.
 */
const queueChange = () => window.databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');

describe('switching', () => {
  it('goes between the accounts of one person and back without a new sign-in', async () => {
    const [north, south = ''] = await signInAs(TRAVELER);
    await window.open(north);
    expect(window.state()).toMatchObject({ isAuthenticated: true, userEmail: TRAVELER, error: null });
    const learners = await window.count('contact');
    // Without this the comparison after the way back would also hold for two empty databases.
    expect(learners).toBeGreaterThan(0);

    await window.state().switchDiscoveredEnv(south);
    expect(window.state()).toMatchObject({ isAuthenticated: true, isSwitchingEnv: false, error: null });
    expect(window.getAccountKey()).toBe(south);

    await window.state().switchDiscoveredEnv(north);
    expect(window.getAccountKey()).toBe(north);
    expect(await window.count('contact')).toBe(learners);
    // The one popup is that of signInAs; neither of the two switches may add another.
    expect(signIn.popups).toHaveLength(1);
  });

  it('takes nobody for another person because a server writes their id in other letters', async () => {
    const [north, south = ''] = await signInAs(TRAVELER);
    await window.open(north);
    await window.state().switchDiscoveredEnv(south);
    await window.settle();
    const { userId } = window.state();
    await window.state().switchDiscoveredEnv(north);
    await window.settle();
    // Both accounts have been open by now, so the id is already known in the server's first
    // spelling. Comparing the letters exactly would take the upper-case answer for another person.
    const answer = { userId: userId?.toUpperCase(), databaseKey: '' };
    server.control.addRule({ match: { path: '/api/user/databaseKey' }, do: { status: 200, body: answer } });
    await window.state().switchDiscoveredEnv(south);
    await window.settle();
    expect(server.control.requests(undefined, '/api/user/databaseKey').length).toBeGreaterThan(0);
    expect(window.state().userId).toBe(userId);
  });

  it('counts what was changed just now, and waits for no silent server', async () => {
    const [north, south = ''] = await signInAs(TRAVELER);
    await window.open(north);
    await window.settle();
    // The held answer keeps the push of the deletion from finishing. A switch that waited for that
    // push would never get to the expectations below.
    server.control.addRule({ match: { path: '/record/*', method: 'DELETE' }, do: { hold: true } });
    await queueChange();
    window.syncService.pushAfterMutation();
    await window.state().switchDiscoveredEnv(south);
    // The count is kept under the key of the account that was left, as text: one queued change
    // gives '1', although its push is still under way.
    const parkedCount = window.preferencesStorage.getString(`pending_at_park_${north}`);
    expect([window.getAccountKey(), parkedCount]).toEqual([south, '1']);
  });

  it('opens nobody the account of the person before because their own would not open', async () => {
    const [north] = await signInAs(CLINICIAN);
    await window.open(north);
    window.state().requireReauthentication();
    const [, south = ''] = await signInAs(TRAVELER);
    // The sign-in itself succeeds and the failure comes with the download, when the clinician's
    // account is still on the device from before.
    server.control.addRule({ match: { path: '/api/v1/pull' }, do: { status: 500 } });
    await expect(window.open(south)).rejects.toThrow();
    // Falling back to the account that was open last would leave this true, with the clinician's
    // data in front of the traveler.
    expect(window.state().isAuthenticated).toBe(false);
  });

  it("opens nobody another person's account because the session of their own is gone", async () => {
    const [other] = await signInAs(SUPERVISOR);
    await window.open(other);
    const [own = ''] = await signInAs(CLINICIAN);
    await window.state().switchDiscoveredEnv(own);
    // The credentials go first, so the request to sign in again finds no session that could be
    // taken up.
    await window.auth0Service.clearCredentials();
    window.state().requireReauthentication();
    // The supervisor's account has been open on this device, but that gives the clinician no way
    // into it once their own session is gone.
    await expect(window.open(other)).rejects.toThrow('No session');
    expect(window.state().error).toContain('Please sign in again');

    await window.open(own);
    expect(window.state()).toMatchObject({ isAuthenticated: true, userEmail: CLINICIAN });
  });

  it("opens another person's account only after that person's sign-in", async () => {
    const [other] = await signInAs(SUPERVISOR);
    const [own] = await signInAs(CLINICIAN);
    await window.open(own);

    // signIn.as is still the clinician, so the sign-in that this switch asks for is answered by
    // the wrong person.
    await window.state().switchDiscoveredEnv(other);
    // Two popups come from the two signInAs calls and the third from the switch.
    expect(signIn.popups).toHaveLength(3);
    expect(window.state()).toMatchObject({
      isAuthenticated: true,
      isSwitchingEnv: false,
      envManagerMode: 'switch',
      userEmail: CLINICIAN,
      error: `That account belongs to ${SUPERVISOR}. Sign in as ${SUPERVISOR} to open it.`,
    });
    // The refused switch leaves the clinician in the account that was open before.
    expect(window.getAccountKey()).toBe(own);

    signIn.as = SUPERVISOR;
    const { auth0Service, state } = window;
    // Bound before the spy takes its place, so that the mock can run the real sign-in; calling
    // auth0Service.login from inside the mock would call the mock again.
    const login = auth0Service.login.bind(auth0Service);
    vi.spyOn(auth0Service, 'login').mockImplementation((options) => {
      // Checked while the sign-in runs, because both flags are down again once the switch has
      // returned.
      expect(state()).toMatchObject({ isSwitchingEnv: true, authenticating: true });
      return login(options);
    });
    await state().switchDiscoveredEnv(other);
    expect(state()).toMatchObject({ userEmail: SUPERVISOR, envManagerMode: null, error: null });
    expect(state().authenticating).toBe(false);
    expect(window.getAccountKey()).toBe(other);
  });

  it('ends the sign-in of somebody who signs in for the account of another', async () => {
    const [other] = await signInAs(SUPERVISOR);

    signIn.as = TRAVELER;
    // The supervisor has just signed in, so forceReauth is what brings up the popup that the
    // traveler then answers.
    await window.state().switchDiscoveredEnv(other, { forceReauth: true });
    expect(window.state().error).toContain(`That account belongs to ${SUPERVISOR}`);
    // Refusing the account is not enough: the traveler's credentials must not stay behind as the
    // current sign-in.
    expect(await window.auth0Service.getHolderEmail()).toBeNull();
  });

  it("back to the owner's sign-in ends that of anybody else", async () => {
    const [own] = await signInAs(CLINICIAN);
    await window.open(own);
    await window.settle();
    // From here the open account is the clinician's while the latest sign-in is the supervisor's,
    // which is the state that the way back has to resolve.
    await signInAs(SUPERVISOR);

    signIn.as = TRAVELER;
    const switchBack = () => window.state().restoreActiveAccountSlot({ interactive: true });
    expect(await switchBack()).toEqual({ status: 'wrong-signer', signer: TRAVELER });
    expect(await window.auth0Service.getHolderEmail()).toBeNull();

    signIn.as = CLINICIAN;
    // The wrong signer before does not use up the way back; the same call works as soon as the
    // owner answers.
    expect(await switchBack()).toEqual({ status: 'restored', identity: CLINICIAN });
  });
});

// The number picks the account from the other person's list: 1 is the traveler's second account,
// in another environment, and 0 is the supervisor's first, in the clinician's own. It also tells
// the two outcomes apart further down.
it.each([
  ['of another environment', TRAVELER, 1],
  ['of the same environment', SUPERVISOR, 0],
])(
  'goes on in nobody else’s name after that person’s account %s did not open',
  async (_case, other, index) => {
    const others = await signInAs(other);
    const [own] = await signInAs(CLINICIAN);
    await window.open(own);
    signIn.as = other;
    const build = vi.spyOn(window.databaseService, 'initializeFreshForClientSync');
    // The clinician's database is built already, so the one failure hits the other person's
    // account, after that person's sign-in has gone through.
    build.mockRejectedValueOnce(new Error('no room'));
    await window.state().switchDiscoveredEnv(others[index] ?? '');
    expect(window.state().error).toContain("We couldn't finish setting up this environment.");

    // In the same environment the list of accounts comes, where one click opens the own one.
    expect(window.state().isAuthenticated).toBe(index === 1);
    // With index 0 nobody is signed in after the failure and the own account has to be opened by
    // hand; with index 1 the switch has already gone back to it.
    if (index === 0) await window.open(own);
    expect(window.state()).toMatchObject({ isAuthenticated: true, userEmail: CLINICIAN });
    expect(window.getAccountKey()).toBe(own);
    // The failed switch had a sign-in under the other address, so the stored address has to be the
    // clinician's again, not just the one in the state.
    expect(await window.secureStorage.get('user_email')).toBe(CLINICIAN);
    // Every request would carry it.
    expect(await window.secureStorage.get('auth_token')).toBeNull();
    expect(await window.auth0Service.getHolderEmail()).toBeNull();
  },
);

it('opens an account that was taken away once its owner has signed in and the server lists it again', async () => {
  const [own] = await signInAs(CLINICIAN);
  // Loaded here because static imports are evaluated before the top-level await has installed the
  // device.
  const { writeRemovedMark } = await import('./records/accountMarks');
  writeRemovedMark(own);
  await expect(window.open(own)).rejects.toThrow('Sign in again to check whether it has been restored.');
  // The mark holds until the server has been asked for the accounts again; the same open call that
  // was refused above then goes through.
  await window.state().discoverMoreEnvs();
  await window.open(own);
  expect(window.state()).toMatchObject({ isAuthenticated: true, error: null });
});

// The number is how often the key request gets a 401. With 1, the request that follows the renewal
// is answered; with 2, the renewed token is refused as well and the person has to sign in.
it.each([
  ['renews a token that the server refuses early', 1, null],
  [
    'has the person sign in again when the server refuses the renewed token, too',
    2,
    'Your session has expired.',
  ],
])('opening an account %s', async (_case, times, refusal) => {
  const [own] = await signInAs(CLINICIAN);
  server.control.addRule({ match: { path: '/api/user/databaseKey' }, times, do: { status: 401 } });
  // Both handlers turn the outcome into a value, null for an opened account and the error text for
  // a refused one, so that one test body serves both rows.
  const opened = await window.open(own).then(
    () => null,
    () => window.state().error,
  );
  if (refusal) expect(opened).toContain(refusal);
  else expect([opened, window.state().isAuthenticated]).toEqual([null, true]);
});

it('signs in with a renewed token when the server refuses the stored one early', async () => {
  const [own] = await signInAs(CLINICIAN);
  await window.open(own);
  await window.settle();
  // Added after the window has settled, so that the single refusal is not spent on a request that
  // still belongs to opening the account.
  server.control.addRule({ match: { path: '/api/user/databaseKey' }, times: 1, do: { status: 401 } });
  await window.state().login({ silent: true });
  expect(window.state()).toMatchObject({ isAuthenticated: true, error: null });
});

it('counts a change that was still being saved when its account was left', async () => {
  const [north, south = ''] = await signInAs(TRAVELER);
  await window.open(north);
  // The change is queued in the middle of leaving the account, and void lets the switch go on
  // without waiting for it. A count taken before this moment would be 0.
  vi.spyOn(window.syncService, 'reset').mockImplementationOnce(() => void queueChange());
  await window.state().switchDiscoveredEnv(south);
  const { readParkedPendingCount } = await import('./records/parkedPendingCounts');
  expect(await readParkedPendingCount(north)).toBe(1);
});

it('builds an account in a database of its own, also when another one was left open', async () => {
  const [north, south = ''] = await signInAs(TRAVELER);
  const { devicePinService } = await import('../auth/unlock/devicePinService');
  const { KeychainUnavailableError } = await import('../../ground/storage/keystoreErrors');
  const locked = new KeychainUnavailableError('security method', null);
  // Fails on every read until it is restored below, so that opening the first account breaks off;
  // the second would fail in the same way if the spy stayed.
  const read = vi.spyOn(devicePinService, 'getSecurityMethod').mockRejectedValue(locked);
  await expect(window.open(north)).rejects.toThrow(locked);
  read.mockRestore();
  expect(window.state().isAuthenticated).toBe(false);

  await window.open(south);
  expect(window.state()).toMatchObject({ isAuthenticated: true, error: null });
  // One main file for each account. If the second had been built in the database that the first
  // left open, there would be one.
  expect(databaseFiles(host).filter((name) => name.endsWith('.db'))).toHaveLength(2);
});

it('lists the accounts again when a database that would not open was kept', async () => {
  const [own] = await signInAs(CLINICIAN);
  await window.open(own);
  window.state().signInWithPasswordFromLock();
  await window.state().loginWithAuth0();
  // Starts with a streak of 1 on record, so the timeout below is not the first one that the app
  // knows of.
  window.preferencesStorage.setString('db_open_timeout_streak', '1');
  const open = vi.spyOn(window.databaseService, 'initializeFromDownload');
  open.mockRejectedValue(new Error('DATABASE_OPEN_TIMEOUT'));
  await expect(window.open(own)).rejects.toThrow('nothing has been deleted');
  const { accountParts } = await import('./accountParts');
  // The person must still find the account in the list after the failure, to be able to try again.
  expect(accountParts.envPicker.getState().discoveredEnvs).toHaveLength(1);
});

it('downloads an account again when the app ended before its first download had begun', async () => {
  const [own] = await signInAs(CLINICIAN);
  const { databaseService } = window;
  const create = databaseService.initializeFreshForClientSync.bind(databaseService);
  // The real build runs before the error, which leaves a database that exists but has had no
  // download. Just the first call does this, so the second attempt runs undisturbed.
  vi.spyOn(databaseService, 'initializeFreshForClientSync').mockImplementationOnce(async () => {
    await create();
    throw new Error('the app ended');
  });
  await expect(window.open(own)).rejects.toThrow('the app ended');
  await window.open(own);
  // An open call that took the existing file for a finished download would show no contacts here.
  expect(await window.count('contact')).toBeGreaterThan(0);
});

it('opens an account with its features on a device that has lost everything but the database', async () => {
  server.control.setFlags('north', 'all');
  await window.open((await signInAs(CLINICIAN))[0]);
  await reopen(page.reset);
  await window.open((await signInAs(CLINICIAN))[0]);
  const { featureFlagService } = await import('../../ground/flags/featureFlagService');
  // The flag was turned on at the server before the first opening; it has to be on again although
  // the device kept nothing but the database.
  expect(featureFlagService.isEnabled('enableSessionNoteSignatures')).toBe(true);
});

describe('signing out', () => {
  it('is refused offline while a change waits, with nothing changed', async () => {
    const [own] = await signInAs(CLINICIAN);
    await window.open(own);
    await queueChange();
    // Taken before the attempt, to compare the file names afterwards and show that the refusal
    // came before anything was removed.
    const files = databaseFiles(host);
    vi.spyOn(window.syncService, 'getIsOnline').mockReturnValue(false);

    await expect(window.state().signOutAccount(await window.account(own))).rejects.toThrow(
      "Can't Sign Out — You have changes that must be synced before signing out. Try again when you are online.",
    );
    expect(window.state().isAuthenticated).toBe(true);
    expect(databaseFiles(host)).toEqual(files);
    // Offline there is no choice to offer, so the refusal comes as an error and not as a question.
    expect(window.alerts).toEqual([]);
  });

  it('removes every account of the person, and leaves nothing of them', async () => {
    const [north, south = ''] = await signInAs(TRAVELER);
    await window.open(north);
    await window.state().switchDiscoveredEnv(south);
    expect(databaseFiles(host).length).toBeGreaterThan(1);

    // The call names the second account, but the first one's files and database key have to go,
    // too, since both belong to the same person.
    expect(await window.state().signOutAccount(await window.account(south))).toBe(true);
    expect(window.state()).toMatchObject({ isAuthenticated: false, userEmail: null, error: null });
    expect(databaseFiles(host)).toEqual([]);
    expect(await window.listedAccounts()).toEqual([]);
    expect(await window.auth0Service.getSessionCredentials()).toBeNull();
    for (const key of [north, south])
      expect(await window.secureStorage.get(`database_key_${key}`)).toBeNull();
  });

  it("opens nobody else's account to whoever is left at the device", async () => {
    const [other] = await signInAs(SUPERVISOR);
    await window.open(other);
    const [own = ''] = await signInAs(CLINICIAN);
    await window.state().switchDiscoveredEnv(own);
    await window.state().signOutAccount(await window.account(own));
    // The supervisor's account is still on the device and was open earlier; the owed sign-in keeps
    // it from opening for whoever comes next.
    expect(window.state()).toMatchObject({ isAuthenticated: false, isSignInOwed: true });
    expect(await window.listedAccounts()).toEqual([other]);
  });

  it.each([
    ['has opened no account yet', async () => undefined],
    [
      'could not download one',
      async (own: string) => {
        const build = vi.spyOn(window.databaseService, 'initializeFreshForClientSync');
        build.mockRejectedValueOnce(new Error('no room'));
        await expect(window.open(own)).rejects.toThrow('no room');
      },
    ],
    [
      'has disconnected it',
      async (own: string) => {
        await window.open(own);
        await window.state().disconnectAccount(await window.account(own));
      },
    ],
  ])('asks nothing of somebody who %s, and ends their session', async (_case, prepare) => {
    const [own] = await signInAs(CLINICIAN);
    // Each of the three ways leaves the person signed in without an open account, so there is no
    // unsynced work to ask about.
    await prepare(own);
    expect(await window.state().signOutAccount(await window.account(own))).toBe(true);
    expect(window.alerts).toEqual([]);
    expect(await window.auth0Service.getSessionCredentials()).toBeNull();
    expect(window.state()).toMatchObject({ userEmail: null, isSignInOwed: true });
  });

  it('that stopped half-way has the person sign in again', async () => {
    const [own] = await signInAs(CLINICIAN);
    await window.open(own);
    const clearOwed = await import('../auth/unlock/biometricClearOwed');
    // Breaks the sign-out off part of the way through, one time, so the attempt to come back meets
    // no further failure.
    vi.spyOn(clearOwed, 'settleBiometricClearOwed').mockRejectedValueOnce(new Error('the disk failed'));
    await expect(window.state().signOutAccount(await window.account(own))).rejects.toThrow('the disk failed');
    // Although the sign-out failed, the person must not be left inside an account of which parts
    // may be gone.
    expect(window.state()).toMatchObject({ isAuthenticated: false, error: 'the disk failed' });
    await window.auth0Service.login();
    await window.open(own);
    expect(await window.count('contact')).toBeGreaterThan(0);
  });

  it.each([
    ['goes with its copy at support', true, []],
    ['stays when support got no copy of it', false, ['kept']],
  ])('after "Sign Out Anyway" unsynced work %s', async (_case, isCopySent, kept) => {
    const [own] = await signInAs(CLINICIAN);
    await window.open(own);
    await queueChange();
    vi.spyOn(window.syncService, 'syncBeforeLogout').mockRejectedValue(new Error('the push was refused'));
    // The refused push brings up the question; this answer decides whether support gets a copy,
    // and with it whether the local files may go.
    host.uploads.answer = isCopySent ? { ok: true, status: 201 } : { ok: false, reason: 'network' };
    // Queued in advance, because the alert comes up while the sign-out is running.
    window.answers.push('Sign Out Anyway');

    const signOut = window.state().signOutAccount(await window.account(own));
    if (isCopySent) expect(await signOut).toBe(true);
    else
      await expect(signOut).rejects.toThrow(
        "couldn't be sent to Brevan support first, so it stayed on this device",
      );
    expect(window.alerts.map(({ title }) => title)).toEqual(["Can't Sync Changes"]);
    expect(window.state().isAuthenticated).toBe(false);
    // Shrinks the files to one word whatever their number: three files give ['kept'], none gives
    // [].
    expect(
      databaseFiles(host)
        .map(() => 'kept')
        .slice(0, 1),
    ).toEqual(kept);
    expect(await window.listedAccounts()).toEqual(isCopySent ? [] : [own]);
  });

  it('keeps the account that was closed with unsynced work, and says so', async () => {
    const [north, south = ''] = await signInAs(TRAVELER);
    await window.open(north);
    await queueChange();
    // Leaves the first account closed with its one change, so the sign-out of the second has to
    // find work that is not in the open database.
    await window.state().switchDiscoveredEnv(south);
    window.answers.push('Sign Out Anyway');

    await expect(window.state().signOutAccount(await window.account(south))).rejects.toThrow(
      "Data on this device that may hold changes that haven't synced is kept on this device.",
    );
    expect(window.alerts[0]?.message).toContain(
      '• North Practice (traveler@practice.example) — 1 unsynced change',
    );
    // The second account had nothing waiting and is gone; the first stays listed with its files.
    expect(await window.listedAccounts()).toEqual([north]);
    expect(databaseFiles(host)).not.toEqual([]);
  });
});

it('disconnects an account, which can be downloaded again', async () => {
  const [own] = await signInAs(CLINICIAN);
  await window.open(own);
  expect(await window.state().disconnectAccount(await window.account(own))).toBe(true);
  expect(window.state()).toMatchObject({ isAuthenticated: false, envManagerMode: 'manage' });
  expect(databaseFiles(host)).toEqual([]);

  await window.open(own);
  expect(window.state()).toMatchObject({ isAuthenticated: true, error: null });
  expect(await window.count('contact')).toBeGreaterThan(0);
  // Unlike a sign-out, disconnecting keeps the session, so the new download needs no second popup.
  expect(signIn.popups).toHaveLength(1);
});

it('disconnects no account that got a change after its last push', async () => {
  const [own] = await signInAs(CLINICIAN);
  await window.open(own);
  // The change arrives during the disconnecting, after the push, when an earlier count of 0 no
  // longer holds.
  vi.spyOn(window.syncService, 'reset').mockImplementationOnce(() => void queueChange());
  await expect(window.state().disconnectAccount(await window.account(own))).rejects.toThrow(
    "Data on this device that may hold changes that haven't synced is kept on this device.",
  );
  await window.open(own);
  // The refusal has kept the late change itself, not just the file.
  expect(await window.count('__pending_changes')).toBe(1);
});
