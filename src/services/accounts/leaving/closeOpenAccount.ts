// Takes the open account down for a sign-out: pushes what is left, closes its database, and sends support a copy of what
// could not be pushed. Nothing is deleted here.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { databaseService } from '../../../database/databaseService';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { invalidateServerFeatureFlags } from '../../../ground/flags/serverFeatureFlagService';
import { logger } from '../../../ground/logger/logger';
import { resetAllStores } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { auth0Service } from '../../auth/provider/auth0Service';
import { markBiometricClearOwed } from '../../auth/unlock/biometricClearOwed';
import { syncService } from '../../sync/syncService';
import { accountStore } from '../accountStores';
import { type ParkedCount, readParkedPendingCount } from '../records/parkedPendingCounts';
import { sessionService } from '../sessionServices';
import {
  currentAccountMayHoldUnsyncedWork,
  type FirstCopyState,
  sendFirstCopy,
  summarizeQueuedOperations,
} from '../supportCopies/sendFirstCopy';
import { showDroppedDataNoticesBeforeTeardown } from './droppedDataNotices';
import { guardTeardownPush, resumeSync } from './guardTeardownPush';
import { hasLocalDataToLose } from './hasLocalDataToLose';
import type { SignOutPlan } from './planSignOut';

const SETTLE_TIMEOUT_MS = 10_000;
const COPY_TIMEOUT_MS = 60_000;

/**
 * What the later steps need to decide whether the database and the biometric credential may go.
 */
export interface ClosedAccount {
  copy: FirstCopyState;
  /** The copy counts as proof that the database may go. */
  isCopyEligible: boolean;
  /** Keys of the biometric clear that was recorded; empty when none was. */
  biometricKeys: string[];
}

const log = logger.child('AuthStore');

/** Null when the user stopped the sign-out. `beginTeardown` is called when nothing can stop it any more. */
export async function closeOpenAccount(
  plan: SignOutPlan,
  parkedRead: Map<string, ParkedCount>,
  isSignedInAccount: boolean,
  beginTeardown: () => void,
): Promise<ClosedAccount | null> {
  // Comes before any step that can't be undone, so that null leaves the account open and usable.
  const unsynced = await settleUnsyncedWork(plan, parkedRead, isSignedInAccount);
  if (!unsynced) return null;
  const { keepsIdentity, isListUnread, resetKeys } = plan;
  // The credential stays when the identity stays, and also when the account list couldn't be read,
  // because an account missing from it may still need the credential.
  const biometricKeys =
    keepsIdentity || isListUnread ? [] : [...new Set([getAccountKey(), getEnvironmentName(), ...resetKeys])];
  if (biometricKeys.length > 0) {
    // The last point at which the sign-out can still fail harmlessly: sync is resumed and the
    // error passed on, with nothing taken down yet.
    await markBiometricClearOwed(biometricKeys).catch((error: unknown) => {
      resumeSync();
      throw error;
    });
  }

  beginTeardown();
  // Services stop before the database closes, so that they don't work on it while it goes down.
  // Only a support session waits for a running sync to settle.
  await stopAccountServices(plan.options.keepIdentitySession);
  await forgetSubmittedNotes();
  // `closeDatabase` may still change `unsynced`, so the copy has to be decided after it.
  const isClosed = await closeDatabase(unsynced);
  const copy = await sendCopy(plan, unsynced, isClosed);
  await forgetSignedInPerson(keepsIdentity);
  resetAllStores();
  analyticsService.reset();
  return { copy, isCopyEligible: unsynced.isCopyEligible, biometricKeys };
}

/**
 * One object is passed along and updated: first filled by `settleUnsyncedWork`, then corrected by
 * `closeDatabase`, and last read by `sendCopy`.
 */
interface UnsyncedWork {
  isCopyEligible: boolean;
  mayHoldWork: boolean;
  /** What is queued, for support. */
  summary: string;
}

async function settleUnsyncedWork(
  { options, background, scope }: SignOutPlan,
  parkedRead: Map<string, ParkedCount>,
  isSignedInAccount: boolean,
): Promise<UnsyncedWork | null> {
  const nothing: UnsyncedWork = { isCopyEligible: false, mayHoldWork: false, summary: '' };
  if (options.serverAccountDeleted) {
    // A last push is tried, but its failure can't hold up the sign-out of an account that the
    // server has already deleted.
    await syncService.syncBeforeLogout().catch(() => undefined);
    if (!options.thisAccountOnly) await showDroppedDataNoticesBeforeTeardown(true, background, 'signOut');
    // Without `sendFirst`, or for an account that isn't the signed-in one, no copy is wanted, and
    // its absence won't count as proof.
    if (!options.sendFirst || !isSignedInAccount) return nothing;
    for (const { key } of background) parkedRead.set(key, await readParkedPendingCount(key));
    return readUnsyncedWork();
  }
  if (options.keepIdentitySession) {
    log.info('signOutAccount: support-session teardown — no push (the session was read-only)');
    return nothing;
  }
  const requireReauthentication = () =>
    accountStore('auth').getState().requireReauthentication({ userChoseSignIn: true });
  // Pushes what is waiting and lets the user stop; a false answer becomes the null that ends the
  // sign-out.
  const mayGoOn = await guardTeardownPush('signOutAccount', background, 'signOut', {
    parkedRead,
    requireReauthentication,
    hasNoDatabase: !databaseService.isReady() && !(await hasDataOfOpenAccount(scope)),
  });
  return mayGoOn ? readUnsyncedWork() : null;
}

/** A first download may have failed. */
async function hasDataOfOpenAccount(scope: SignOutPlan['scope']): Promise<boolean> {
  const open = scope.find(({ accountKey }) => accountKey === getAccountKey());
  // An open account that is missing from the scope counts as having data: in doubt, the guard must
  // not be told that there is nothing to lose.
  return open === undefined || hasLocalDataToLose(open.accountKey, open.row.env);
}

async function readUnsyncedWork(): Promise<UnsyncedWork> {
  // Read after the push, so that only what is still left counts. The summary is made only when
  // there may be work.
  const mayHoldWork = await currentAccountMayHoldUnsyncedWork();
  return { isCopyEligible: true, mayHoldWork, summary: mayHoldWork ? await summarizeQueuedOperations() : '' };
}

/** While the database can still tell them. Unfinished notes stay: the person may come back to them. */
export async function forgetSubmittedNotes(): Promise<void> {
  try {
    await sessionService('sessionNotePersister').clearSubmittedDrafts();
  } catch (error) {
    log.warn('account teardown: removing the drafts of submitted notes failed', error);
  }
}

/** Also before a disconnect. */
export async function stopAccountServices(waitsForSync = false): Promise<void> {
  try {
    sessionService('onlineValidationStatusService').stop();
  } catch (error) {
    log.warn('account teardown: stopping the validation polling failed', error);
  }
  // The wait has to begin before `reset`, but is awaited only after it and after the flags are
  // invalidated. It is limited to SETTLE_TIMEOUT_MS, ten seconds.
  const settled = waitsForSync ? syncService.waitForSyncSettled(SETTLE_TIMEOUT_MS) : undefined;
  try {
    syncService.reset();
  } catch (error) {
    log.warn('account teardown: resetting sync failed', error);
  }
  invalidateServerFeatureFlags();
  await settled;
}

/** Work that came in since the last look is noted while the database is still open. */
async function closeDatabase(unsynced: UnsyncedWork): Promise<boolean> {
  const whileOpen = async () => {
    // Work already noted keeps its summary; the second look matters only when the first found
    // nothing.
    if (unsynced.mayHoldWork || !(await currentAccountMayHoldUnsyncedWork())) return;
    unsynced.mayHoldWork = true;
    unsynced.summary = await summarizeQueuedOperations();
  };
  try {
    // When no copy may count as proof, the database closes without the last look.
    await databaseService.close(unsynced.isCopyEligible ? { whileOpen } : {});
    return true;
  } catch (error) {
    log.warn('signOutEnv: db close failed', error);
    return false;
  }
}

async function sendCopy(
  { options }: SignOutPlan,
  { isCopyEligible, mayHoldWork, summary }: UnsyncedWork,
  isClosed: boolean,
): Promise<FirstCopyState> {
  // Asked separately from `isClosed`, since `close` can return without an error while the database
  // still reports itself ready.
  const isStillOpen = databaseService.isReady();
  const isDeletedButOpen = Boolean(options.serverAccountDeleted && options.sendFirst && isStillOpen);
  // A failed close counts even without known work, as the last look may not have happened.
  // Eligible, no work, close failed: wanted, and answered with 'not-sent' below. Not eligible and
  // no work: 'not-needed', whether or not the close failed.
  const isWanted = mayHoldWork || (isCopyEligible && (!isClosed || isDeletedButOpen));
  if (!isWanted) return { status: 'not-needed' };
  const purpose = options.serverAccountDeleted ? 'delete-account' : 'sign-out-anyway';
  // A file still in use is not copied. 'not-sent' tells the caller that there is no proof, unlike
  // 'not-needed'.
  if (!isClosed || isStillOpen) {
    log.note(`signOutAccount (${purpose}): the database did not close — no copy sent, it is kept`);
    return { status: 'not-sent' };
  }
  return sendFirstCopy(summary, COPY_TIMEOUT_MS, purpose);
}

async function forgetSignedInPerson(keepsIdentity: boolean): Promise<void> {
  const { AUTH_TOKEN, DATABASE_KEY, REFRESH_TOKEN, USER_EMAIL, USER_ID } = STORAGE_KEYS;
  const tokens = keepsIdentity ? [] : [AUTH_TOKEN, REFRESH_TOKEN];
  // A slot that can't be removed rejects the whole sign-out, whereas a failure to clear the
  // provider's credentials below is only logged. The database key goes even when the identity
  // stays; `KeySlots` can put it back if it was read beforehand.
  for (const key of [DATABASE_KEY, USER_ID, USER_EMAIL, ...tokens]) await secureStorage.remove(key);
  await preferencesStorage.removeAsync(USER_EMAIL);
  // With the identity kept, the tokens and the provider's credentials remain for the session that
  // goes on.
  if (keepsIdentity) return;
  await auth0Service
    .clearCredentials()
    .catch((error: unknown) => log.warn('signOutAccount: clearing the credential slot failed', error));
}
