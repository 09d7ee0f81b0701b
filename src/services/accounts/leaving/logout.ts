// Signs the user out of every account on the device: pushes what can be pushed, refuses or asks before anything unsynced
// is lost, sends support a copy where a database must go without proof that it is clean, and keeps the rest with its key.

import { environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { authService } from '../../auth/authService';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import {
  finishOwedBiometricClear,
  markBiometricClearOwed,
  settleBiometricClearOwed,
} from '../../auth/unlock/biometricClearOwed';
import { recordOldCopyOwed, sendOldCopyAtSignOut } from '../../sync/push/oldCopy/oldCopySend';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountStore } from '../accountStores';
import { SIGN_OUT_SCOPE_UNREAD_MESSAGE } from '../opening/accountMessages';
import { accountKeyOfEntry } from '../records/accountLists';
import type { ParkedCount } from '../records/parkedPendingCounts';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../signIn/statePatches';
import {
  currentAccountMayHoldUnsyncedWork,
  type FirstCopyState,
  isFirstCopyStillCurrent,
  sendFirstCopy,
  summarizeQueuedOperations,
} from '../supportCopies/sendFirstCopy';
import { forgetSubmittedNotes, stopAccountServices } from './closeOpenAccount';
import { forgetSignedInPerson } from './forgetSignedInPerson';
import { guardTeardownPush, resumeSync } from './guardTeardownPush';
import { KeySlots } from './KeySlots';
import { signOutOutcome } from './signOutOutcome';
import {
  collectSignOutScope,
  readSignOutAccountList,
  restoreSignOutAccountList,
  type SignOutScope,
  type StoredListReading,
} from './signOutScope';
import { type FilesTeardown, tearDownFiles } from './tearDownFiles';
import { setLeavingAtLock } from './teardownDialogs';
import { keysOutsideTeardownProof, provenByParkedRead } from './teardownProofs';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS } = STORAGE_KEYS;
const COPY_TIMEOUT_MS = 60_000;

export interface LogoutOptions {
  /** Pushes nothing first, and deletes no database that isn't proved clean. */
  keepUnprovenData?: boolean;
  /** Refuses, instead of asking, when unsynced work could not be pushed. */
  refuseDiscard?: boolean;
}

const log = logger.child('AuthStore');
let running: Promise<boolean> | null = null;

export function logout(options: LogoutOptions = {}): Promise<boolean> {
  if (accountStore('auth').getState().isLocked) setLeavingAtLock(true);
  if (running) {
    log.note('logout: already in progress — coalescing duplicate call');
    return running;
  }
  running = signOut(options).finally(() => {
    running = null;
    setLeavingAtLock(false);
  });
  return running;
}

/** The busy hold keeps an unattended update from interrupting the teardown once it has begun. */
const signOut = withLazyBusyHold(async (beginTeardown, options: LogoutOptions): Promise<boolean> => {
  const store = accountStore('auth');
  const scope = await orShow(collectSignOutScope());
  const parkedRead = new Map<string, ParkedCount>();
  if (!options.keepUnprovenData && !(await orShow(mayDiscard(scope, parkedRead, options)))) {
    if (store.getState().isAuthenticated) store.setState({ error: null });
    return false;
  }
  // An account operation that still runs would write its keys back after they were removed.
  await withAccountLifecycle(async () => {
    const lists = await orShow(readLists());
    const listsCorrupt = scope.listsCorrupt || lists.some(({ corrupt }) => corrupt);
    const biometricKeys = [...new Set([getAccountKey(), getEnvironmentName(), ...scope.envKeys])];
    if (!listsCorrupt) await orShow(markBiometricClearOwed(biometricKeys));
    beginTeardown();
    await tearDown(options, { scope, parkedRead, lists, listsCorrupt, biometricKeys });
  }).catch((error: unknown) => {
    if (store.getState().isAuthenticated) resumeSync();
    throw error;
  });
  return true;
});

interface TeardownPlan {
  scope: SignOutScope;
  parkedRead: ReadonlyMap<string, ParkedCount>;
  lists: readonly StoredListReading[];
  listsCorrupt: boolean;
  biometricKeys: readonly string[];
}

async function tearDown(
  { keepUnprovenData = false }: LogoutOptions,
  { scope, parkedRead, lists, listsCorrupt, biometricKeys }: TeardownPlan,
): Promise<void> {
  const accountKey = getAccountKey();
  await stopAccountServices();
  await forgetSubmittedNotes();
  const oldCopy = keepUnprovenData ? null : await sendOldCopyAtSignOut();
  const copy: FirstCopyState = keepUnprovenData ? { status: 'not-needed' } : await closeAndCopyDatabase();

  const keySlots = await KeySlots.read();
  let noDiscard: boolean;
  let teardown: FilesTeardown;
  try {
    await authService.logout({ keepBiometric: true });
    databaseKeyService.clearMemory();
    noDiscard = !(await isFirstCopyStillCurrent(copy));
    teardown = await tearDownFiles({
      envKeys: scope.envKeys,
      keepUnproven: keepUnprovenData || noDiscard,
      unprovenKeys: unprovenKeysOf(scope, accountKey, parkedRead),
    });
  } catch (error) {
    await keySlots.restore('after a stopped delete');
    for (const list of lists) await restoreSignOutAccountList(list, () => true);
    await keySlots.restoreCompletion();
    if (!listsCorrupt) await finishOwedBiometricClear();
    // The session is gone, and the database may be: the account opens, or is built again, after a sign-in.
    accountStore('auth').setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, error: errorMessage(error) });
    throw error;
  }
  const oldCopyState = keepUnprovenData ? 'none' : await recordOldCopyOwed(accountKey, oldCopy);
  if (!listsCorrupt) {
    if (teardown.stoppedPartWay) await finishOwedBiometricClear();
    else await settleBiometricClearOwed(biometricKeys, teardown.keptKeys);
  }
  await restoreKeptRows(lists, scope, teardown);
  await forgetSignedInPerson(scope, teardown, keySlots);

  const outcome = signOutOutcome({ listsCorrupt, noDiscard, oldCopyState, teardown });
  if (!outcome) return;
  log.note(`logout: ${outcome.log}`);
  accountStore('auth').setState({ error: outcome.message });
}

/** Nothing was deleted yet: the reason is all that the user needs. */
async function orShow<T>(step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    accountStore('auth').setState({ error: errorMessage(error) });
    throw error;
  }
}

function mayDiscard(
  scope: SignOutScope,
  parkedRead: Map<string, ParkedCount>,
  { refuseDiscard }: LogoutOptions,
): Promise<boolean> {
  return guardTeardownPush('logout', scope.parked, 'signOut', {
    parkedRead,
    refuseDiscard,
    requireReauthentication: () =>
      accountStore('auth').getState().requireReauthentication({ userChoseSignIn: true }),
  });
}

/** Read again: the push may have taken a while. */
async function readLists(): Promise<StoredListReading[]> {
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
    await restoreSignOutAccountList(list, (row) => {
      const key = accountKeyOfEntry(row);
      return (
        keptKeys.includes(key) || filesKept.includes(environmentKeyFor(row.env)) || !envKeys.includes(key)
      );
    });
  }
}
