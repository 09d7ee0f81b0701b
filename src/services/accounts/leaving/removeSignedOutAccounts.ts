// Removes the data, credentials and rows of the accounts that are signed out. A step that fails never stops the others.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import type { DiscardReason } from '../../../database/custody/unsyncedWork';
import { markLegacyCopiesSignedOut } from '../../../database/files/legacyDatabaseDir';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { authService } from '../../auth/authService';
import { removeAccountCredentials } from '../../auth/credentials/accountCredentials';
import {
  resumeCredentialStashSync,
  suppressCredentialStashSync,
} from '../../auth/credentials/credentialStashSync';
import {
  type ClearCredential,
  finishOwedBiometricClear,
  markBiometricClearOwed,
  settleBiometricClearOwed,
} from '../../auth/unlock/biometricClearOwed';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import { accountStore } from '../accountStores';
import type { DiscoveredAccount } from '../records/accountLists';
import type { ParkedCount } from '../records/parkedPendingCounts';
import { sessionService } from '../sessionServices';
import {
  loadStoredAccountsStrict,
  persistDiscoveredEnvs,
  persistHiddenAccounts,
} from '../signIn/storedAccounts';
import { resetSupportAccounts } from '../support/resetSupportAccounts';
import { forgetSupportOnlyIdentity } from '../support/supportOnlyIdentities';
import { isFirstCopyStillCurrent } from '../supportCopies/sendFirstCopy';
import type { ClosedAccount } from './closeOpenAccount';
import type { ScopeRow, SignOutPlan } from './planSignOut';
import { type ResetOutcome, resetEnvsUnderProof } from './resetEnvsUnderProof';
import { keysOutsideTeardownProof, provenByParkedRead } from './teardownProofs';

export interface Removal extends ResetOutcome {
  /** Kept accounts keep their rows. */
  rowsStay: boolean;
  /** The copy that support got is still what is on disk. */
  isCopyCurrent: boolean;
  /** The last step that failed. */
  failure: { error: unknown } | null;
  /** The accounts that the device still shows. */
  rowsLeft: DiscoveredAccount[];
}

const log = logger.child('AuthStore');

/**
 * Handed over as a function, so the biometric helpers call it themselves and pass in their own
 * guard.
 */
const clearBiometric: ClearCredential = (guard) => authService.disableBiometric(guard);

/** Gives the keys of the recorded clear; empty when the biometric credential is none of the signed-out accounts'. */
export async function markBackgroundBiometricClear(plan: SignOutPlan): Promise<string[]> {
  // An identity that stays still uses the credential, and an unread list leaves open whose
  // accounts are in the scope. In both cases nothing is recorded and the credential stays.
  if (plan.keepsIdentity || plan.isListUnread) return [];
  let account: string | null;
  try {
    account = await preferencesStorage.earlyGetString(STORAGE_KEYS.BIOMETRIC_ACCOUNT);
  } catch (error) {
    log.warn("signOutAccount: the biometric credential's account could not be read — it is kept", error);
    return [];
  }
  if (!account || !plan.resetKeys.includes(account)) return [];
  // The credential's own account comes first and isn't repeated: account b with reset keys [a, b]
  // gives [b, a]. With reset keys [a, c] the check above has already returned an empty list.
  const keys = [...new Set([account, ...plan.resetKeys])];
  // Not caught here, unlike the failed read above: if the record can't be written, the caller gets
  // the error.
  await markBiometricClearOwed(keys);
  return keys;
}

export async function removeSignedOutAccounts(
  plan: SignOutPlan,
  account: DiscoveredAccount,
  closed: ClosedAccount,
  parkedRead: ReadonlyMap<string, ParkedCount>,
  openKey: AccountKey,
): Promise<Removal> {
  const { options, scope, owner, resetKeys } = plan;
  let failure: Removal['failure'] = null;
  /** Goes on after a failure, which is remembered. */
  const attempt = async (what: string, step: () => Promise<unknown>) => {
    // The error is logged and swallowed, so the next step runs. A later failure overwrites an
    // earlier one, and the caller finds the last in `failure`.
    try {
      await step();
    } catch (error) {
      log.warn(`signOutAccount: ${what} failed`, error);
      failure = { error };
    }
  };

  // Runs outside `attempt`: if this rejects, the removal ends before a database has been reset.
  await markLegacyCopiesSignedOut(resetKeys);
  // Asked before the reset, which changes what is on disk and so what the copy is compared with.
  const isCopyCurrent = await isFirstCopyStillCurrent(closed.copy);
  // Assumes that everything stayed until the reset says otherwise. If the reset throws, `kept`
  // still names all the reset keys, so the rows aren't dropped for data that may still be there.
  let reset: ResetOutcome = { kept: [...resetKeys], refused: [] };
  let isReset = false;
  await attempt('resetEnvs', async () => {
    // The open account counts as proved through its copy, which must still be current and, with
    // `sendFirst`, eligible too. Any account, the open one included, can also be proved by the
    // parked read.
    const isProven = ({ accountKey }: ScopeRow) =>
      (accountKey === openKey && isCopyCurrent && (closed.isCopyEligible || !options.sendFirst)) ||
      provenByParkedRead(parkedRead, accountKey);
    reset = await resetDatabases(plan, isProven);
    isReset = true;
  });
  const { kept } = reset;
  if (closed.biometricKeys.length > 0) {
    // A finished reset tells which keys really stayed, so the clear is settled against them. After
    // a reset that threw, `kept` is only the assumed full list and isn't passed on.
    if (isReset) await settleBiometricClearOwed(closed.biometricKeys, kept, clearBiometric);
    else await finishOwedBiometricClear(clearBiometric);
  }

  const rowsStay = kept.length > 0 && !options.thisAccountOnly;
  // Holds account keys, although `kept` may name a server key. If accounts A and B share server
  // key S and `kept` is [S], both stay, because either may have data under S. An account removed
  // alone leaves this set empty.
  const staying = new Set(
    scope
      .filter(
        ({ accountKey, serverKey }) => rowsStay && (kept.includes(accountKey) || kept.includes(serverKey)),
      )
      .map(({ accountKey }) => accountKey),
  );
  const goes = (row: DiscoveredAccount) => plan.isInScope(row) && !staying.has(plan.keyOf(row));

  // After a sign-out the person may come back to the notes they were writing; a wipe clears them itself.
  if (options.serverAccountDeleted && !options.thisAccountOnly) {
    // Accounts whose data stays keep their drafts and stopwatches too.
    const gone = scope.map(({ accountKey }) => accountKey).filter((key) => !staying.has(key));
    for (const key of gone) await attempt('removing what was not submitted', () => removeUnsubmitted(key));
  }
  // Must come before the credentials are removed, so that the sync doesn't stash them again
  // meanwhile. It is resumed at the end only if the person has other accounts here.
  suppressCredentialStashSync(owner);
  // Goes over the whole scope, also the accounts that stay: their data is kept, their stashed
  // credential isn't.
  for (const { accountKey } of scope) {
    await attempt('removing a stashed credential', () => removeAccountCredentials(accountKey));
  }
  const hiddenLeft = plan.hidden.filter((row) => !goes(row));
  // Writes only when a row drops out: of three hidden rows with one going, two are left and the
  // list is saved.
  if (hiddenLeft.length < plan.hidden.length) {
    await attempt('update HIDDEN_ACCOUNTS', () => persistHiddenAccounts(hiddenLeft));
  }
  let rowsLeft: DiscoveredAccount[] = [];
  await attempt('update DISCOVERED_ENVS_FULL', async () => {
    // Read again rather than taken from the plan, so rows stored since then aren't lost. If the
    // strict read throws, nothing is written and `rowsLeft` stays empty.
    const stored = await loadStoredAccountsStrict();
    const scopeKeys = scope.map(({ accountKey }) => accountKey);
    // A row goes only if its key was in the planned scope. One of the same person that was stored
    // later stays, since its database wasn't part of the reset.
    rowsLeft = stored.filter((row) => !goes(row) || !scopeKeys.includes(plan.keyOf(row)));
    const accountKey = plan.keyOf(account);
    const isMissing = !rowsLeft.some((row) => plan.keyOf(row) === accountKey);
    // Puts the row back when the account's data stayed but the stored list no longer has it;
    // otherwise the list would show nothing for that data.
    if (options.serverAccountDeleted && options.sendFirst && staying.has(accountKey) && isMissing) {
      rowsLeft.push(account);
    }
    await persistDiscoveredEnvs(rowsLeft, stored);
  });

  if (plan.hasOtherAccounts) resumeCredentialStashSync(owner);
  else await forgetSupportOnlyIdentity(owner);
  accountStore('supportSession').getState().invalidateEligibility();
  return { ...reset, rowsStay, isCopyCurrent, failure, rowsLeft };
}

/**
 * If clearing the drafts fails, the stopwatches of this account are left as well; the caller's
 * `attempt` then goes on with the next key.
 */
async function removeUnsubmitted(accountKey: AccountKey): Promise<void> {
  await sessionService('sessionNotePersister').clearDraftsForAccount(accountKey, {});
  await sessionService('removeAccountStopwatches')(accountKey, {});
}

async function resetDatabases(
  { options, scope, resetKeys }: SignOutPlan,
  isProven: (row: ScopeRow) => boolean,
): Promise<ResetOutcome> {
  const discard = discardReasonOf(options);
  // Proof is needed for a confirmed sign-out, and for a deleted account whose data support should
  // get first. A deleted account without `sendFirst` is discarded outright, and the end of a
  // support session has no discard reason, so it takes the last branch.
  if (discard && (!options.serverAccountDeleted || options.sendFirst)) {
    const proofs = scope.map((row) => ({ ...row, proven: isProven(row) }));
    return resetEnvsUnderProof(resetKeys, keysOutsideTeardownProof(proofs, resetKeys), discard);
  }
  const kept = discard
    ? await initialSyncService.resetEnvs(resetKeys, { discardUnsyncedWork: discard })
    : await resetSupportAccounts(resetKeys);
  // Neither of these resets reports refusals separately, so the list is empty even when `kept`
  // isn't.
  return { kept, refused: [] };
}

/** Null: only what is proved clean goes. */
function discardReasonOf(options: SignOutPlan['options']): DiscardReason | null {
  // Checked first, so a deleted account gives this reason even when the identity session is kept.
  if (options.serverAccountDeleted) return 'account-deleted';
  return options.keepIdentitySession ? null : 'sign-out-confirmed';
}
