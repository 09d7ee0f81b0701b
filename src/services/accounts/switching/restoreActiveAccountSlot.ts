// "Switch back": puts the open account's owner into a credential slot that holds somebody else. Without interaction nothing
// but a re-pointing is tried; with it the owner signs in again. Anybody else's sign-in ends.
import { ACCOUNT_KEY_SEP, type AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  aliasSupersededCredentials,
  stashAccountCredentials,
} from '../../auth/credentials/accountCredentials';
import { resumeCredentialStashSync } from '../../auth/credentials/credentialStashSync';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { credentialBelongsToAccount, ownerMatcherFor } from '../../auth/identity/accountOwners';
import { assertBearerMatchesSlot } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { normalizeEmail } from '../../auth/identity/normalizeEmail';
import { repointSlotToOpenAccount } from '../../auth/identity/repointSlotToOpenAccount';
import { readSlotIdentity, type SlotVerdict } from '../../auth/identity/slotIdentity';
import { auth0Service } from '../../auth/provider/auth0Service';
import { syncService } from '../../sync/syncService';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import { accountKeyOfEntry } from '../records/accountLists';
import { currentWipeGeneration, isAccountRemoved, wipedSince } from '../records/accountMarks';
import { supportSessionId } from '../records/supportSession';
import { accountRowIdentity, clearSlot } from '../selection/credentialSlot';
import { isUserCancelled } from '../signIn/signInFailures';
import { loadStoredAccounts } from '../signIn/storedAccounts';

/**
 * Goes in front of this module's log lines that name the operation, and tells
 * `repointSlotToOpenAccount` who is asking.
 */
const SITE = 'restoreActiveAccountSlot';
const SETTLE_TIMEOUT_MS = 10_000;

/**
 * `already` and `restored` both mean that the slot holds the open account's owner; `already` says
 * that nothing had to be re-pointed. `unavailable` carries a short code rather than a text for
 * people. `wrong-signer` is possible only after an interactive sign-in, and by then the slot has
 * been cleared again.
 */
export type ActiveSlotRestoration =
  | { status: 'already' | 'restored'; identity: string | null }
  | { status: 'unavailable'; reason: string }
  | { status: 'cancelled' }
  | { status: 'wrong-signer'; signer: string };

const log = logger.child('AuthStore');

/** Rejects only on an unexpected failure of the sign-in. */
export function restoreActiveAccountSlot({
  interactive = false,
}: {
  interactive?: boolean;
} = {}): Promise<ActiveSlotRestoration> {
  // Key and wipe generation are taken before the wait for the lifecycle. Read inside it, the
  // generation would already include a wipe that happened during the wait, and `findObstacle`
  // would miss it.
  const openKey = getAccountKey();
  const generation = currentWipeGeneration();
  return withAccountLifecycle(async () => {
    const obstacle = findObstacle(openKey, generation);
    if (obstacle) return unavailable(obstacle);
    const { userEmail } = accountParts.auth.getState();
    // An empty address becomes null here, so that `signInOwner` leaves out the login hint instead
    // of sending an empty one.
    const owner = normalizeEmail(await accountRowIdentity(openKey, userEmail)) || null;
    await syncService.waitForSyncSettled(SETTLE_TIMEOUT_MS);

    const slot = await repointSlotToOpenAccount(openKey, SITE);
    if (slot.kind === 'match' || slot.kind === 'repointed') {
      // A slot with the right person isn't enough, since the stored bearer may still come from
      // before. `missed` counts as success: the old bearer is gone by then and the next request
      // gets a new one. Only `foreign` turns the result into `slot-changed`.
      if ((await mintBearer(slot, openKey)) === 'foreign') return unavailable('slot-changed');
      startSync();
      return slot.kind === 'match'
        ? { status: 'already', identity: owner }
        : { status: 'restored', identity: slot.identity || owner };
    }
    // Stands before the interactive branch, so an exempt slot never leads to a sign-in page, even
    // when the caller allows one.
    if (slot.kind === 'exempt') {
      return unavailable(slot.why === 'support' ? 'support-session' : 'identity-unknown');
    }
    if (interactive) return signInOwner(openKey, owner);
    return unavailable(
      slot.kind === 'unknown-slot' ? 'slot-unknown' : (slot.repointFailure ?? 'not-repointable'),
    );
  });
}

/**
 * Gives the first reason that applies, or null when the restoration may go on. The order decides
 * what the caller sees: a removed account is reported as `account-removed` even if a support
 * session is open as well.
 */
function findObstacle(openKey: AccountKey, generation: number): string | null {
  if (wipedSince(openKey, generation) || isAccountRemoved(openKey)) return 'account-removed';
  if (supportSessionId()) return 'support-session';
  if (!accountParts.auth.getState().isAuthenticated) return 'no-session';
  // Without a resolved key that contains the separator there is no telling whose credential
  // belongs in the slot, so such a key ends as `identity-unknown`.
  return isAccountKeyResolved() && openKey.includes(ACCOUNT_KEY_SEP) ? null : 'identity-unknown';
}

/**
 * The login itself fills the slot, whoever signs in. So the person is checked first, then the
 * credential is stashed, then the slot is read back, and only then is a bearer stored.
 */
async function signInOwner(openKey: AccountKey, owner: string | null): Promise<ActiveSlotRestoration> {
  let credentials: SessionCredentials;
  try {
    credentials = await auth0Service.login(owner ? { loginHint: owner } : {});
  } catch (error) {
    // Closing the sign-in page is an ordinary outcome. Every other login error goes on to the
    // caller as a rejection.
    if (isUserCancelled(error)) return { status: 'cancelled' };
    throw error;
  }
  const signer = normalizeEmail(credentials.email);
  if (!(await credentialBelongsToAccount(openKey, credentials))) {
    log.warn(`${SITE}: somebody other than the open account's owner signed in — nothing installed`);
    // The login has already put the stranger into the slot; left there, the next token would be
    // theirs.
    await clearSlot('a sign-in of somebody else');
    return { status: 'wrong-signer', signer };
  }
  resumeCredentialStashSync(signer);
  // Judges by e-mail address, while `credentialBelongsToAccount` may also accept the owner under
  // an address that this matcher doesn't know. The two cases are stored differently below.
  const isOwner = await ownerMatcherFor(openKey);
  const siblings = (await loadStoredAccounts()).filter(({ authEmail }) => isOwner(authEmail));
  // The open account is usually among its own siblings; the set makes sure that it is written
  // once, and it is included even when the stored list lacks it.
  const keys = new Set([openKey, ...siblings.map(accountKeyOfEntry)]);
  if (isOwner(signer)) await forEachKey(keys, (key) => stashAccountCredentials(key, credentials));

  // Read back after the stash was written. Anything but a match stops here, before a bearer is
  // stored and before credentials are aliased under a new address.
  const slot = await readSlotIdentity(openKey);
  if (slot.kind !== 'match') return unavailable('verify-failed');
  // The same person under a changed address.
  if (!isOwner(signer)) await forEachKey(keys, (key) => aliasSupersededCredentials(key, credentials));
  if ((await mintBearer(slot, openKey)) === 'foreign') return unavailable('slot-changed');
  log.info(`${SITE}: the open account's owner signed in — slot restored`);
  startSync();
  return { status: 'restored', identity: normalizeEmail(slot.slot.email) };
}

/**
 * Writes one key after another. A failed write is logged and the remaining keys still get theirs,
 * so the restoration doesn't fail because of one account.
 */
async function forEachKey(
  keys: Iterable<AccountKey>,
  write: (key: AccountKey) => Promise<unknown>,
): Promise<void> {
  for (const key of keys) {
    await write(key).catch((error: unknown) =>
      log.warn(`${SITE}: re-stashing the credential failed (continuing)`, error),
    );
  }
}

/** The stored bearer is the owner's, or there is none: the next request then refreshes it. */
async function mintBearer(slot: SlotVerdict, openKey: AccountKey): Promise<'minted' | 'missed' | 'foreign'> {
  const { AUTH_TOKEN } = STORAGE_KEYS;
  try {
    const bearer = await auth0Service.getAccessToken();
    if (bearer) {
      // Must come before the bearer is stored: it throws when the token isn't the slot owner's,
      // and the `catch` below turns that into `foreign`.
      assertBearerMatchesSlot(slot, bearer, openKey);
      await secureStorage.set(AUTH_TOKEN, bearer);
      return 'minted';
    }
    // Without a new token the old one has to go too, or requests would still carry it.
    await secureStorage.remove(AUTH_TOKEN);
    return 'missed';
  } catch (error) {
    // A failed removal is swallowed so that the caller still learns the verdict. Any error other
    // than an identity mismatch, such as a lost connection, counts as `missed`.
    await secureStorage.remove(AUTH_TOKEN).catch(() => undefined);
    if (!(error instanceof SlotIdentityMismatchError)) return 'missed';
    log.warn('the slot changed hands before the restored bearer was minted — not restored');
    return 'foreign';
  }
}

function startSync(): void {
  // Not awaited: the slot is restored whether or not this sync succeeds.
  syncService.sync('active-slot-restored').catch(() => undefined);
}

const unavailable = (reason: string): ActiveSlotRestoration => ({ status: 'unavailable', reason });
