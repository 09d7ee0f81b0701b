// Finishes wipes that an earlier run or another window left unfinished: before the account could be opened again, at
// start-up, and with the polls.
import { ACCOUNT_KEY_SEP } from '../../../config/environmentKeys';
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { isEarlierStepUnfinished, runLifecycleStep, withAccountLifecycle } from '../accountLifecycle';
import { signOutAccount } from '../leaving/signOutAccount';
import { markAccountRemoved } from '../markAccountRemoved';
import { accountKeyOfEntry, entryOwnerEmail } from '../records/accountLists';
import { currentWipeGeneration, isAccountRemoved, wipedSince } from '../records/accountMarks';
import { isAccountFrozen } from '../records/frozenAccounts';
import { REMOVED_ACCESS } from '../records/removedAccess';
import { recordRemovedAccessNotice } from '../records/removedAccessNotices';
import { supportSessionId } from '../records/supportSession';
import { completeWipe, isMixedSharedSlotError } from './completeWipe';
import { identityEndingWith, listedAccountsStrict } from './listedAccounts';
import { findOwedWipe, isUnfinished, type OwedWipeRecord, owedWipes, recordOwedWipe } from './owedWipes';
import { reportWipedJobs, wipeReportContext } from './wipeReports';

const MIXED_SLOT_WIPE_KEPT =
  "This account was removed from this device, but its data may share browser storage with another account's, so it is kept here for now. Please contact support.";

/** Signing out a wiped account: the organisation took it, and only it. The caller holds the lifecycle. */
export const WIPE_SIGN_OUT = {
  serverAccountDeleted: true,
  thisAccountOnly: true,
  lifecycleHeld: true,
} as const;

const log = logger.child('DeviceJobs');

/**
 * To be called inside a lifecycle step before the account is opened. Rejects when the account was removed or could not be
 * removed yet; else gives a guard that throws once the account is wiped.
 */
export async function settleOwedWipeLocked(
  accountKey: string,
  generation: number = currentWipeGeneration(),
): Promise<() => void> {
  const assertNotWiped = () => {
    if (wipedSince(accountKey, generation)) throw new Error(REMOVED_ACCESS);
  };
  assertNotWiped();
  const owed = await findOwedWipe(accountKey);
  if (!owed) {
    if (isAccountRemoved(accountKey)) throw new Error(REMOVED_ACCESS);
    return assertNotWiped;
  }
  if (supportSessionId()) {
    throw new Error(
      'This account is waiting to be removed from the device; try again after the support session.',
    );
  }
  let isDone: boolean;
  try {
    isDone = await finishOneOwedWipe(owed);
  } catch (error) {
    throw isMixedSharedSlotError(error) ? new Error(MIXED_SLOT_WIPE_KEPT) : error;
  }
  throw new Error(
    isDone ? REMOVED_ACCESS : "This account's removed data could not be deleted yet; try again.",
  );
}

/** As `settleOwedWipeLocked`, in a lifecycle step of its own. For callers outside this program. */
export function settleOwedWipeBeforeOpen(accountKey: string): Promise<() => void> {
  const generation = currentWipeGeneration();
  return withAccountLifecycle(() => settleOwedWipeLocked(accountKey, generation));
}

/** Never rejects: what fails is tried again later. */
export async function finishOwedWipes(): Promise<void> {
  try {
    const owed = (await owedWipes.read()).filter(isUnfinished);
    if (supportSessionId()) return;
    for (const { accountKey } of owed) {
      await runLifecycleStep(() => finishWipeOf(accountKey), 'wipe').catch((error: unknown) =>
        log.note(
          'device-jobs: owed wipe cleanup failed for one account; retrying next time:',
          errorMessage(error),
        ),
      );
    }
  } catch (error) {
    log.note('device-jobs: owed wipe cleanup failed; retrying next time:', errorMessage(error));
  }
}

async function finishWipeOf(accountKey: string): Promise<void> {
  if (supportSessionId()) return;
  const owed = await findOwedWipe(accountKey);
  if (owed && !(await finishOneOwedWipe(owed))) {
    log.note('device-jobs: an owed wipe still left files; retrying next time');
  }
}

/** False when files of the account are still on the device. */
async function finishOneOwedWipe(record: OwedWipeRecord): Promise<boolean> {
  const { accountKey, jobId } = record;
  if (isEarlierStepUnfinished()) {
    throw new Error('waiting for an earlier account step to finish before removing this account');
  }
  const listed = await listedAccountsStrict();
  const entry = listed.find((other) => accountKeyOfEntry(other) === accountKey);
  const owner = entry ? entryOwnerEmail(entry) : '';
  const who = record.who ?? (owner ? hashedIdentity(owner) : undefined);
  if (who && !record.who) await recordOwedWipe({ accountKey, jobId, who });
  const context = await wipeReportContext(who);
  await markAccountRemoved(accountKey);
  const endedIdentity = identityEndingWith(accountKey, listed);
  if (endedIdentity) await recordEndedIdentity(accountKey, endedIdentity);
  if (entry) {
    if (record.forced) {
      await recordRemovedAccessNotice(accountKey, { identity: owner, revoked: isAccountFrozen(accountKey) });
    }
    await signOutAccount(entry, WIPE_SIGN_OUT);
  }
  return completeWipe(accountKey, jobId, (jobIds) => reportWipedJobs(context, accountKey, jobIds));
}

function recordEndedIdentity(accountKey: string, endedIdentity: string): Promise<unknown> {
  return owedWipes.change((records) =>
    records.map((record) => (record.accountKey === accountKey ? { ...record, endedIdentity } : record)),
  );
}

/** An account of nobody can't be told from its environment's data. */
export const namesAnIdentity = (accountKey: string): boolean => accountKey.includes(ACCOUNT_KEY_SEP);
