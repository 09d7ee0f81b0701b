// Signs everybody out of this device: pushes what can be pushed, refuses or asks before anything unsynced is lost, sends
// support a copy where a database must go without proof that it is clean, and keeps the rest with its key.

import { environmentKeyFor } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { databaseService } from '../../../database/databaseService';
import { clearActiveAccount, getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { authService } from '../../auth/authService';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { finishOwedBiometricClear } from '../../auth/unlock/biometricClearOwed';
import { recordOldCopyOwed, sendOldCopyAtSignOut } from '../../sync/push/oldCopy/oldCopySend';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import { SIGN_OUT_SCOPE_UNREAD_MESSAGE } from '../opening/accountMessages';
import { accountKeyOfEntry } from '../records/accountLists';
import type { ParkedCount } from '../records/parkedPendingCounts';
import { supportSessionId } from '../records/supportSession';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../signIn/statePatches';
import { isFirstCopyStillCurrent } from '../supportCopies/sendFirstCopy';
import { recordBiometricClear, settleBiometricClear } from './biometricClear';
import { keysOutsideTeardownProof, provenByParkedRead } from './cleanProofs';
import { closeAndCopy, stopForSignOut } from './closeAccount';
import { deleteEverything, type FullDeletion } from './deleteEverything';
import { forgetEverybody } from './forgetEverybody';
import { guardTeardownPush, resumeSync } from './guardTeardownPush';
import { KeySlots } from './KeySlots';
import { confirmDropUnfinishedNotes, setLeavingAtLock } from './leavingDialogs';
import {
  collectSignOutScope,
  readSignOutAccountList,
  restoreSignOutAccountList,
  type SignOutScope,
  type StoredListReading,
} from './signOutScope';
import { whatStayed } from './whatStayed';

const { DISCOVERED_ENVS_FULL, HIDDEN_ACCOUNTS } = STORAGE_KEYS;

export interface LogoutOptions {
  /** Pushes nothing first, and deletes no database that isn't proved clean. */
  keepUnprovenData?: boolean;
  /** Refuses, instead of asking, when unsynced work could not be pushed. */
  refuseDiscard?: boolean;
}

type ParkedRead = Map<string, ParkedCount>;

const log = logger.child('AuthStore');
let running: Promise<boolean> | null = null;

export function logout(options: LogoutOptions = {}): Promise<boolean> {
  if (accountParts.auth.getState().isLocked) setLeavingAtLock(true);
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

/** The busy hold keeps an unattended update from interrupting the deletion once it has begun. */
const signOut = withLazyBusyHold(async (begin, options: LogoutOptions): Promise<boolean> => {
  const { getState, setState } = accountParts.auth;
  const parkedRead: ParkedRead = new Map();
  const scope = await orShow(askAndPush(options, parkedRead));
  if (!scope) {
    if (getState().isAuthenticated) setState({ error: null });
    return false;
  }
  // An account operation that still runs would write its keys back after they were removed.
  await withAccountLifecycle(async () => {
    const lists = await orShow(readLists());
    const listsCorrupt = scope.listsCorrupt || lists.some(({ corrupt }) => corrupt);
    const biometricKeys = await orShow(recordBiometricClear({ ...scope, listsCorrupt }));
    begin();
    await leave(options, { ...scope, listsCorrupt, parkedRead, lists, biometricKeys });
  }).catch((error: unknown) => {
    if (getState().isAuthenticated) resumeSync();
    throw error;
  });
  return true;
});

/** Null when the user stopped it: then a support session goes on, too. */
async function askAndPush(options: LogoutOptions, parkedRead: ParkedRead): Promise<SignOutScope | null> {
  const scope = await collectSignOutScope();
  if (!(await mayLeave(scope, parkedRead, options)) || !(await mayDropNotes())) return null;
  if (!supportSessionId()) return scope;
  await endSupportSession();
  const ownScope = await collectSignOutScope();
  // The engineer had opened no customer's account: of their own nothing could be sent during the session.
  const isOwnOpen = databaseService.isReady();
  return !isOwnOpen || (await mayLeave({ parked: [] }, parkedRead, options)) ? ownScope : null;
}

/** Its marks on the device would have the next start put the engineer's account in the place of the next person's. */
async function endSupportSession(): Promise<void> {
  try {
    await accountParts.endSupportSession();
  } catch (error) {
    log.warn('logout: the support session did not end cleanly (continuing)', error);
  }
  // The engineer's own account is closed, and counts as the others do.
  if (!databaseService.isReady()) clearActiveAccount();
}

interface LogoutPlan extends SignOutScope {
  parkedRead: ParkedRead;
  lists: readonly StoredListReading[];
  biometricKeys: readonly string[];
}

async function leave({ keepUnprovenData = false }: LogoutOptions, plan: LogoutPlan): Promise<void> {
  const { lists, biometricKeys, listsCorrupt } = plan;
  const openKey = getAccountKey();
  await stopForSignOut();
  const oldCopyDigest = keepUnprovenData ? null : await sendOldCopyAtSignOut();
  const copy = keepUnprovenData ? ({ status: 'not-needed' } as const) : await closeAndCopy();

  const keySlots = await KeySlots.read();
  let isCopyCurrent: boolean;
  let deletion: FullDeletion;
  try {
    await authService.logout({ keepBiometric: true });
    databaseKeyService.clearMemory();
    isCopyCurrent = await isFirstCopyStillCurrent(copy);
    deletion = await deleteEverything({
      envKeys: plan.envKeys,
      keepUnproven: keepUnprovenData || !isCopyCurrent,
      unprovenKeys: unprovenKeysOf(plan, openKey),
    });
  } catch (error) {
    await keySlots.restore('after a stopped delete');
    for (const list of lists) await restoreSignOutAccountList(list, () => true);
    await keySlots.restoreCompletion();
    if (biometricKeys.length > 0) await finishOwedBiometricClear();
    // The session is gone, and the database may be: the account opens, or is built again, after a sign-in.
    accountParts.auth.setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, error: errorMessage(error) });
    throw error;
  }
  const { keptKeys: kept, stoppedPartWay, openKept } = deletion;
  const oldCopy = keepUnprovenData ? 'none' : await recordOldCopyOwed(openKey, oldCopyDigest);
  await settleBiometricClear(biometricKeys, { kept, stoppedPartWay });
  await restoreKeptRows(plan, deletion);
  await forgetEverybody(plan, deletion, keySlots);

  const isCopyMissing = !isCopyCurrent && openKept;
  const message = whatStayed('signedOut', { kept, stoppedPartWay, listsCorrupt, isCopyMissing, oldCopy });
  if (message) accountParts.auth.setState({ error: message });
}

/** Nothing was deleted yet: the reason is all that the user needs. */
async function orShow<T>(step: Promise<T>): Promise<T> {
  try {
    return await step;
  } catch (error) {
    accountParts.auth.setState({ error: errorMessage(error) });
    throw error;
  }
}

async function mayLeave(
  { parked }: Pick<SignOutScope, 'parked'>,
  parkedRead: ParkedRead,
  { keepUnprovenData, refuseDiscard }: LogoutOptions,
): Promise<boolean> {
  if (keepUnprovenData) return true;
  return guardTeardownPush('logout', parked, 'signOut', {
    parkedRead,
    refuseDiscard,
    requireReauthentication: () =>
      accountParts.auth.getState().requireReauthentication({ userChoseSignIn: true }),
  });
}

/** They are on this device alone, and may be a colleague's whose lock somebody else leaves. */
async function mayDropNotes(): Promise<boolean> {
  // Read for the question alone: a storage that can't tell must not keep anybody from leaving.
  const count = await accountParts.sessionNotePersister.countUnfinishedNotes().catch((error: unknown) => {
    log.warn('logout: the unfinished notes could not be counted', error);
    return 0;
  });
  if (count === 0 || (await confirmDropUnfinishedNotes(count))) return true;
  resumeSync();
  return false;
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

/** The open account was pushed or copied; of the others only those that were empty when they were closed are proved. */
function unprovenKeysOf({ accounts, envKeys, parkedRead }: LogoutPlan, openKey: string): Set<string> {
  const proofs = accounts.map((account) => ({
    ...account,
    proven: account.accountKey === openKey || provenByParkedRead(parkedRead, account.accountKey),
  }));
  return keysOutsideTeardownProof(proofs, envKeys);
}

/** An account whose data stays keeps its row, and so does one that appeared meanwhile. */
async function restoreKeptRows(
  { lists, envKeys }: LogoutPlan,
  { keptKeys, kept }: FullDeletion,
): Promise<void> {
  for (const list of lists) {
    await restoreSignOutAccountList(list, (row) => {
      const key = accountKeyOfEntry(row);
      return keptKeys.includes(key) || kept.includes(environmentKeyFor(row.env)) || !envKeys.includes(key);
    });
  }
}
