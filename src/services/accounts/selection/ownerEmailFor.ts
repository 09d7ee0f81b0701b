import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import type { StoredEnv } from '../records/accountLists';

/** Whose account of the environment is meant; the person signed in last when nobody is named. */
export async function ownerEmailFor(env: StoredEnv, authEmail?: string | null): Promise<string> {
  return authEmail || (await secureStorage.get(STORAGE_KEYS.USER_EMAIL)) || env.ostrelEmail || '';
}
