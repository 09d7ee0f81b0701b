// Asks which environments a signed-in person may open, and adds them to the accounts that the picker shows. Accounts of
// that person that were put away come back; one that a remote wipe removed meanwhile doesn't.

import { type AccountKey, accountKeyFor, type DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { isClientInitialSyncEnabled } from '../../../database/files/isClientInitialSyncEnabled';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { NEAR_DUPLICATE_ACCOUNT_MESSAGE } from '../../../services/accounts/leaving/leavingDialogs';
import { reconcileLegacySessionAccounts } from '../../../services/accounts/leftovers/reconcileLegacySessionAccounts';
import {
  UNREADABLE_DEVICE_MESSAGE,
  UNVERIFIABLE_IDENTITY_MESSAGE,
} from '../../../services/accounts/opening/accountMessages';
import { readmitAccounts } from '../../../services/accounts/readmitAccounts';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  entryOwnerEmail,
} from '../../../services/accounts/records/accountLists';
import { currentWipeGeneration, wipedSince } from '../../../services/accounts/records/accountMarks';
import { lacksSecurityGate } from '../../../services/accounts/signIn/deviceGate';
import { deviceHasAnyRecordedName } from '../../../services/accounts/signIn/deviceIdentities';
import { startEnvInitialSync } from '../../../services/accounts/signIn/startEnvInitialSync';
import {
  loadHiddenAccountsStrict,
  loadStoredAccountsStrict,
  persistDiscoveredEnvs,
  persistHiddenAccounts,
  repopulateEnvPicker,
} from '../../../services/accounts/signIn/storedAccounts';
import {
  noEnvironmentMessage,
  reportNoVerifiedEmail,
  VerifyEmailError,
  verifyEmailTargetOf,
} from '../../../services/accounts/signIn/verifyEmail';
import { releaseSupportResidue } from '../../../services/accounts/support/supportResidue';
import { stashAccountCredentials } from '../../../services/auth/credentials/accountCredentials';
import { resumeCredentialStashSync } from '../../../services/auth/credentials/credentialStashSync';
import type { SessionCredentials } from '../../../services/auth/credentials/SessionCredentials';
import { envDiscoveryService } from '../../../services/auth/discovery/envDiscoveryService';
import { findAccountOwnedByOther } from '../../../services/auth/identity/accountOwners';
import { identityEmailOf } from '../../../services/auth/identity/identityEmailOf';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { initialSyncService } from '../../../services/sync/initial/initialSyncService';
import type { AuthStore, PresentEnvsOptions } from '../AuthState';
import { useEnvPickerStore } from '../useEnvPickerStore';

type Credentials = SessionCredentials | null | undefined;

const log = logger.child('AuthStore');

/**
 * Resolves to true once the accounts are stored, and to false when there are no environments or a
 * key collides; the reason is then in the store. A failed discovery and an identity that can't be
 * verified reject instead, so a caller has to handle both ways.
 */
export async function discoverAndPresentEnvs(
  store: AuthStore,
  accessToken: string,
  credentials?: Credentials,
  options: PresentEnvsOptions = {},
): Promise<boolean> {
  // askedAt marks the point after which a wipe counts against this sign-in. A caller that waited
  // for the provider's window passes the earlier value; the default is now.
  const { askedAt = currentWipeGeneration(), justSignedUp = false, lifecycleHeld } = options;
  const signer = identityEmailOf(accessToken, credentials);
  // Comes before any change of state, so a refused nameless sign-in leaves the store as it was. On
  // a device without recorded names it may go on.
  if (!signer && (await deviceHasAnyRecordedName())) throw new Error(UNVERIFIABLE_IDENTITY_MESSAGE);

  const needsSecuritySetup = await lacksSecurityGate();
  if (needsSecuritySetup) {
    log.info(
      'discoverAndPresentEnvs: no security method on this device — choosing one while the DBs download',
    );
  }
  // Kept so that a failure or refusal below can put the earlier name back, because the next step
  // already shows the new one.
  const { userEmail: earlierEmail } = store.getState();
  store.setState({
    discoveringEnvs: true,
    authenticating: false,
    needsSecuritySetup,
    pendingAccountSelection: true,
    userEmail: signer || earlierEmail,
    // Another person's practitioner id must not reach the accounts of this one.
    ...(signer && normalizeEmail(signer) !== normalizeEmail(earlierEmail) && { userId: null }),
  });
  // Environments found during a device switch are used as they are. Only otherwise is the server
  // asked, and only then can the catch below run.
  const environments =
    options.prefetchedEnvs ??
    (await discover(store, accessToken, signer).catch((error: unknown) => {
      store.setState({ discoveringEnvs: false, userEmail: earlierEmail });
      reportNoVerifiedEmail(error, 'loginWithAuth0', credentials?.idToken);
      // An unverified address is turned into its own error type, by which loginWithAuth0 decides
      // whether the session must survive the failure.
      const target = verifyEmailTargetOf(error, credentials?.idToken, justSignedUp);
      throw target ? new VerifyEmailError(target) : error;
    }));
  // The collision check runs only when there are environments, as without them there are no keys
  // to compare.
  const refusal =
    environments.length === 0
      ? noEnvironmentRefusal(credentials, justSignedUp)
      : await findCollision(signer, environments, options.priorUserEmail);
  if (refusal) {
    // The refusal is spread last and brings the message, and for an empty list also the address to
    // verify, if there is one.
    store.setState({ isLoading: false, discoveringEnvs: false, userEmail: earlierEmail, ...refusal });
    return false;
  }

  // Stored only now that every refusal is behind. A nameless signer writes nothing, so an empty
  // text never replaces a stored name.
  if (signer) await secureStorage.set(STORAGE_KEYS.USER_EMAIL, signer);
  resumeCredentialStashSync(signer);
  const add = () => addAccounts(environments, signer, credentials, askedAt);
  // A caller that already runs inside the account lifecycle says so and the work is done directly;
  // anybody else enters it here, so that the lists aren't changed by two steps at once.
  await (lifecycleHeld ? add() : withAccountLifecycle(add));
  // Starts after the accounts are stored, one download for each environment, and isn't awaited:
  // the sign-in finishes while they run.
  if (!isClientInitialSyncEnabled()) {
    for (const env of environments) startEnvInitialSync(env, signer, 'login');
  }
  store.setState({ isLoading: false, discoveringEnvs: false });
  return true;
}

/** The picker shows each environment as it arrives. */
function discover(store: AuthStore, accessToken: string, signer: string): Promise<DiscoveredEnv[]> {
  return envDiscoveryService.discoverStreaming(accessToken, (env) => {
    // isLoading ends with the first arrival, so the picker can be used while discoveringEnvs still
    // says that more may come.
    useEnvPickerStore.getState().appendDiscoveredEnv({ env, authEmail: signer });
    store.setState({ isLoading: false });
  });
}

function noEnvironmentRefusal(credentials: Credentials, justSignedUp: boolean) {
  const { message, verifyEmailFor } = noEnvironmentMessage(credentials?.idToken, justSignedUp);
  return { error: message, verifyEmailFor };
}

/** Two addresses that differ only in their punctuation would share one account on this device. */
async function findCollision(
  signer: string,
  environments: readonly DiscoveredEnv[],
  priorUserEmail: string | null | undefined,
): Promise<{ error: string } | null> {
  let error: string;
  try {
    const keys = environments.map((env) => accountKeyFor(env, signer));
    // Undefined and null differ here. Undefined leaves the option out, so the check goes by its
    // own default; null is passed on and says that there was no earlier owner, as after a device
    // switch.
    const options = priorUserEmail === undefined ? {} : { singleLoginOwner: priorUserEmail };
    if (!(await findAccountOwnedByOther(signer, keys, options))) return null;
    log.note('discoverAndPresentEnvs: refusing a sign-in whose account key collides with a stored one');
    // Both ways of failing set the message and then share the repopulation below, which takes the
    // streamed entries out of the picker again.
    error = NEAR_DUPLICATE_ACCOUNT_MESSAGE;
  } catch (failure) {
    log.note(
      'discoverAndPresentEnvs: could not read the account lists to check for a key collision',
      failure,
    );
    error = UNREADABLE_DEVICE_MESSAGE;
  }
  // What arrived early doesn't belong there.
  await repopulateEnvPicker('discoverAndPresentEnvs');
  return { error };
}

async function addAccounts(
  environments: readonly DiscoveredEnv[],
  signer: string,
  credentials: Credentials,
  askedAt: number,
): Promise<void> {
  // Judged for each account, so a wipe of one doesn't keep the others of the same person from
  // being added.
  const isAdmitted = (entry: DiscoveredAccount) => !wipedSince(accountKeyOfEntry(entry), askedAt);
  const discovered = environments.map((env) => ({ env, authEmail: signer })).filter(isAdmitted);
  // Keyed by account, so each appears once. Setting a key again replaces the entry but keeps its
  // first place in the order.
  const accounts = new Map<AccountKey, DiscoveredAccount>();
  const put = (entry: DiscoveredAccount) => accounts.set(accountKeyOfEntry(entry), entry);

  // A list that can't be read must not be replaced by what was found now.
  const hidden = await loadHiddenAccountsStrict();
  // Both strict reads come before any write, and a failure in either rejects the whole step with
  // the stored lists untouched.
  const stored = await loadStoredAccountsStrict();
  const isSigners = (entry: DiscoveredAccount) => entryOwnerEmail(entry) === normalizeEmail(signer);
  const returning = hidden.filter(isSigners);
  // The order decides who wins: a returning entry replaces a stored one, and what the server just
  // named replaces both. Stored A and B with newly discovered A and C give the new A, then B, then
  // C.
  for (const entry of stored) put(entry);
  for (const entry of returning) put(entry);
  for (const entry of discovered) put(entry);
  // Filtered once more because stored and returning entries may have been wiped since askedAt too,
  // not just the discovered ones.
  const merged = await reconcileLegacySessionAccounts([...accounts.values()].filter(isAdmitted));

  // From here on only what the server named now is readmitted and given credentials. Stored and
  // returning accounts that it didn't name stay listed but get neither.
  const discoveredKeys = discovered.map(accountKeyOfEntry);
  readmitAccounts(discoveredKeys);
  await releaseSupportResidue(discoveredKeys);
  // The adoption is optional: its failure is logged, and the accounts are stored all the same.
  await initialSyncService.adoptBareLegacyDbForDiscovered().catch((error: unknown) => {
    log.warn('discoverAndPresentEnvs: bare legacy adoption failed (continuing):', error);
  });
  await persistDiscoveredEnvs(merged, stored);
  // Shrinks the hidden list only after the shown list is written. In the reverse order, a failure
  // in between would leave the returning accounts in neither.
  if (returning.length > 0) {
    await persistHiddenAccounts(hidden.filter((entry) => !isSigners(entry)));
    log.info(`discoverAndPresentEnvs: recovered ${returning.length} hidden account(s) for this identity`);
  }
  if (!credentials) return;
  // Each account gets its own copy of the credentials. One failed copy is logged and the loop goes
  // on, since the accounts are already stored.
  for (const key of discoveredKeys) {
    await stashAccountCredentials(key, credentials).catch((error: unknown) => {
      log.warn('discoverAndPresentEnvs: stash creds failed', error);
    });
  }
}
