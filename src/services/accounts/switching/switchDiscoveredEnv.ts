// Switches to another stored account. An account of the person in the credential slot opens at once; another person's opens
// only through the identity provider's sign-in, and a slot that fell to somebody else is cleared when the switch fails.
import {
  type AccountKey,
  accountKeyFor,
  environmentKeyFor,
  legacyEnvKeyFor,
  ostrelHostOf,
} from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, getConfig, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { loadAccountCredentials, stashAccountCredentials } from '../../auth/credentials/accountCredentials';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { slotHolderEmail } from '../../auth/identity/slotIdentity';
import { auth0Service } from '../../auth/provider/auth0Service';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import { accountKeyOfEntry, type DiscoveredAccount } from '../records/accountLists';
import { currentWipeGeneration, wipedSince } from '../records/accountMarks';
import { REMOVED_ACCESS } from '../records/removedAccess';
import { clearSlot, refreshOutgoingStash, restoreCredentialSlot } from '../selection/credentialSlot';
import { selectDiscoveredEnv } from '../selection/selectDiscoveredEnv';
import { classifyInitialSyncFailure } from '../signIn/initialSyncFailures';
import { isUserCancelled } from '../signIn/signInFailures';
import { loadStoredAccounts, persistDiscoveredEnvs } from '../signIn/storedAccounts';

/**
 * What one switch knows from its start, handed from step to step. `stored` and `row` are a
 * snapshot; after a sign-in the list is read anew by `readAccountsNotWiped`.
 */
interface Switch {
  accountKey: AccountKey;
  /**
   * Wipe generation at the moment of the request. `wipedSince` compares against it, at the start
   * and again after the sign-in.
   */
  askedAt: number;
  /** Not when a signed-out user signs in again from the picker, whose row then shows the progress. */
  showsSwitching: boolean;
  stored: readonly DiscoveredAccount[];
  row: DiscoveredAccount;
  /** E-mail of the account's owner; may be empty. */
  ownerEmail: string;
}

/**
 * The account that was open when the switch began. It is noted before anything changes, because a
 * failed switch has to hand the slot back to it.
 */
interface OpenAccount {
  accountKey: AccountKey;
  /** Normalised. */
  email: string;
}

const log = logger.child('AuthStore');

/** Resolves after failures too: the store shows them. */
export function switchDiscoveredEnv(
  accountKey: AccountKey,
  { forceReauth = false }: { forceReauth?: boolean } = {},
): Promise<void> {
  // Taken before queueing for the lifecycle, so that a wipe during the wait is noticed by
  // `runSwitch`.
  const askedAt = currentWipeGeneration();
  return withAccountLifecycle(() => runSwitch(accountKey, forceReauth, askedAt));
}

/**
 * Goes from the cheapest answer to the most expensive: refuse a wiped account, stop at an unknown
 * or already open one, open with a credential at hand, and only then ask the person to sign in.
 */
async function runSwitch(accountKey: AccountKey, forceReauth: boolean, askedAt: number): Promise<void> {
  const auth = accountParts.auth;
  if (wipedSince(accountKey, askedAt)) {
    log.info('switchDiscoveredEnv: the account was wiped while the switch waited; refusing it');
    auth.setState({ isSwitchingEnv: false, envManagerMode: null, error: REMOVED_ACCESS });
    return;
  }
  const { isAuthenticated, userEmail } = auth.getState();
  // True only for `forceReauth` without a session. A forced switch while somebody is signed in
  // still shows the switching state, and still stops below if the account is open already.
  const isSignedOutReauth = forceReauth && !isAuthenticated;
  const showsSwitching = !isSignedOutReauth;
  const open = isAuthenticated ? { accountKey: getAccountKey(), email: normalizeEmail(userEmail) } : null;
  auth.setState({ isSwitchingEnv: showsSwitching, envManagerMode: null });

  // A failed read is treated like an empty list, so it ends in the "Environment not found" message
  // below instead of a rejection.
  const stored = await loadStoredAccounts().catch((error: unknown) => {
    log.warn('switchDiscoveredEnv: the stored accounts could not be read', error);
    return [];
  });
  const row = stored.find((entry) => accountKeyOfEntry(entry) === accountKey);
  if (!row) {
    endSwitch();
    auth.setState({
      error: 'Environment not found. Please sign out and sign in again.',
      ...(showsSwitching && { envManagerMode: 'switch' as const }),
    });
    return;
  }
  // A signed-out user may pick the very account that was open last; the check is skipped for them,
  // or their sign-in would never start.
  if (!isSignedOutReauth && isOpenAlready(row)) {
    log.info('switchDiscoveredEnv: already signed in to this account — nothing to switch');
    endSwitch();
    auth.setState({ envManagerMode: null });
    return;
  }
  // A row without an address falls back to the last stored user e-mail. If that is missing too,
  // the empty string leads to `no-identity-on-row` below.
  const ownerEmail = row.authEmail || (await secureStorage.get(STORAGE_KEYS.USER_EMAIL)) || '';
  const target: Switch = { accountKey, askedAt, showsSwitching, stored, row, ownerEmail };
  // `forced` skips the look for a stored credential altogether, with its side effects: no outgoing
  // stash is refreshed and none is copied.
  const reauthReason = forceReauth ? 'forced' : await whySignInIsNeeded(target);
  if (reauthReason) {
    log.info(`switchDiscoveredEnv: re-auth required for ${row.env.name} (${reauthReason})`);
    await signInAndOpen(target, open);
    return;
  }
  // The selection shows its own failure.
  await openAccount(target, ownerEmail).catch(() => undefined);
  // Reached after a failed selection as well, since the rejection is swallowed above.
  endSwitch();
}

/**
 * The environment may be known under its current or its legacy key, so either counts. Name, host
 * and user must all agree: the same environment opened by another person is a different account.
 */
function isOpenAlready({ env, authEmail }: DiscoveredAccount): boolean {
  const host = ostrelHostOf(env);
  const { userEmail } = accountParts.auth.getState();
  return (
    [environmentKeyFor(env), legacyEnvKeyFor(env)].includes(getEnvironmentName()) &&
    host !== '' &&
    host === ostrelHostOf({ ...env, ostrelUrl: getConfig().apiBaseUrl }) &&
    userEmail === authEmail
  );
}

/** Null when the account can be opened with the session that is there. */
async function whySignInIsNeeded(target: Switch): Promise<string | null> {
  const { ownerEmail, stored } = target;
  const owner = normalizeEmail(ownerEmail);
  // The person whose credential is in the slot now, which needn't be the owner of the account to
  // open.
  const holder = await slotHolderEmail();
  // The same person needs neither a stash nor a re-pointing. The test for a non-empty owner keeps
  // an empty address from matching an empty slot.
  if (owner && holder === owner) return null;
  // Somebody else is in the slot and may be about to leave it, so their stash is brought up to
  // date first.
  if (holder) await refreshOutgoingStash(stored);
  if (!owner) return 'no-identity-on-row';
  const { userEmail } = accountParts.auth.getState();
  if (!normalizeEmail(userEmail || (await secureStorage.get(STORAGE_KEYS.USER_EMAIL)))) {
    return 'nobody-signed-in';
  }
  // Looked up before the slot is tested, so a credential found at a sibling account is copied even
  // when the answer is `slot-not-repointable`. Example: the slot holds A, the row belongs to B and
  // B has a stash; if the slot can be re-pointed the result is null and B's account opens without
  // a sign-in.
  const hasStash = await findUsableStash(target, owner);
  if (!auth0Service.canRepointCredentialSlot()) return 'slot-not-repointable';
  return hasStash ? null : 'no-usable-credential';
}

/** A credential of the same person from another account is copied to this one. */
async function findUsableStash({ row, ownerEmail, stored }: Switch, owner: string): Promise<boolean> {
  const targetKey = accountKeyFor(row.env, ownerEmail);
  // The account's own credential comes first; the siblings are searched only without one, and the
  // first usable credential ends the search.
  if (await loadAccountCredentials(targetKey)) return true;
  for (const other of stored) {
    if (normalizeEmail(other.authEmail) !== owner) continue;
    const credentials = await loadAccountCredentials(accountKeyOfEntry(other));
    if (!credentials) continue;
    log.info("switchDiscoveredEnv: reusing this identity's credentials from another env — no re-login");
    await stashAccountCredentials(targetKey, credentials).catch((error: unknown) =>
      log.warn('switchDiscoveredEnv: could not copy the credential', error),
    );
    return true;
  }
  return false;
}

/**
 * The two flags tell the `catch` how far it got. Cancelled at the sign-in page: neither is set and
 * the slot is left alone. Wrong person: `hasSignedIn` alone, so the slot goes back to the open
 * account or is cleared. Failure while opening: both are set, and the slot is handed back only if
 * an account was open before.
 */
async function signInAndOpen(target: Switch, open: OpenAccount | null): Promise<void> {
  let hasSignedIn = false;
  let hasSelected = false;
  try {
    const credentials = await signInForSwitch(target);
    hasSignedIn = true;
    const signer = credentials.email ?? '';
    // Before anything is stored, so a sign-in by the wrong person leaves no trace in stashes or
    // rows.
    assertExpectedSigner(target, signer);
    const stored = await readAccountsNotWiped(target);
    await stashForSigner(target, stored, credentials, signer);
    // Writes the signer's address into the chosen row only; this is how a row without an owner
    // gets one. The other rows are passed on unchanged.
    await persistDiscoveredEnvs(
      stored.map((entry) =>
        accountKeyOfEntry(entry) === target.accountKey ? { ...entry, authEmail: signer } : entry,
      ),
      stored,
    );
    accountParts.envPicker.getState().setSyncProgress(target.accountKey, { phase: 'idle' });
    // Set before the call, not after it: a failure inside `openAccount` must already count as one
    // of the selection, whose own message is then shown.
    hasSelected = true;
    await openAccount(target, signer);
    endSwitch();
  } catch (error) {
    // Whoever signed in for their own account stays, for the next try to open it.
    if (hasSignedIn && open) await releaseSlotFor(open);
    else if (hasSignedIn && !hasSelected) await clearSlot('a refused switch');
    showFailedSwitch(target, error, hasSelected);
  }
}

/** Nothing is opened yet while the person types: the switch says that it waits for them. */
async function signInForSwitch({ row, showsSwitching }: Switch): ReturnType<typeof auth0Service.login> {
  const auth = accountParts.auth;
  if (showsSwitching) auth.setState({ authenticating: true });
  try {
    return await auth0Service.login(row.authEmail ? { loginHint: row.authEmail } : {});
  } finally {
    // In a `finally`, so that a cancelled or failed login doesn't leave the store waiting for the
    // person.
    if (showsSwitching) auth.setState({ authenticating: false });
  }
}

function assertExpectedSigner({ row, ownerEmail, accountKey, askedAt }: Switch, signer: string): void {
  if (!signer) throw new Error('Could not determine the account identity. Please try again.');
  const expected = row.authEmail || ownerEmail;
  // Compared in normalised form, while the message shows the address as stored. With no expected
  // address at all, whoever signs in is accepted.
  if (expected && normalizeEmail(expected) !== normalizeEmail(signer)) {
    throw new Error(`That account belongs to ${expected}. Sign in as ${expected} to open it.`);
  }
  // Last check before storing: the account may have been wiped while the sign-in page was open.
  if (wipedSince(accountKey, askedAt)) throw new Error(REMOVED_ACCESS);
}

/** Read again: the sign-in may have taken long. */
async function readAccountsNotWiped({ accountKey, askedAt }: Switch): Promise<DiscoveredAccount[]> {
  // Accounts wiped since the request are dropped, so they get neither a fresh stash nor a place in
  // the list that is saved afterwards.
  const stored = (await loadStoredAccounts()).filter(
    (entry) => !wipedSince(accountKeyOfEntry(entry), askedAt),
  );
  if (!stored.some((entry) => accountKeyOfEntry(entry) === accountKey)) throw new Error(REMOVED_ACCESS);
  return stored;
}

async function stashForSigner(
  { row }: Switch,
  stored: readonly DiscoveredAccount[],
  credentials: Parameters<typeof stashAccountCredentials>[1],
  signer: string,
): Promise<void> {
  // Built from the signer's address, so it can differ from the key that the row had before it knew
  // its owner.
  const ownKey = accountKeyFor(row.env, signer);
  // Not caught, unlike the copies for the siblings: without a credential of its own the account
  // can't be opened later, so the switch fails here.
  await stashAccountCredentials(ownKey, credentials);
  for (const entry of stored) {
    const key = accountKeyOfEntry(entry);
    if (key === ownKey || normalizeEmail(entry.authEmail) !== normalizeEmail(signer)) continue;
    await stashAccountCredentials(key, credentials).catch((error: unknown) =>
      log.warn('switchDiscoveredEnv: re-stashing a sibling env failed (continuing):', error),
    );
  }
}

function showFailedSwitch({ showsSwitching }: Switch, error: unknown, hasSelected: boolean): void {
  const isCancelled = isUserCancelled(error);
  log.warn('switchDiscoveredEnv: re-auth failed', error, ...(isCancelled ? [BREADCRUMB_ONLY] : []));
  const auth = accountParts.auth;
  const fallback = 'Could not switch to that account. Please try again.';
  // Once the selection has begun, the message that it left in the store is preferred to a general
  // one.
  const shown = hasSelected ? auth.getState().error : null;
  endSwitch();
  auth.setState({
    error: isCancelled ? null : (shown ?? classifyInitialSyncFailure(error, fallback).message),
    ...(showsSwitching && !auth.getState().isSignInOwed && { envManagerMode: 'switch' as const }),
  });
}

/** The open account goes on with its owner's session, or with none. */
async function releaseSlotFor({ accountKey, email }: OpenAccount): Promise<void> {
  // An error is logged and not passed on, because `showFailedSwitch` has to run after this in any
  // case.
  try {
    await restoreCredentialSlot(accountKey, email);
  } catch (error) {
    log.warn('switchDiscoveredEnv: the credential slot could not be handed back', error);
  }
}

function openAccount({ row, askedAt }: Switch, ownerEmail: string): Promise<void> {
  // `lifecycleHeld` tells the selection that `switchDiscoveredEnv` already holds the lifecycle.
  // `askedAt` goes along, so a wipe is still judged from the moment of the request.
  return selectDiscoveredEnv(row.env, ownerEmail, { lifecycleHeld: true, askedAt });
}

/**
 * Leaves `envManagerMode` and `error` alone; each caller sets those to suit its own ending.
 */
function endSwitch(): void {
  accountParts.auth.setState({ isSwitchingEnv: false, isFastEnvSwitch: false });
}
