// Asks the server for the database key of the person whom a check of the credential slot verified. A server may refuse a
// token before its expiry date: that is no ended session yet.
import axios from 'axios';
import type { AccountKey, DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { assertBearerMatchesSlot } from '../identity/cycleSubject';
import type { SlotVerdict } from '../identity/slotIdentity';
import { auth0Service } from '../provider/auth0Service';
import { fetchServerDatabaseKey, type ServerDatabaseKey } from './fetchServerDatabaseKey';

const UNAUTHORIZED = 401;

export interface VerifiedBearer {
  readonly accountKey: AccountKey;
  readonly slot: SlotVerdict;
  readonly bearer: string;
}

/** As `fetchServerDatabaseKey`, and once more with a fresh token after a refusal. */
export async function fetchKeyRenewingToken(
  { accountKey, slot, bearer }: VerifiedBearer,
  ostrelUrl: string,
  env?: DiscoveredEnv,
): Promise<ServerDatabaseKey> {
  try {
    return await fetchServerDatabaseKey(ostrelUrl, bearer, env);
  } catch (error) {
    if (!axios.isAxiosError(error) || error.response?.status !== UNAUTHORIZED) throw error;
    const fresh = await auth0Service.getAccessToken({ forceRefresh: true, throwIfTransient: true });
    if (!fresh) throw error;
    assertBearerMatchesSlot(slot, fresh, accountKey);
    await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, fresh);
    return fetchServerDatabaseKey(ostrelUrl, fresh, env);
  }
}
