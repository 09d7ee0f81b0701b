// Adds the environments that the server newly lists for the signed-in person. Whatever changes meanwhile (the account, the
// lock, the credential slot, a wipe) stops it before anything is written.
import { accountKeyFor, isUsableEnvironment } from '../../../config/environmentKeys';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { removeAccountCredentials, stashAccountCredentials } from '../../auth/credentials/accountCredentials';
import type { SessionCredentials } from '../../auth/credentials/SessionCredentials';
import { envDiscoveryService } from '../../auth/discovery/envDiscoveryService';
import { findAccountOwnedByOther } from '../../auth/identity/accountOwners';
import { readSlotIdentity } from '../../auth/identity/slotIdentity';
import { withAccountLifecycle } from '../accountLifecycle';
import { accountParts } from '../accountParts';
import { wasRemovedByWipe } from '../markAccountRemoved';
import { accountKeyOfEntry, type DiscoveredAccount, type StoredEnv } from '../records/accountLists';
import { currentWipeGeneration, isAccountRemoved, wipedSince } from '../records/accountMarks';
import { supportSessionId } from '../records/supportSession';
import { loadStoredAccountsStrict, persistDiscoveredEnvs } from '../signIn/storedAccounts';

const log = logger.child('AuthStore');

/** Gives how many accounts were added. Rejects when the stored list can't be read or written. */
export async function refreshDiscoveredAccounts(reason: string): Promise<number> {
  // Taken before the first await, so that a wipe during the discovery is noticed in addAccounts.
  const generation = currentWipeGeneration();
  if (!isSignedInAndUnlocked() || supportSessionId() || !isAccountKeyResolved()) return 0;
  const openKey = getAccountKey();
  const slot = await readOwnerSlot();
  if (!slot) return 0;
  // Discovery runs before the lifecycle callback, so the state checked above may be out of date
  // when it ends. That is why the callback checks it again.
  const environments = (
    await envDiscoveryService.discoverStreaming(slot.credentials.accessToken, () => undefined)
  ).filter(isUsableEnvironment);
  if (environments.length === 0) return 0;

  return withAccountLifecycle(async () => {
    if (!isSignedInAndUnlocked() || getAccountKey() !== openKey) return 0;
    const current = await readOwnerSlot();
    // An empty slot gives undefined here and also stops the refresh. From here on the freshly read
    // credentials are used, since those read before the discovery may have been replaced.
    if (current?.email !== slot.email) return 0;
    const added = await addAccounts(environments, current, generation);
    if (added > 0) log.info(`refreshDiscoveredAccounts (${reason}): added ${added} account(s)`);
    return added;
  });
}

interface OwnerSlot {
  email: string;
  credentials: SessionCredentials;
}

/** Null unless the slot holds the open account's owner. */
async function readOwnerSlot(): Promise<OwnerSlot | null> {
  const slot = await readSlotIdentity();
  // Any other kind of answer means these credentials can't be tied to the open account, so nothing
  // is discovered with them.
  if (slot.kind !== 'match') return null;
  const email = slot.slot.email?.trim();
  // An address of only spaces counts as missing, and so does a slot without an access token.
  return email && slot.slot.accessToken ? { email, credentials: slot.slot } : null;
}

/**
 * All or nothing: the candidates are stashed and listed together, or the stashes are taken back
 * and the failure is passed on.
 */
async function addAccounts(
  environments: readonly StoredEnv[],
  { email, credentials }: OwnerSlot,
  generation: number,
): Promise<number> {
  const stored = await loadStoredAccountsStrict();
  const known = new Set(stored.map(accountKeyOfEntry));
  const candidates: DiscoveredAccount[] = [];
  for (const env of environments) {
    const key = accountKeyFor(env, email);
    // Leaves out accounts already on the device and those wiped or removed. Unlike "Add account",
    // this refresh is no request to have a removed account back.
    if (known.has(key) || wipedSince(key, generation) || isAccountRemoved(key)) continue;
    if (!(await wasRemovedByWipe(key))) candidates.push({ env, authEmail: email });
    // Added even when the wipe check refused it, so that a second environment with the same key is
    // skipped without asking again.
    known.add(key);
  }
  if (candidates.length === 0) return 0;
  const keys = candidates.map(accountKeyOfEntry);
  // One key owned by another address refuses the whole batch: of three candidates with one
  // collision, none is added.
  if (await findAccountOwnedByOther(email, keys)) {
    log.warn(
      "refreshDiscoveredAccounts: a discovered account's key belongs to another address — nothing added",
    );
    return 0;
  }
  const stashed: string[] = [];
  try {
    for (const key of keys) {
      // Noted before the stash is tried, so that a stash that fails halfway is cleaned up too. If
      // A succeeds and B fails, both are removed.
      stashed.push(key);
      await stashAccountCredentials(key, credentials);
    }
    // Simple appending is enough, because candidates hold no key that is already stored or that
    // occurs twice.
    await persistDiscoveredEnvs([...stored, ...candidates], stored);
  } catch (error) {
    // These keys were not in the stored list, so no listed account loses its credential. A failed
    // removal is ignored, to let the others run and the original error reach the caller.
    for (const key of stashed) await removeAccountCredentials(key).catch(() => undefined);
    throw error;
  }
  return candidates.length;
}

/**
 * Asked once before the discovery and once inside the lifecycle callback, because the app may lock
 * or sign out in between.
 */
function isSignedInAndUnlocked(): boolean {
  const { isAuthenticated, isLocked } = accountParts.auth.getState();
  return isAuthenticated && !isLocked;
}
