// Signs a person out of their accounts on this device, or removes one account alone. A database goes only when it is proved
// free of unsynced work, or the user confirmed that the work may go; whatever stays keeps its key and its row, and the
// error at the end says so.
import type { DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { withLazyBusyHold } from '../../../database/base/busyHolds';
import { accountDataKeptError } from '../../../database/custody/custodyErrors';
import {
  ACCOUNT_DELETED_COPY_UNCONFIRMED_MESSAGE,
  ACCOUNT_DELETED_LIST_UNREADABLE_MESSAGE,
  ACCOUNT_DELETED_REMOVAL_INCOMPLETE_MESSAGE,
  ACCOUNT_LIST_UNREADABLE_MESSAGE,
  REMOVAL_INCOMPLETE_MESSAGE,
  SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE,
  SIGNED_OUT_COPY_NOT_SENT_MESSAGE,
  SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE,
  SIGNED_OUT_UNSYNCED_KEPT_MESSAGE,
  UNSYNCED_DATA_KEPT_MESSAGE,
} from '../../../database/custody/custodyMessages';
import { databaseService } from '../../../database/databaseService';
import {
  getAccountKey,
  registerDiscoveredEnvironment,
  setEnvironment,
} from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { withAccountLifecycle } from '../accountLifecycle';
import { type AuthFields, accountStore } from '../accountStores';
import type { DiscoveredAccount } from '../records/accountLists';
import {
  PARKED_COUNT_UNKNOWN,
  type ParkedCount,
  readParkedPendingCount,
} from '../records/parkedPendingCounts';
import { plainEnvironment } from '../records/plainEnvironment';
import { noteGone } from '../records/whoIsHere';
import { wipeDeviceGate } from '../signIn/deviceGate';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../signIn/statePatches';
import { type ClosedAccount, closeOpenAccount } from './closeOpenAccount';
import { showDroppedDataNoticesBeforeTeardown } from './droppedDataNotices';
import { endSessionOf } from './endSessionOf';
import { planSignOut, type SignOutOptions, type SignOutPlan } from './planSignOut';
import {
  markBackgroundBiometricClear,
  type Removal,
  removeSignedOutAccounts,
} from './removeSignedOutAccounts';
import { SIGNED_OUT_FIELDS } from './signedOutFields';
import { confirmKeepUnsyncedAccount } from './teardownDialogs';

const { ACTIVE_ACCOUNT_KEY, DISCOVERED_ENV, ENVIRONMENT } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/** False when the user stopped it. Rejects before anything was deleted, or afterwards to say what stayed. */
export const signOutAccount: (account: DiscoveredAccount, options?: SignOutOptions) => Promise<boolean> =
  withLazyBusyHold((holdBusy, account: DiscoveredAccount, options: SignOutOptions = {}) => {
    let hasBegun = false;
    const beginTeardown = () => {
      hasBegun = true;
      holdBusy();
    };
    const signOut = () =>
      runSignOut(beginTeardown, account, options).catch((error: unknown) => {
        if (hasBegun) leaveClosedDatabase(errorMessage(error));
        throw error;
      });
    return options.lifecycleHeld ? signOut() : withAccountLifecycle(signOut);
  });

/** A teardown that stopped half-way: the account opens, or is downloaded again, after a sign-in. */
function leaveClosedDatabase(error: string): void {
  const { getState, setState } = accountStore('auth');
  if (getState().isAuthenticated && !databaseService.isReady()) {
    setState({ ...DROP_TO_LOGIN_PRESERVING_DATA, error });
  }
}

async function runSignOut(
  beginTeardown: () => void,
  account: DiscoveredAccount,
  options: SignOutOptions,
): Promise<boolean> {
  const plan = await planSignOut(account, options);
  const parkedRead = new Map<string, ParkedCount>();
  const openKey = getAccountKey();
  let closed: ClosedAccount | null;
  if (plan.isOpenInScope) {
    const isSignedInAccount = plan.keyOf(account) === openKey;
    closed = await closeOpenAccount(plan, parkedRead, isSignedInAccount, beginTeardown);
  } else {
    closed = await prepareBackgroundSignOut(plan, parkedRead);
    beginTeardown();
  }
  if (!closed) return false;

  if (!plan.keepsIdentity) noteGone(plan.owner);
  const removal = await removeSignedOutAccounts(plan, account, closed, parkedRead, openKey);
  if (plan.isOpenInScope) await showSignedOut(plan, removal.rowsLeft);
  else if (!plan.keepsIdentity) await leaveAccountList(plan);
  if (options.keepIdentitySession) return true;
  throwWhatStayed(plan, removal, closed, openKey, plan.keyOf(account));
  return true;
}

/** Nothing has to be closed; the user decides about changes that the accounts hold since they were closed. */
async function prepareBackgroundSignOut(
  plan: SignOutPlan,
  parkedRead: Map<string, ParkedCount>,
): Promise<ClosedAccount | null> {
  const { options, background } = plan;
  if (options.sendFirst) {
    for (const { key } of background) parkedRead.set(key, await readParkedPendingCount(key));
  }
  if (!options.serverAccountDeleted && !(await confirmParkedWork(plan, parkedRead))) return null;
  if (!(options.serverAccountDeleted && options.thisAccountOnly)) {
    await showDroppedDataNoticesBeforeTeardown(false, background, 'signOut');
  }
  const biometricKeys = await markBackgroundBiometricClear(plan);
  return { copy: { status: 'not-needed' }, isCopyEligible: false, biometricKeys };
}

async function confirmParkedWork(
  { background }: SignOutPlan,
  parkedRead: Map<string, ParkedCount>,
): Promise<boolean> {
  for (const { key } of background) parkedRead.set(key, await readParkedPendingCount(key));
  const unclear = background.find(({ key }) => parkedRead.get(key) === PARKED_COUNT_UNKNOWN);
  if (unclear) {
    throw new Error(
      `Sign out didn't complete — we couldn't check whether ${unclear.label} has changes waiting to sync. Switch to it, let it sync, then try again.`,
    );
  }
  for (const { key, label } of background) {
    const count = parkedRead.get(key);
    if (typeof count === 'number' && count > 0 && !(await confirmKeepUnsyncedAccount(label, count)))
      return false;
  }
  return true;
}

async function showSignedOut(
  { keepsIdentity, hasOtherAccounts, options }: SignOutPlan,
  [next]: readonly DiscoveredAccount[],
): Promise<void> {
  // With a session that stays, the next start would go on in that environment without saying whose account it is.
  const isStored = next ? await preselect(plainEnvironment(next.env), !keepsIdentity) : false;
  if (!isStored) {
    await preferencesStorage.removeAsync(ENVIRONMENT);
    await preferencesStorage.removeAsync(DISCOVERED_ENV);
  }
  await preferencesStorage.removeAsync(ACTIVE_ACCOUNT_KEY);
  const hasLeftDevice = !hasOtherAccounts && !options.keepIdentitySession;
  accountStore('auth').setState({
    ...SIGNED_OUT_FIELDS,
    ...(hasLeftDevice && (await closeDeviceToOthers())),
  });
}

/** Somebody signs out who has signed in, and has no account open. */
async function leaveAccountList({ owner }: SignOutPlan): Promise<void> {
  const { getState, setState } = accountStore('auth');
  const { isAuthenticated } = getState();
  const hasEnded = await endSessionOf(owner, isAuthenticated);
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

/** Makes the environment of the next account active; true when the next start finds it, too. */
async function preselect(environment: DiscoveredEnv, isForNextStart: boolean): Promise<boolean> {
  try {
    const environmentKey = registerDiscoveredEnvironment(environment);
    setEnvironment(environmentKey);
    if (!isForNextStart) return false;
    await preferencesStorage.setStringAsync(ENVIRONMENT, environmentKey);
    await preferencesStorage.setObjectAsync(DISCOVERED_ENV, environment);
    return true;
  } catch {
    return false;
  }
}

function throwWhatStayed(
  { options, isListUnread, isOpenInScope }: SignOutPlan,
  { kept, refused, rowsStay, isCopyCurrent, failure }: Removal,
  { isCopyEligible }: ClosedAccount,
  openKey: string,
  accountKey: string,
): void {
  if (isListUnread) {
    log.warn(
      'signOutAccount: an account list could not be read — the files of the accounts it names are kept',
    );
    if (options.serverAccountDeleted) throw accountDataKeptError(ACCOUNT_DELETED_LIST_UNREADABLE_MESSAGE);
    throw accountDataKeptError(
      isOpenInScope ? SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE : ACCOUNT_LIST_UNREADABLE_MESSAGE,
    );
  }
  if (rowsStay) {
    log.warn(
      `signOutAccount: ${kept.length} account database(s) kept on the device — their rows and keys stay`,
    );
    if (options.serverAccountDeleted) {
      const isCopyMissing = isCopyEligible && !isCopyCurrent && refused.includes(accountKey);
      throw accountDataKeptError(
        isCopyMissing ? ACCOUNT_DELETED_COPY_UNCONFIRMED_MESSAGE : ACCOUNT_DELETED_REMOVAL_INCOMPLETE_MESSAGE,
      );
    }
    if (!isCopyCurrent && isOpenInScope && kept.includes(openKey)) {
      throw accountDataKeptError(SIGNED_OUT_COPY_NOT_SENT_MESSAGE);
    }
    if (kept.every((key) => refused.includes(key))) {
      throw accountDataKeptError(
        isOpenInScope ? SIGNED_OUT_UNSYNCED_KEPT_MESSAGE : UNSYNCED_DATA_KEPT_MESSAGE,
      );
    }
    throw accountDataKeptError(
      isOpenInScope ? SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE : REMOVAL_INCOMPLETE_MESSAGE,
    );
  }
  if (failure && options.serverAccountDeleted) throw failure.error;
}
