// Forgets the accounts of a person whose databases were deleted, or are kept on purpose: what was not submitted, stashed
// credentials, and the rows of what is gone. A step that fails never stops the others.
import type { AccountKey } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';
import { removeAccountCredentials } from '../../auth/credentials/accountCredentials';
import {
  resumeCredentialStashSync,
  suppressCredentialStashSync,
} from '../../auth/credentials/credentialStashSync';
import { accountParts } from '../accountParts';
import type { DiscoveredAccount } from '../records/accountLists';
import {
  loadStoredAccountsStrict,
  persistDiscoveredEnvs,
  persistHiddenAccounts,
} from '../signIn/storedAccounts';
import { forgetSupportOnlyIdentity } from '../support/supportOnlyIdentities';
import type { Deletion } from './deleteDatabases';
import type { SignOutPlan } from './planSignOut';

export interface ForgottenPerson {
  /** The accounts that the device still shows. */
  rowsLeft: DiscoveredAccount[];
  /** The last step that failed. */
  failure: Deletion['failure'];
}

const log = logger.child('AuthStore');

/** `kept` are the keys of which data stays: their accounts keep their rows. */
export async function forgetPerson(
  plan: SignOutPlan,
  account: DiscoveredAccount,
  kept: readonly string[],
): Promise<ForgottenPerson> {
  const { options, accounts, accountKeys, owner } = plan;
  let failure: Deletion['failure'] = null;
  /** Goes on after a failure, which is remembered. */
  const attempt = async (what: string, step: () => Promise<unknown>) => {
    try {
      await step();
    } catch (error) {
      log.warn(`signOutAccount: ${what} failed`, error);
      failure = { error };
    }
  };
  const staying = new Set(
    accounts
      .filter(({ accountKey, serverKey }) => kept.includes(accountKey) || kept.includes(serverKey))
      .map(({ accountKey }) => accountKey),
  );
  const goes = (row: DiscoveredAccount) => plan.isInScope(row) && !staying.has(plan.keyOf(row));

  // After a sign-out the person may come back to the notes they were writing; a wipe clears them itself.
  if (options.serverAccountDeleted && !options.thisAccountOnly) {
    const gone = accountKeys.filter((key) => !staying.has(key));
    for (const key of gone) await attempt('removing what was not submitted', () => removeUnsubmitted(key));
  }
  suppressCredentialStashSync(owner);
  for (const accountKey of accountKeys) {
    await attempt('removing a stashed credential', () => removeAccountCredentials(accountKey));
  }
  const hiddenLeft = plan.hidden.filter((row) => !goes(row));
  if (hiddenLeft.length < plan.hidden.length) {
    await attempt('update HIDDEN_ACCOUNTS', () => persistHiddenAccounts(hiddenLeft));
  }
  let rowsLeft: DiscoveredAccount[] = [];
  await attempt('update DISCOVERED_ENVS_FULL', async () => {
    const stored = await loadStoredAccountsStrict();
    rowsLeft = stored.filter((row) => !goes(row) || !accountKeys.includes(plan.keyOf(row)));
    const accountKey = plan.keyOf(account);
    const isMissing = !rowsLeft.some((row) => plan.keyOf(row) === accountKey);
    if (options.serverAccountDeleted && options.sendFirst && staying.has(accountKey) && isMissing) {
      rowsLeft.push(account);
    }
    await persistDiscoveredEnvs(rowsLeft, stored);
  });

  if (plan.hasOtherAccounts) resumeCredentialStashSync(owner);
  else await forgetSupportOnlyIdentity(owner);
  accountParts.supportSession.getState().invalidateEligibility();
  return { rowsLeft, failure };
}

async function removeUnsubmitted(accountKey: AccountKey): Promise<void> {
  await accountParts.sessionNotePersister.clearDraftsForAccount(accountKey, {});
  await accountParts.removeAccountStopwatches(accountKey, {});
}
