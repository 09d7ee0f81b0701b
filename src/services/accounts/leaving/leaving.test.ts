/*
 * Leaves a simulated device in each way a person can, by signing out, disconnecting or handing it
 * over, and checks what is still there afterwards. One device is installed for the whole module;
 * the tests drive it through the auth state, make the server or the uploads fail by rule, and
 * queue the button texts for the dialogs in `window.answers` before they leave. Most then come
 * back as the same person and count what the database holds. The order matters: failures and
 * answers have to be in place before the leaving starts.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../../tests/support/authWindow';
import { deviceCopies } from '../../../../tests/support/deviceCopies';
import { holderOfToken } from '../../../../tests/support/holderOfToken';

const CLINICIAN = 'clinician@practice.example';
const SUPERVISOR = 'supervisor@practice.example';

/**
 * This `window` hides the global one in the whole module.
 */
const { signIn, server, host, window, reopen } = await installAccountDevice(openAuthWindow, CLINICIAN);
const copies = deviceCopies(host);

/**
 * Read anew at each call, because a state object that was kept would not show later changes.
 */
const state = () => window.auth.getState();

/**
 * The import waits for the call: a static one would load the module before the device above is
 * installed. Gives the first stored account, and fails loudly when the list is empty.
 */
async function ownAccount() {
  const { loadStoredAccounts } = await import('../signIn/storedAccounts');
  const [account] = await loadStoredAccounts();
  if (!account) throw new Error('The device lists nobody');
  return account;
}

/**
 * The session ends without a sign-out, and the supervisor signs in. The name is set back at the
 * end so that comeBack signs in as the clinician.
 */
async function handOver(): Promise<void> {
  state().requireReauthentication();
  signIn.as = SUPERVISOR;
  await state().loginWithAuth0();
  signIn.as = CLINICIAN;
}

/** Until the rule is removed. */
const refuseDeletes = () =>
  server.control.addRule({
    match: { path: '/record/north/tables/*', method: 'DELETE' },
    do: { status: 503 },
  });

/**
 * Signs in as whoever `signIn.as` names. The security choice is made only when the state asks for
 * it, since a device that kept its setup doesn't.
 */
async function comeBack(): Promise<void> {
  await state().loginWithAuth0();
  if (state().needsSecuritySetup) await state().setupSecurityChoice('password');
  await window.openFirstAccount();
}

/**
 * Functions, because the tables below are built before anybody has signed in: the account can be
 * looked up only when the test leaves.
 */
const SIGN_OUT_OF_ALL = () => state().logout();
const SIGN_OUT = async () => state().signOutAccount(await ownAccount());
const DISCONNECT = async () => state().disconnectAccount(await ownAccount());

it.each([
  ['everybody signs out', SIGN_OUT_OF_ALL],
  ['the person signs out', SIGN_OUT],
  ['the account is disconnected', DISCONNECT],
  ['the device goes to somebody else', handOver],
])('keeps a change that is saved after the last push when %s', async (_case, leave) => {
  // Neither the server nor the upload for support takes anything, so the device has the only copy
  // of the change.
  await window.signInFirst('password');
  refuseDeletes();
  host.uploads.answer = { ok: false, reason: 'network' };
  const { syncService, databaseService } = window;
  // Bound before the spy is set, so that the replacement can still call the real reset.
  const stop = syncService.reset.bind(syncService);
  // Queues a change at the moment sync is stopped, which is after the last push. It isn't awaited,
  // so the write runs while the leaving goes on. Later calls reach the real reset again.
  vi.spyOn(syncService, 'reset').mockImplementationOnce(() => {
    void databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');
    stop();
  });
  window.answers.push('Continue', 'Continue');
  // Leaving may reject in some of the cases; what counts is the state and the data afterwards.
  await leave().catch(() => undefined);
  expect(state().isAuthenticated).toBe(false);

  await comeBack();
  // The server still refuses deletes, so the change can't have been sent on the return: 1 means
  // kept, 0 means lost.
  expect(await window.count('__pending_changes')).toBe(1);
});

// The write lock is held during the whole of parkOpenWork. If that waited for the lock, the
// release below would never be reached and the test would time out.
it('counts what an account holds also while a write never ends: nobody could change accounts', async () => {
  await window.signInFirst('password');
  const { parkOpenWork } = await import('./closeAccount');
  const { readParkedPendingCount } = await import('../records/parkedPendingCounts');
  const release = await window.databaseService.acquireWriteLock();
  await parkOpenWork();
  release();
  expect(await readParkedPendingCount(window.databaseService.openAccountKey() ?? '')).toBe(0);
});

// No change is queued here: the kept signatures alone must bring up the question. After "Cancel"
// they have to be there unchanged.
it.each([
  ['everybody signs out', SIGN_OUT_OF_ALL],
  ['the person signs out', SIGN_OUT],
  ['the account is disconnected', DISCONNECT],
])('counts the signatures of an interrupted submit as not sent when %s', async (_case, leave) => {
  await window.signInFirst('password');
  const { KEPT_SIGNATURES_PREFIX } = await import('../../../database/custody/unsyncedWork');
  const name = KEPT_SIGNATURES_PREFIX + crypto.randomUUID();
  await window.databaseService.setLocalVariable(name, '{}');
  window.answers.push('Cancel');
  await leave();
  expect(window.alerts.at(-1)?.title).toBe("Can't Sync Changes");
  expect(await window.databaseService.getLocalVariable(name)).toBe('{}');
});

// The opposite case: a replaced note must not count as unsent work, so no dialog appears and the
// database is closed.
it.each([
  ['everybody signs out', SIGN_OUT_OF_ALL],
  ['the person signs out', SIGN_OUT],
  ['the account is disconnected', DISCONNECT],
])('asks nothing about a note that gave way to another device’s when %s', async (_case, leave) => {
  await window.signInFirst('password');
  const { keepReplacedNote } = await import('../../../queries/notes/replacedNotes');
  await keepReplacedNote(window.databaseService, crypto.randomUUID(), 'Mine');
  await leave();
  expect(window.alerts).toEqual([]);
  expect(window.databaseService.isReady()).toBe(false);
});

// Every statement fails, so nothing can be counted or proved. The person must still be able to
// leave once they confirm, with the button text of the mode.
it.each([
  ['everybody signs out', SIGN_OUT_OF_ALL, 'Sign Out Anyway'],
  ['the person signs out', SIGN_OUT, 'Sign Out Anyway'],
  ['the account is disconnected', DISCONNECT, 'Disconnect Anyway'],
])('lets go of a database that can’t be read any more when %s', async (_case, leave, answer) => {
  await window.signInFirst('password');
  vi.spyOn(window.databaseService, 'executeSql').mockRejectedValue(new Error('The database is malformed'));
  window.answers.push(answer);
  await leave().catch(() => undefined);
  expect(window.databaseService.isReady()).toBe(false);
});

// Takes copies of the device while the sign-out runs and starts the app again from them, as if it
// had ended at that moment.
it.each([
  ['everybody signs out', SIGN_OUT_OF_ALL],
  ['the person signs out', SIGN_OUT],
])('keeps what the server did not take wherever the app ends while %s', async (_case, leave) => {
  await window.signInFirst('pin', '2468');
  await window.settle();
  server.control.addRule({ match: { path: '/record/*', method: 'PATCH' }, do: { status: 503 } });
  host.uploads.answer = { ok: false, reason: 'network' };
  await window.queueChange();
  window.answers.push('Sign Out Anyway');
  const moments = await copies.takeDuring(() => Promise.resolve(leave()).catch(() => undefined));
  // With no or few copies the loop below would prove little and still pass.
  expect(moments.length).toBeGreaterThan(10);

  // Every fourth copy is tried: of 12 these are the ones at 0, 4 and 8. Each has to bring back the
  // one queued change.
  for (const moment of moments.filter((_, index) => index % 4 === 0)) {
    await window.close();
    moment.putBack();
    await reopen();
    await state().initialize();
    state().signInWithPasswordFromLock();
    await comeBack();
    expect(await window.count('__pending_changes')).toBe(1);
  }
});

// The third column is how the message begins: only a sign-out adds that the person is signed out.
it.each([
  ['everybody signs out', SIGN_OUT_OF_ALL, "You're signed out, but this account's data"],
  ['the person signs out', SIGN_OUT, "You're signed out, but this account's data"],
  ['the account is disconnected', DISCONNECT, "This account's data"],
])(
  'says what stayed, and keeps its row and its key, when %s and a delete fails',
  async (_case, leave, who) => {
    await window.signInFirst('password');
    const { accountKeyOfEntry } = await import('../records/accountLists');
    const { dbKeyStorageKey } = await import('../../../config/storageKeys');
    const accountKey = accountKeyOfEntry(await ownAccount());
    const { initialSyncService } = await import('../../sync/initial/initialSyncService');
    vi.spyOn(initialSyncService, 'resetEnvs').mockRejectedValue(new Error('the disk failed'));

    // The text may come as a rejection or be left in the auth state; both are accepted.
    const failure = await leave().then(
      () => state().error,
      (error: Error) => error.message,
    );
    expect(failure).toContain(`${who} on this device couldn't be fully removed.`);
    expect(accountKeyOfEntry(await ownAccount())).toBe(accountKey);
    // Without its key the database that stayed could not be opened again, which the return below
    // checks by reading contacts.
    expect(await window.secureStorage.get(dbKeyStorageKey(accountKey))).not.toBeNull();
    await comeBack();
    expect(await window.count('contact')).toBeGreaterThan(0);
  },
);

// The change has an id of its own, so each request that carries it can be traced to the holder of
// its token.
it.each([
  ['after everybody has signed out', SIGN_OUT_OF_ALL],
  ['after the person has signed out', SIGN_OUT],
  ['after a session that the server refuses', () => state().requireReauthentication()],
  ['after a forgotten PIN', () => state().forgotPin()],
])('sends no change in the name of the next person %s', async (_case, leave) => {
  await window.signInFirst('pin', '2468');
  const refusal = refuseDeletes();
  host.uploads.answer = { ok: false, reason: 'network' };
  const changed = crypto.randomUUID();
  await window.databaseService.enqueueChange('msemr_goal', changed, 'delete');
  window.answers.push('Sign Out Anyway');
  await Promise.resolve(leave()).catch(() => undefined);
  // From here the server would take the change, so a send in the wrong name would show up.
  server.control.removeRule(refusal);

  const trySync = () => window.syncService.sync().catch(() => undefined);
  const comeAs = async (person: string) => {
    signIn.as = person;
    // Replaces whatever is left in the queue, so that an unused "Sign Out Anyway" can't answer a
    // later question.
    window.answers.splice(0, window.answers.length, 'Continue', 'Continue');
    // Sync is tried before and after the account opens, as either moment could send the change.
    await state().loginWithAuth0();
    await trySync();
    if (state().needsSecuritySetup) await state().setupSecurityChoice('password');
    await window.openFirstAccount();
    await trySync();
  };
  const senders = () =>
    server.control
      .requests()
      .filter(({ path, body }) => `${path}${body}`.toLowerCase().includes(changed))
      .map(({ headers }) => holderOfToken(headers.authorization));
  // The clinician's own refused attempts from before must not count.
  server.control.clearRequests();
  await comeAs(SUPERVISOR);
  expect(state()).toMatchObject({ isAuthenticated: true, userEmail: SUPERVISOR });
  expect(senders()).toEqual([]);
  await comeAs(CLINICIAN);
  // A set, since the change may be sent more than once; it must have gone out, and under the
  // clinician's name alone.
  expect(new Set(senders())).toEqual(new Set([CLINICIAN]));
});
