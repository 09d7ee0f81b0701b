// Signs a person out of their accounts on this device, or removes one account alone. A database goes only when it is proved
// free of unsynced work, or the user confirmed that the work may go; whatever stays keeps its key and its row, and the
// error at the end says so.
import type { DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { accountDataKeptError } from '../../../database/custody/custodyErrors';
import type { DiscardReason } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import {
  getAccountKey,
  registerDiscoveredEnvironment,
  setEnvironment,
} from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { authService } from '../../auth/authService';
import { syncService } from '../../sync/syncService';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import type { AuthFields } from '../accountStores';
import type { DiscoveredAccount } from '../records/accountLists';
import type { ParkedCount } from '../records/parkedPendingCounts';
import { plainEnvironment } from '../records/plainEnvironment';
import { noteGone } from '../records/whoIsHere';
import { wipeDeviceGate } from '../signIn/deviceGate';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../signIn/statePatches';
import { resetSupportAccounts } from '../support/resetSupportAccounts';
import { type FirstCopyState, isFirstCopyStillCurrent } from '../supportCopies/sendFirstCopy';
import { recordBiometricClear, settleBiometricClear } from './biometricClear';
import { keysOutsideTeardownProof, provenByParkedRead } from './cleanProofs';
import { closeAndCopy, closeDatabase, stopForSignOut } from './closeAccount';
import { confirmParkedWork, readParkedCounts } from './confirmParkedWork';
import { deleteDatabases, type ResetOutcome, resetEnvsUnderProof } from './deleteDatabases';
import { showDroppedDataNoticesBeforeTeardown } from './droppedDataNotices';
import { endOpenSignIn, endSignInOf, forgetLastAccount } from './endSignIn';
import { forgetPerson } from './forgetPerson';
import { guardTeardownPush, resumeSync } from './guardTeardownPush';
import { planSignOut, type SignOutOptions, type SignOutPlan } from './planSignOut';
import { SIGNED_OUT_FIELDS } from './signedOutFields';
import { whatStayed } from './whatStayed';

const { DISCOVERED_ENV, ENVIRONMENT } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** False when the user stopped it. Rejects before anything was deleted, or afterwards to say what stayed. */
export const signOutAccount: (account: DiscoveredAccount, options?: SignOutOptions) => Promise<boolean> =
  withLazyBusyHold((holdBusy, account: DiscoveredAccount, options: SignOutOptions = {}) => {
    let hasBegun = false;
    const begin = () => {
      hasBegun = true;
      holdBusy();
    };
    const signOut = () =>
      runSignOut(begin, account, options).catch((error: unknown) => {
        if (hasBegun) leaveClosedDatabase(errorMessage(error));
        throw error;
      });
    return options.lifecycleHeld ? signOut() : withAccountLifecycle(signOut);
  });

async function runSignOut(
  begin: () => void,
  account: DiscoveredAccount,
  options: SignOutOptions,
): Promise<boolean> {
  const plan = await planSignOut(account, options);
  const { openRow, keepsIdentity, owner, envKeys } = plan;
  const openKey = getAccountKey();
  const parkedRead = new Map<string, ParkedCount>();
  if (!(await settleUnsentWork(plan, parkedRead))) return false;
  const biometricKeys = keepsIdentity ? [] : await recordOrGoOn(plan);

  begin();
  const copy = openRow ? await closeOpenAccount(plan) : NO_COPY;
  if (openRow) await endOpenSignIn(keepsIdentity);
  if (!keepsIdentity) noteGone(owner);

  const isCopyCurrent = await isFirstCopyStillCurrent(copy);
  const isProven = (accountKey: string) =>
    (accountKey === openKey && isCopyCurrent) || provenByParkedRead(parkedRead, accountKey);
  const deletion = await deleteDatabases(envKeys, () => resetDatabases(plan, isProven));
  await settleBiometricClear(biometricKeys, deletion, (guard) => authService.disableBiometric(guard));

  // The row of an account that is removed alone goes in any case: whoever removes it deletes what is left.
  const kept = options.thisAccountOnly ? [] : deletion.kept;
  const { rowsLeft, failure } = await forgetPerson(plan, account, kept);
  if (openRow) await showSignedOut(plan, rowsLeft);
  else if (!keepsIdentity) await leaveAccountList(plan);
  if (options.keepIdentitySession) return true;

  const isDeleted = options.serverAccountDeleted;
  const isUnproven = isDeleted ? deletion.refused.includes(plan.keyOf(account)) : kept.includes(openKey);
  const message = whatStayed(isDeleted ? 'deleted' : openRow ? 'signedOut' : 'otherSignedOut', {
    ...deletion,
    kept,
    listsCorrupt: plan.listsCorrupt,
    isCopyMissing: !isCopyCurrent && isUnproven,
  });
  if (message) throw accountDataKeptError(message);
  const lastFailure = failure ?? deletion.failure;
  if (lastFailure && isDeleted) throw lastFailure.error;
  return true;
}

const NO_COPY: FirstCopyState = { status: 'not-needed' };

// --- Ask and push ---------------------------------------------------------------------------------

/** False when the user stopped it. */
async function settleUnsentWork(plan: SignOutPlan, parkedRead: Map<string, ParkedCount>): Promise<boolean> {
  const { options, openRow, parked } = plan;
  if (options.serverAccountDeleted) {
    if (openRow) await syncService.syncBeforeLogout().catch(() => undefined);
    if (!options.thisAccountOnly) {
      await showDroppedDataNoticesBeforeTeardown(Boolean(openRow), parked, 'signOut');
    }
    if (options.sendFirst) await readParkedCounts(parked, parkedRead);
    return true;
  }
  if (!openRow) return confirmParkedWork(parked, 'signOut', { parkedRead });
  if (options.keepIdentitySession) {
    log.info('signOutAccount: the end of a support session — no push (the session was read-only)');
    return true;
  }
  return guardTeardownPush('signOutAccount', parked, 'signOut', {
    parkedRead,
    requireReauthentication: () =>
      accountParts.auth.getState().requireReauthentication({ userChoseSignIn: true }),
  });
}

/** An account that stays open after all goes on syncing. */
async function recordOrGoOn(plan: SignOutPlan): Promise<string[]> {
  try {
    return await recordBiometricClear(plan, Boolean(plan.openRow));
  } catch (error) {
    if (plan.openRow) resumeSync();
    throw error;
  }
}

// --- Stop, close, copy, delete --------------------------------------------------------------------

async function closeOpenAccount({ options }: SignOutPlan): Promise<FirstCopyState> {
  await stopForSignOut(options.keepIdentitySession);
  const isCopied = options.serverAccountDeleted ? options.sendFirst : !options.keepIdentitySession;
  if (isCopied) return closeAndCopy(options.serverAccountDeleted ? 'delete-account' : 'sign-out-anyway');
  await closeDatabase();
  return NO_COPY;
}

async function resetDatabases(
  { options, accounts, envKeys }: SignOutPlan,
  isProven: (accountKey: string) => boolean,
): Promise<ResetOutcome> {
  if (options.keepIdentitySession) return { kept: await resetSupportAccounts(envKeys), refused: [] };
  const reason: DiscardReason = options.serverAccountDeleted ? 'account-deleted' : 'sign-out-confirmed';
  // What the server has taken away could never be sent.
  const needsProof = !options.serverAccountDeleted || options.sendFirst;
  const proofs = accounts.map((account) => ({ ...account, proven: isProven(account.accountKey) }));
  const unproven = needsProof ? keysOutsideTeardownProof(proofs, envKeys) : new Set<string>();
  return resetEnvsUnderProof(envKeys, unproven, reason);
}

// --- Where it ends --------------------------------------------------------------------------------

async function showSignedOut(
  { keepsIdentity, hasOtherAccounts, options }: SignOutPlan,
  [next]: readonly DiscoveredAccount[],
): Promise<void> {
  await forgetLastAccount();
  // With a session that stays, the next start would go on in that environment without saying whose account it is.
  if (next) await preselect(plainEnvironment(next.env), !keepsIdentity);
  const hasLeftDevice = !hasOtherAccounts && !options.keepIdentitySession;
  accountParts.auth.setState({
    ...SIGNED_OUT_FIELDS,
    ...(hasLeftDevice && (await closeDeviceToOthers())),
  });
}

/** Somebody signs out who has signed in, and has no account open. */
async function leaveAccountList({ owner }: SignOutPlan): Promise<void> {
  const { getState, setState } = accountParts.auth;
  const { isAuthenticated } = getState();
  const hasEnded = await endSignInOf(owner, isAuthenticated);
  if (hasEnded && !isAuthenticated) setState({ ...SIGNED_OUT_FIELDS, ...(await closeDeviceToOthers()) });
}

/**
 * The accounts that are left are other people's: with nobody signed in, each would open to whoever is there, or knows the
 * PIN of the person who has left.
 */
async function closeDeviceToOthers(): Promise<Partial<AuthFields>> {
  await wipeDeviceGate('sign-out').catch(() => undefined);
  return { isSignInOwed: true, isPinEnabled: false };
}

/** Makes the environment of the next account active. */
async function preselect(environment: DiscoveredEnv, isForNextStart: boolean): Promise<void> {
  try {
    const environmentKey = registerDiscoveredEnvironment(environment);
    setEnvironment(environmentKey);
    if (!isForNextStart) return;
    await preferencesStorage.setStringAsync(ENVIRONMENT, environmentKey);
    await preferencesStorage.setObjectAsync(DISCOVERED_ENV, environment);
  } catch {
    await forgetLastAccount();
  }
}

/** A sign-out that stopped half-way: the account opens, or is downloaded again, after a sign-in. */
function leaveClosedDatabase(error: string): void {
  const { getState, setState } = accountParts.auth;
  if (getState().isAuthenticated && !databaseService.isReady()) {
    setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, error });
  }
}
