// The headers of requests that go past `apiClient`: those with a token of their own, and streamed, binary and long ones.
import { OSTREL_DB_SCHEMA_VERSION } from '../../../config/constants';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { supportSessionHeaders } from '../../accounts/records/supportSession';

export interface BearerHeaderOptions {
  contentTypeJson?: boolean;
  zumoApiVersion?: boolean;
  extra?: Record<string, string>;
  omitSupportSession?: boolean;
  dbSchemaVersion?: boolean;
}

export const ZUMO_API_VERSION = '2.0.0';

export function bearerHeaders(token: string, options: BearerHeaderOptions = {}): Record<string, string> {
  return headersWith(`Bearer ${token}`, options);
}

/** With the stored token; without one, "Authorization" is empty. */
export async function storedBearerHeaders(
  options: BearerHeaderOptions = {},
): Promise<Record<string, string>> {
  const token = await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN);
  return headersWith(token ? `Bearer ${token}` : '', options);
}

function headersWith(authorization: string, options: BearerHeaderOptions): Record<string, string> {
  return {
    Authorization: authorization,
    ...(options.contentTypeJson && { 'Content-Type': 'application/json' }),
    ...(options.zumoApiVersion && { 'ZUMO-API-VERSION': ZUMO_API_VERSION }),
    ...options.extra,
    ...(!options.omitSupportSession && supportSessionHeaders()),
    ...(options.dbSchemaVersion && { DbSchemaVersion: OSTREL_DB_SCHEMA_VERSION }),
  };
}
