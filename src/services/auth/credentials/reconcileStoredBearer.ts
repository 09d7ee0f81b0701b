/*
 * Compares the subject of the stored bearer token with the owner of the open account and corrects
 * the storage where they disagree. The verdict on the credential slot picks the path: a matching
 * slot supplies the replacement token, while a foreign one offers none, so the bearer stays only
 * if the owner's stash proves it. Errors end in a log note, so callers can await it without a
 * catch.
 */
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { CHECK_TIMEOUT_MS, findOwnerStash, matcherOf, resolveAccountOwners } from '../identity/accountOwners';
import type { SlotVerdict } from '../identity/slotIdentity';
import { subClaimOf } from '../identity/tokenClaims';
import { withDeadline } from '../provider/withDeadline';
import { credentialSubject } from './SessionCredentials';

const log = logger.child('SlotIdentity');

/** Makes the stored bearer speak for the open account's owner or for nobody. Never rejects. */
export async function reconcileStoredBearer(
  verdict: SlotVerdict,
  accountKey: AccountKey = getAccountKey(),
): Promise<void> {
  // With any other verdict there is no ground to judge the bearer by, so it stays as it is.
  if (verdict.kind !== 'match' && verdict.kind !== 'foreign') return;
  try {
    const subject = subClaimOf(await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN));
    if (!subject) return;
    if (verdict.kind === 'match') {
      const { accessToken } = verdict.slot;
      const slotSubject = subClaimOf(accessToken);
      // Compares people, not tokens: a bearer of the same person stays even if the slot holds a
      // different token.
      if (!slotSubject || slotSubject === subject) return;
      await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, accessToken);
      log.note(
        'the stored bearer named somebody other than the open account’s owner — replaced with the owner’s',
      );
    } else if (!(await isProvenOwner(accountKey, subject))) {
      await secureStorage.remove(STORAGE_KEYS.AUTH_TOKEN);
      log.note('the stored bearer is not proven to be the open account’s owner’s — removed');
    }
  } catch (error) {
    log.note('could not reconcile the stored bearer with the credential slot', error);
  }
}

/**
 * The proof is a stash found for the account's owner whose credential has the same subject as the
 * bearer. An unknown owner, an incomplete lookup or a missing stash counts as unproven, and the
 * caller then removes the bearer.
 */
async function isProvenOwner(accountKey: AccountKey, subject: string): Promise<boolean> {
  // One point in time for both steps, so the stash search gets only what the owner lookup left
  // over.
  const deadline = Date.now() + CHECK_TIMEOUT_MS;
  const owner = (await resolveAccountOwners([accountKey], { deadline })).get(accountKey);
  if (!owner || owner.kind === 'incomplete') return false;
  const stash = await withDeadline(findOwnerStash(accountKey, matcherOf(accountKey, owner)), deadline);
  return stash ? credentialSubject(stash.creds) === subject : false;
}
