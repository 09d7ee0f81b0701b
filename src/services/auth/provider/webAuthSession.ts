// The page's own session with the identity provider, which goes on without a sign-in. Phones have none.
import { Platform } from 'react-native';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { auth0Service } from './auth0Service';

const log = logger.child('WebSession');

/** Whether a new bearer was stored. Never rejects: the stored one may still do. */
export async function refreshWebBearer(): Promise<boolean> {
  if (Platform.OS !== 'web') return false;
  try {
    const token = await auth0Service.getAccessToken();
    if (!token) return false;
    await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, token);
    return true;
  } catch (error) {
    log.warn('refreshWebBearer: Auth0 token refresh failed — continuing with the stored token:', error);
    return false;
  }
}

/** Never rejects. */
export async function clearWebAuthSession(): Promise<void> {
  if (Platform.OS !== 'web') return;
  try {
    await auth0Service.clearCredentials();
  } catch (error) {
    log.warn('clearWebAuthSession: Auth0 credential clear failed (continuing):', error);
  }
}
