/*
 * Compares the credential slot with the open account and, if somebody else holds it, puts the
 * owner's stashed credential back. The outgoing credential is published to its own stashes first,
 * then the owner's is looked up, injected, and the slot read again to prove the change. A failed
 * step ends the attempt with a named reason, which is added to the foreign verdict for the caller.
 */
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { parseAccountList } from '../../accounts/records/accountLists';
import { stashAccountCredentials } from '../credentials/accountCredentials';
import { publishCredentialToStashes } from '../credentials/credentialStashSync';
import type { SessionCredentials } from '../credentials/SessionCredentials';
import { auth0Service } from '../provider/auth0Service';
import { findOwnerStash, type OwnerStash, ownerMatcherFor } from './accountOwners';
import { normalizeEmail } from './normalizeEmail';
import { type RepointFailure, readSlotIdentity, type SlotVerdict } from './slotIdentity';

const log = logger.child('SlotIdentity');

/** Puts the open account's owner back into a slot that holds somebody else, where the identity client allows it. */
export async function repointSlotToOpenAccount(
  accountKey: AccountKey = getAccountKey(),
  label = 'repointSlotToOpenAccount',
): Promise<SlotVerdict> {
  const verdict = await readSlotIdentity(accountKey);
  // Only a slot proven to be foreign may be overwritten. An unknown one may still hold the owner,
  // so it goes back to the caller untouched, as do exempt and matching ones.
  if (verdict.kind !== 'foreign') return verdict;

  const repoint = async (): Promise<SlotVerdict | RepointFailure> => {
    if (!verdict.canRepoint) return 'not-repointable';
    // Must come before the injection, which replaces what the slot holds.
    await publishOutgoing(verdict.slot, label);
    const stash = await loadOwnStash(accountKey, label);
    if (!stash) return 'no-stash';
    if (!(await inject(stash.creds, label))) return 'inject-failed';
    // A successful injection isn't taken as proof. Any second reading but a match, even an unknown
    // slot, counts as verify-failed.
    const after = await readSlotIdentity(accountKey);
    if (after.kind !== 'match') return 'verify-failed';
    log.info(`${label}: pointed the credential slot back at the open account`);
    return { kind: 'repointed', identity: normalizeEmail(after.slot.email), slot: after.slot };
  };

  const outcome = await repoint();
  // Failures are plain strings and verdicts are objects, so the type alone tells them apart.
  if (typeof outcome !== 'string') return outcome;
  log.note(`${label}: the credential slot holds another identity and could not be pointed back`, {
    repointFailure: outcome,
  });
  // Copies the fields one by one to leave the other person's credentials out of the result.
  const { kind, slotIdentity, canRepoint } = verdict;
  return { kind, slotIdentity, canRepoint, repointFailure: outcome };
}

async function publishOutgoing(slot: SessionCredentials | undefined, label: string): Promise<void> {
  if (!slot) return;
  try {
    const accounts = parseAccountList(await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL));
    await publishCredentialToStashes(slot, accounts);
  } catch (error) {
    log.note(`${label}: publishing the outgoing credential to its stash failed (continuing)`, error);
  }
}

/**
 * A lookup that throws counts as no stash. When the owner's credential is found under another
 * account's key, it is also stored under this one; failing at that doesn't stop the repointing.
 */
async function loadOwnStash(accountKey: AccountKey, label: string): Promise<OwnerStash | null> {
  const stash = await findOwnerStash(accountKey, await ownerMatcherFor(accountKey)).catch(() => null);
  if (stash && stash.key !== accountKey) {
    await stashAccountCredentials(accountKey, stash.creds).catch((error: unknown) => {
      log.note(`${label}: re-stashing a sibling credential failed (continuing)`, error);
    });
  }
  return stash;
}

async function inject(credentials: SessionCredentials, label: string): Promise<boolean> {
  try {
    return await auth0Service.injectCredentials(credentials);
  } catch (error) {
    log.note(`${label}: injecting the account's own credential failed`, error);
    return false;
  }
}
