// Removes a wiped account for good: its data, then the credentials that nobody else needs. What could not be removed keeps
// the wipe owed, with the keys that it needs.
import { ACCOUNT_KEY_SEP } from '../../../config/environmentKeys';
import { clearActiveAccount, getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { removeAccountCredentials } from '../../auth/credentials/accountCredentials';
import {
  credentialOpensKeptFile,
  markBiometricClearOwed,
  settleBiometricClearOwed,
} from '../../auth/unlock/biometricClearOwed';
import { biometricService, type ClearGuard } from '../../auth/unlock/biometricService';
import { markAccountRemoved } from '../markAccountRemoved';
import { waitForCredentialWrites } from '../records/accountMarks';
import { unfreezeAccounts } from '../records/frozenAccounts';
import { recordLaunchActiveEnv } from '../signIn/launchEnvironment';
import { accountFilesExist } from './accountFiles';
import { clearEndedIdentity } from './clearEndedIdentity';
import { rememberCompletedJobs } from './completedJobs';
import { deleteAccountData } from './deleteAccountData';
import { isUnfinished, type OwedWipeRecord, owedWipes, recordOwedWipe } from './owedWipes';
import { reportMixedSlotOnce } from './wipeReports';

/** Tells the server of the jobs; false when it does not know of all of them. */
export type WipeReporter = (jobIds: readonly string[]) => Promise<boolean>;

const log = logger.child('DeviceJobs');

/** False when files of the account are still on the device: the wipe stays owed. */
export async function completeWipe(
  accountKey: string,
  jobId: string,
  reporter?: WipeReporter,
): Promise<boolean> {
  if (!accountKey.includes(ACCOUNT_KEY_SEP)) {
    throw new Error('an account key without an identity cannot be wiped on its own');
  }
  try {
    return await removeForGood(accountKey, jobId, reporter);
  } finally {
    if (accountKey === getAccountKey()) leaveRemovedAccount();
  }
}

/** A PIN entered from now on leads to the accounts that are left: it would ask for the removed one for ever. */
function leaveRemovedAccount(): void {
  clearActiveAccount();
  recordLaunchActiveEnv(null);
}

async function removeForGood(accountKey: string, jobId: string, reporter?: WipeReporter): Promise<boolean> {
  await waitForCredentialWrites();
  const records = (await owedWipes.read()).filter((record) => record.accountKey === accountKey);
  const endedIdentities = [...new Set(records.flatMap(({ endedIdentity }) => endedIdentity || []))];
  const isBiometricHeld = records.some(({ heldBiometricKey }) => heldBiometricKey);
  if (isBiometricHeld) await recordBiometricClearOwed(accountKey);

  const clearSignIns = async (options?: { keepBiometric: boolean }) => {
    for (const email of endedIdentities) await clearEndedIdentity(email, options);
  };
  let isDeleted: boolean;
  try {
    isDeleted = await deleteAccountData(
      accountKey,
      records.some(({ forced }) => forced),
    );
  } catch (error) {
    if (isMixedSharedSlotError(error)) await reportMixedSlotOnce(accountKey, jobId);
    await clearSignIns({ keepBiometric: true }).catch((failure: unknown) =>
      log.warn(
        'remote wipe: clearing the ended sign-in after a failed delete failed (retried with the wipe)',
        errorMessage(failure),
      ),
    );
    throw error;
  }
  await removeAccountCredentials(accountKey);
  if (!isDeleted || (await accountFilesExist(accountKey))) {
    await recordOwedWipe({ accountKey, jobId });
    await clearSignIns({ keepBiometric: true });
    return false;
  }
  await clearSignIns();
  if (isBiometricHeld) {
    await clearBiometricForAccount(accountKey);
    await settleBiometricClearOwed([accountKey], [], (guard) => clearBiometricForAccount(accountKey, guard));
  }
  const jobIds = [...new Set([...records.filter(isUnfinished).map((record) => record.jobId), jobId])];
  await settleRecords(accountKey, jobIds, reporter ? await reporter(jobIds) : true);
  await unfreezeAccounts([accountKey]).catch(() => undefined);
  await markAccountRemoved(accountKey);
  return true;
}

/** Clears the device's biometric credential when it is the account's, unless it still opens a kept database file. */
function clearBiometricForAccount(accountKey: string, alsoWhen: ClearGuard = () => true): Promise<boolean> {
  return biometricService.clearCredentials(async (holder) => {
    if (holder.account && holder.account !== accountKey) return false;
    return (await alsoWhen(holder)) && !(await credentialOpensKeptFile());
  });
}

/** Before anything is deleted: a credential that may open the account's data must not be forgotten. */
export async function recordBiometricClearOwed(accountKey: string): Promise<void> {
  try {
    await markBiometricClearOwed([accountKey]);
  } catch {
    throw new Error('could not record which files the biometric credential opens; the wipe stays owed');
  }
}

export function isMixedSharedSlotError(error: unknown): boolean {
  return (error as { brevanMixedSharedSlot?: unknown } | null | undefined)?.brevanMixedSharedSlot === true;
}

function settleRecords(accountKey: string, jobIds: readonly string[], isReported: boolean): Promise<unknown> {
  return owedWipes.change(async (records) => {
    await rememberCompletedJobs(jobIds.filter(Boolean));
    return records.flatMap((record) => {
      if (record.accountKey !== accountKey) return record;
      return isReported || !record.jobId || !record.who ? [] : reportOnly(record);
    });
  });
}

const reportOnly = ({ accountKey, jobId, who }: OwedWipeRecord): OwedWipeRecord => ({
  accountKey,
  jobId,
  who,
  reportOwed: true,
});
