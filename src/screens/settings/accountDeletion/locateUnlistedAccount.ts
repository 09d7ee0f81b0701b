// Finds the open account of a person when the stored lists don't name it. Only a proven owner counts.
import { accountKeyFor, type DiscoveredEnv, isUsableEnvironment } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { DiscoveredAccount } from '../../../services/accounts/records/accountLists';
import { resolveAccountOwners } from '../../../services/auth/identity/accountOwners';

const log = logger.child('DeleteAccountFlow');

/**
 * Asks for two proofs: the stored environment together with the identity must give the key of the
 * open account, and the owner on record must be that identity. Null if either is lacking.
 */
export async function locateUnlistedAccount(identity: string): Promise<DiscoveredAccount | null> {
  if (!identity) return null;
  const env = preferencesStorage.getObject<DiscoveredEnv | null>(STORAGE_KEYS.DISCOVERED_ENV);
  const openKey = getAccountKey();
  // The stored environment may belong to another account than the open one; equal keys rule that
  // out.
  if (!env || !isUsableEnvironment(env) || accountKeyFor(env, identity) !== openKey) return null;
  if (!(await isOwnedBy(identity, openKey))) return null;
  const { name, environmentUrl, ostrelUrl, initialSyncUrl } = env;
  // Shaped like an entry of the stored list, with the identity as its owner, so that the caller
  // can sign it out like a listed one.
  return {
    env: { name, environmentUrl: environmentUrl ?? '', ostrelUrl, initialSyncUrl, ostrelEmail: identity },
    authEmail: identity,
  };
}

async function isOwnedBy(identity: string, accountKey: string): Promise<boolean> {
  try {
    const owner = (await resolveAccountOwners([accountKey], { strict: true })).get(accountKey);
    // An owner of another kind than 'exact' isn't enough, even when the address agrees.
    return owner?.kind === 'exact' && owner.address === identity;
  } catch (error) {
    log.warn(
      `locateUnlistedAccount: the open account's owner could not be read — not located: ${errorMessage(error)}`,
    );
    // An owner that can't be read counts as not proven, so the account isn't offered for removal.
    return false;
  }
}
