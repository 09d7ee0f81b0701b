// Removes one account's data because the organisation asks for it. A plain wipe waits for everything that has not reached
// the server, or may belong to somebody else; only a forced one does not.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { claimAccountForTeardown } from '../../../database/custody/accountLocks';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey } from '../../../ground/environment/environments';
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import {
  drainCommands,
  runRefusingDataWrites,
  runWithAdmissionClosed,
  snapshotPendingCommands,
} from '../../../ground/platform/commandGate';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { readBiometricHolder } from '../../auth/unlock/biometricEnrolment';
import { abortClientInitialSync } from '../../sync/initial/runClientInitialSync';
import { accountParts } from '../accountParts';
import { signOutAccount } from '../leaving/signOutAccount';
import { markAccountRemoved } from '../markAccountRemoved';
import { accountKeyOfEntry, type DiscoveredAccount, entryOwnerEmail } from '../records/accountLists';
import { isAccountFrozen } from '../records/frozenAccounts';
import { ACCOUNT_REMOVED_MESSAGE, REMOVED_ACCESS_MESSAGE } from '../records/removedAccess';
import { recordRemovedAccessNotice, rememberSignedInIdentity } from '../records/removedAccessNotices';
import { supportSessionId } from '../records/supportSession';
import { unsyncedCountForAccount } from './accountFiles';
import { readCompletedJobs } from './completedJobs';
import { completeWipe, isMixedSharedSlotError, recordBiometricClearOwed } from './completeWipe';
import {
  type DeviceJob,
  type DeviceJobResult,
  deferred,
  failed,
  parseJobPayload,
  SUCCEEDED,
} from './DeviceJob';
import { identityEndingWith, listedAccountsStrict } from './listedAccounts';
import { recordOwedWipe } from './owedWipes';
import { namesAnIdentity, WIPE_SIGN_OUT } from './settleOwedWipe';

const DRAIN_TIMEOUT_MS = 15_000;
const { BIOMETRIC_ACCOUNT, BIOMETRIC_OWNER, USER_EMAIL } = STORAGE_KEYS;

const WAITING_FOR_UPLOAD = deferred('Waiting for unsynced changes to upload');

interface Wipe {
  accountKey: string;
  jobId: string;
  isForced: boolean;
  isOpen: boolean;
  listed: readonly DiscoveredAccount[];
  /** The account's row; it may be missing. */
  entry: DiscoveredAccount | undefined;
  /** Lower-case e-mail, or empty. */
  owner: string;
}

/** Runs as a wipe step of the account lifecycle. */
export async function runWipeJob(job: DeviceJob): Promise<DeviceJobResult> {
  const payload = parseJobPayload(job);
  if (!payload) return failed('wipe-profile-data payload was not valid JSON', { retryable: false });
  if ((await readCompletedJobs()).includes(job.jobId)) return SUCCEEDED;
  const { accountKey, jobId } = job;
  if (!accountKey) return failed('wipe-profile-data lease carried no accountKey', { retryable: false });
  if (!namesAnIdentity(accountKey)) {
    return failed('wipe-profile-data target names no account identity', { retryable: false });
  }
  if (supportSessionId()) {
    return failed('waiting for the support session on the device to end', { retryable: true });
  }
  const listed = await listedAccountsStrict();
  const entry = listed.find((other) => accountKeyOfEntry(other) === accountKey);
  const wipe: Wipe = {
    accountKey,
    jobId,
    isForced: payload.force === true,
    isOpen: accountKey === getAccountKey(),
    listed,
    entry,
    owner: entry ? entryOwnerEmail(entry) : '',
  };
  if (wipe.isForced) await recordForcedWipe(wipe);
  const releaseClaim = claimAccountForTeardown(accountKey, { closeOthers: wipe.isForced });
  try {
    if (wipe.isOpen && (await mayHoldUnsyncedWork(wipe))) return WAITING_FOR_UPLOAD;
    return await (wipe.isOpen ? wipeOpenAccount(wipe) : wipeAccount(wipe));
  } finally {
    releaseClaim();
  }
}

/** An app that stops from here on finishes the wipe at its next start. */
async function recordForcedWipe({ accountKey, jobId, isOpen, owner }: Wipe): Promise<void> {
  const isHeld = isOpen || (await readBiometricHolder()).account === accountKey;
  await recordOwedWipe({
    accountKey,
    jobId,
    forced: true,
    ...(isHeld && { heldBiometricKey: true }),
    ...(owner && { who: hashedIdentity(owner) }),
  });
  await recordRemovedAccessNotice(accountKey, { identity: owner, revoked: isAccountFrozen(accountKey) });
}

async function mayHoldUnsyncedWork({ entry, isForced, accountKey }: Wipe): Promise<boolean> {
  return Boolean(entry) && !isForced && (await unsyncedCountForAccount(accountKey)) !== 0;
}

/** Lets saves under way finish, and none begin. */
function wipeOpenAccount(wipe: Wipe): Promise<DeviceJobResult> {
  return runWithAdmissionClosed(async () => {
    if (!(await drainCommands(DRAIN_TIMEOUT_MS))) {
      if (!wipe.isForced) return deferred('Waiting for a change on the open account to finish saving');
      snapshotPendingCommands();
    }
    return runRefusingDataWrites(async () => {
      await databaseService.settleQueuedWrites();
      // Writes that were queued while the first ones settled.
      await databaseService.settleQueuedWrites();
      return wipeAccount(wipe);
    });
  });
}

async function wipeAccount(wipe: Wipe): Promise<DeviceJobResult> {
  const { accountKey, jobId, isForced, isOpen, listed, entry, owner } = wipe;
  const obstacle = await findObstacle(wipe);
  if (obstacle) return obstacle;

  if (isOpen) await rememberBiometricOwner();
  const isBiometricHeld = await mayBiometricOpen(wipe);
  await recordOwedWipe({
    accountKey,
    jobId,
    endedIdentity: identityEndingWith(accountKey, listed),
    ...(isBiometricHeld && { heldBiometricKey: true }),
    ...(isForced && { forced: true }),
    // An app that ends once the account's row is gone could tell nobody's wipe to the server.
    ...(owner && { who: hashedIdentity(owner) }),
  });
  if (isBiometricHeld) await recordBiometricClearOwed(accountKey);

  const revoked = isAccountFrozen(accountKey);
  await markAccountRemoved(accountKey);
  await recordRemovedAccessNotice(accountKey, { identity: owner, revoked });
  if (isOpen) {
    await rememberSignedInIdentity(owner);
    await abortClientInitialSync();
  }
  if (entry) await signOutRemovedAccount(entry, isOpen, revoked);
  try {
    return (await completeWipe(accountKey, jobId))
      ? SUCCEEDED
      : failed('the account database is still on the device', { retryable: true });
  } catch (error) {
    if (!isMixedSharedSlotError(error)) throw error;
    return deferred('Waiting for a shared browser slot to show whose data it holds');
  }
}

async function findObstacle(wipe: Wipe): Promise<DeviceJobResult | null> {
  const { accountKey, isForced, isOpen, listed, entry } = wipe;
  if (await mayHoldUnsyncedWork(wipe)) return WAITING_FOR_UPLOAD;
  if (!isForced) {
    if (listed.some((other) => other !== entry)) {
      if (await orYes(() => accountParts.sessionNotePersister.untaggedDraftsMayBelongTo(accountKey))) {
        return deferred('Waiting for an older note draft to be finished');
      }
      if (await orYes(() => accountParts.needsStopwatchOwnerCheck(accountKey))) {
        return deferred('Waiting for an older timer to be matched to its account');
      }
    }
    if (await databaseService.isAccountOpenElsewhere(accountKey)) {
      return deferred('Waiting for the account to close in another window');
    }
  }
  if (!entry && isOpen && databaseService.isReady()) {
    return failed('waiting for the device to list its open account', { retryable: true });
  }
  return null;
}

/** Whose credential it is must be known after the account's e-mail is gone. */
async function rememberBiometricOwner(): Promise<void> {
  if (await preferencesStorage.earlyGetString(BIOMETRIC_OWNER)) return;
  const email = normalizeEmail(await secureStorage.get(USER_EMAIL));
  if (email) await preferencesStorage.setStringAsync(BIOMETRIC_OWNER, email);
}

async function mayBiometricOpen({ accountKey, isOpen, owner }: Wipe): Promise<boolean> {
  if (isOpen) return true;
  const account = await preferencesStorage.earlyGetString(BIOMETRIC_ACCOUNT);
  if (account) return account === accountKey;
  if (!owner) return false;
  const recorded = await preferencesStorage.earlyGetString(BIOMETRIC_OWNER);
  const holder = normalizeEmail(recorded || (await secureStorage.getStrict(USER_EMAIL)));
  return !holder || holder === owner;
}

async function signOutRemovedAccount(
  entry: DiscoveredAccount,
  wasOpen: boolean,
  revoked: boolean,
): Promise<void> {
  await signOutAccount(entry, WIPE_SIGN_OUT);
  const auth = accountParts.auth;
  if (!wasOpen || auth.getState().isAuthenticated) return;
  auth.setState({ error: revoked ? REMOVED_ACCESS_MESSAGE : ACCOUNT_REMOVED_MESSAGE });
}

async function orYes(question: () => boolean | Promise<boolean>): Promise<boolean> {
  try {
    return await question();
  } catch {
    return true;
  }
}
