// Signs the user out of every account on the device: pushes what can be pushed, refuses or asks before anything unsynced
// is lost, sends support a copy where a database must go without proof that it is clean, and keeps the rest with its key.

import { environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { SIGN_OUT_SCOPE_UNREAD_MESSAGE } from '../../../services/accounts/opening/accountMessages';
import { accountKeyOfEntry } from '../../../services/accounts/records/accountLists';
import type { ParkedCount } from '../../../services/accounts/records/parkedPendingCounts';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../../services/accounts/signIn/statePatches';
import { setLeavingAtLock } from '../../../services/accounts/signIn/teardownDialogs';
import {
  keysOutsideTeardownProof,
  provenByParkedRead,
} from '../../../services/accounts/signIn/teardownProofs';
import {
  forgetSubmittedNotes,
  stopAccountServices,
} from '../../../services/accounts/signOut/closeOpenAccount';
import { guardTeardownPush, resumeSync } from '../../../services/accounts/signOut/guardTeardownPush';
import {
  collectSignOutScope,
  readSignOutAccountList,
  restoreSignOutAccountList,
  type SignOutScope,
  type StoredListReading,
} from '../../../services/accounts/signOut/signOutScope';
import {
  currentAccountMayHoldUnsyncedWork,
  type FirstCopyState,
  isFirstCopyStillCurrent,
  sendFirstCopy,
  summarizeQueuedOperations,
} from '../../../services/accounts/supportCopies/sendFirstCopy';
import { authService } from '../../../services/auth/authService';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import {
  finishOwedBiometricClear,
  markBiometricClearOwed,
  settleBiometricClearOwed,
} from '../../../services/auth/unlock/biometricClearOwed';
import { recordOldCopyOwed, sendOldCopyAtSignOut } from '../../../services/sync/push/oldCopy/oldCopySend';
import type { AuthStore, LogoutOptions } from '../AuthState';
import { forgetSignedInPerson } from './forgetSignedInPerson';
import { KeySlots } from './KeySlots';
import { signOutOutcome } from './signOutOutcome';
import { type FilesTeardown, tearDownFiles } from './tearDownFiles';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS } = STORAGE_KEYS;
/**
 * One minute, so that a slow upload does not hold up the sign-out without end.
 */
const COPY_TIMEOUT_MS = 60_000;

const log = logger.child('AuthStore');
/**
 * The sign-out under way, shared by everyone who calls meanwhile. It is cleared on failure as
 * well, so a stopped sign-out can be started again.
 */
let running: Promise<boolean> | null = null;

export function logout(store: AuthStore, options: LogoutOptions = {}): Promise<boolean> {
  // Comes before the check for a running sign-out, so a second call made from the lock still sets
  // the flag. The running one clears it when it ends.
  if (store.getState().isLocked) setLeavingAtLock(true);
  // The later call gets the first one's result, and its own options have no effect.
  if (running) {
    log.note('logout: already in progress — coalescing duplicate call');
    return running;
  }
  running = signOut(store, options).finally(() => {
    running = null;
    setLeavingAtLock(false);
  });
  return running;
}

/** The busy hold keeps an unattended update from interrupting the teardown once it has begun. */
const signOut = withLazyBusyHold(
  async (beginTeardown, store: AuthStore, options: LogoutOptions): Promise<boolean> => {
    const scope = await orShow(store, collectSignOutScope());
    const parkedRead = new Map<string, ParkedCount>();
    // With keepUnprovenData neither the push nor the question takes place, because the teardown
    // then keeps what is unproven. Otherwise parkedRead is handed over empty here and serves as
    // proof in tearDown.
    if (!options.keepUnprovenData && !(await orShow(store, mayDiscard(store, scope, parkedRead, options)))) {
      // The person stayed, so an old message goes from the open account. Without a session it is
      // left to be read.
      if (store.getState().isAuthenticated) store.setState({ error: null });
      return false;
    }
    // An account operation that still runs would write its keys back after they were removed.
    await withAccountLifecycle(async () => {
      const lists = await orShow(store, readLists());
      const listsCorrupt = scope.listsCorrupt || lists.some(({ corrupt }) => corrupt);
      // The open account is normally in the scope as well; the set keeps its key from being listed
      // twice.
      const biometricKeys = [...new Set([getAccountKey(), getEnvironmentName(), ...scope.envKeys])];
      // Noted before the first deletion, so that the clearing is still known to be owed if the
      // sign-out is interrupted. With corrupt lists nothing is marked, and tearDown skips the
      // matching steps under the same condition.
      if (!listsCorrupt) await orShow(store, markBiometricClearOwed(biometricKeys));
      beginTeardown();
      await tearDown(store, options, { scope, parkedRead, lists, listsCorrupt, biometricKeys });
    }).catch((error: unknown) => {
      // Pushing is resumed only where a session still stands. After a teardown that ended the
      // session there is nothing to resume.
      if (store.getState().isAuthenticated) resumeSync();
      throw error;
    });
    return true;
  },
);

/**
 * Gathered before the first deletion. The lists are the snapshot from which rows are written back,
 * both after a failure and for accounts that are kept.
 */
interface TeardownPlan {
  scope: SignOutScope;
  parkedRead: ReadonlyMap<string, ParkedCount>;
  lists: readonly StoredListReading[];
  listsCorrupt: boolean;
  biometricKeys: readonly string[];
}

/**
 * Order matters throughout: services stop, copies are sent, the session ends, files go, and only
 * then are rows and the signed-in person dealt with. Up to the file teardown a failure puts keys
 * and rows back; after it the steps only record what happened.
 */
async function tearDown(
  store: AuthStore,
  { keepUnprovenData = false }: LogoutOptions,
  { scope, parkedRead, lists, listsCorrupt, biometricKeys }: TeardownPlan,
): Promise<void> {
  const accountKey = getAccountKey();
  await stopAccountServices();
  await forgetSubmittedNotes();
  // Both copies are sent before authService.logout ends the session.
  const oldCopy = keepUnprovenData ? null : await sendOldCopyAtSignOut();
  const copy: FirstCopyState = keepUnprovenData ? { status: 'not-needed' } : await closeAndCopyDatabase();

  // Read before the session ends, since the catch below can restore only what was captured here.
  const keySlots = await KeySlots.read();
  let noDiscard: boolean;
  let teardown: FilesTeardown;
  try {
    // The biometric credentials are spared here and cleared further down, once it is known which
    // accounts keep their data and so still need theirs.
    await authService.logout({ keepBiometric: true });
    databaseKeyService.clearMemory();
    // If the copy no longer matches what is on the device, newer work would be lost, so unproven
    // data is kept just as if the caller had asked for it.
    noDiscard = !(await isFirstCopyStillCurrent(copy));
    teardown = await tearDownFiles({
      envKeys: scope.envKeys,
      keepUnproven: keepUnprovenData || noDiscard,
      unprovenKeys: unprovenKeysOf(scope, accountKey, parkedRead),
    });
  } catch (error) {
    await keySlots.restore('after a stopped delete');
    // Nothing is filtered: after a stopped delete every row returns, whether or not its files are
    // already gone.
    for (const list of lists) await restoreSignOutAccountList(list, () => true);
    await keySlots.restoreCompletion();
    if (!listsCorrupt) await finishOwedBiometricClear();
    // The session is gone, and the database may be: the account opens, or is built again, after a sign-in.
    store.setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, error: errorMessage(error) });
    throw error;
  }
  const oldCopyState = keepUnprovenData ? 'none' : await recordOldCopyOwed(accountKey, oldCopy);
  if (!listsCorrupt) {
    // A complete teardown passes the kept keys along, so that those accounts can go on using
    // biometry. A partial one finishes the owed clearing instead.
    if (teardown.stoppedPartWay) await finishOwedBiometricClear();
    else await settleBiometricClearOwed(biometricKeys, teardown.keptKeys);
  }
  await restoreKeptRows(lists, scope, teardown);
  await forgetSignedInPerson(store, scope, teardown, keySlots);

  const outcome = signOutOutcome({ listsCorrupt, noDiscard, oldCopyState, teardown });
  // No outcome means there is nothing to tell, and the error in the state is left alone.
  if (!outcome) return;
  log.note(`logout: ${outcome.log}`);
  store.setState({ error: outcome.message });
}

/** Nothing was deleted yet: the reason is all that the user needs. */
async function orShow<T>(store: AuthStore, step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    store.setState({ error: errorMessage(error) });
    throw error;
  }
}

function mayDiscard(
  store: AuthStore,
  scope: SignOutScope,
  parkedRead: Map<string, ParkedCount>,
  { refuseDiscard }: LogoutOptions,
): Promise<boolean> {
  return guardTeardownPush('logout', scope.parked, 'signOut', {
    parkedRead,
    refuseDiscard,
    // Wrapped in a function, so the sign-in is asked for only if the push turns out to need it.
    requireReauthentication: () => store.getState().requireReauthentication({ userChoseSignIn: true }),
  });
}

/** Read again: the push may have taken a while. */
async function readLists(): Promise<StoredListReading[]> {
  // Both lists are read or the sign-out stops. The cause goes to the log, while the user gets one
  // message for either list.
  try {
    return [
      await readSignOutAccountList(DISCOVERED_ENVS_FULL),
      await readSignOutAccountList(HIDDEN_ACCOUNTS),
    ];
  } catch (error) {
    log.warn('logout: re-reading the account lists failed — the Sign Out stops with nothing deleted', error);
    throw new Error(SIGN_OUT_SCOPE_UNREAD_MESSAGE);
  }
}

/** Work that comes in until the database is closed is noted too. */
async function closeAndCopyDatabase(): Promise<FirstCopyState> {
  let isNeeded = false;
  let summary = '';
  // Runs once before the close and again from within it. Once work has been found, later looks
  // return at once and the first summary stands.
  const look = async () => {
    if (isNeeded || !(await currentAccountMayHoldUnsyncedWork())) return;
    isNeeded = true;
    summary = await summarizeQueuedOperations();
  };
  await look();
  let isClosed = true;
  try {
    await databaseService.close({ whileOpen: look });
  } catch (error) {
    isClosed = false;
    log.warn('logout: closing the database before its copy failed', error);
  }
  // Closed with nothing found gives not-needed; closed with work found sends the copy. Everything
  // else ends as not-sent, even a failed close where no work was seen, because work could have
  // come in after the last look.
  if (!isNeeded && isClosed) return { status: 'not-needed' };
  if (isClosed && !databaseService.isReady()) return sendFirstCopy(summary, COPY_TIMEOUT_MS);
  log.note('Sign Out Anyway: the database did not close — no copy sent, it is kept');
  return { status: 'not-sent' };
}

/** The open account was pushed or copied; of the others only those that were empty when they were closed are proved. */
function unprovenKeysOf(
  { accounts, envKeys }: SignOutScope,
  openAccount: string,
  parkedRead: ReadonlyMap<string, ParkedCount>,
): Set<string> {
  // With A open, B read as empty when it was parked and C parked with 3 changes, A and B are
  // proven and C is not.
  const proofs = accounts.map((account) => ({
    ...account,
    proven: account.accountKey === openAccount || provenByParkedRead(parkedRead, account.accountKey),
  }));
  return keysOutsideTeardownProof(proofs, envKeys);
}

/** An account whose data stays keeps its row, and so does one that appeared meanwhile. */
async function restoreKeptRows(
  lists: readonly StoredListReading[],
  { envKeys }: SignOutScope,
  { keptKeys, filesKept }: FilesTeardown,
): Promise<void> {
  for (const list of lists) {
    // With scope keys a and b, of which b was kept and no files of a remain, the row of a is
    // dropped, b returns, and so does a row c that the scope never contained.
    await restoreSignOutAccountList(list, (row) => {
      const key = accountKeyOfEntry(row);
      return (
        keptKeys.includes(key) || filesKept.includes(environmentKeyFor(row.env)) || !envKeys.includes(key)
      );
    });
  }
}
