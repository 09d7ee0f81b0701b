// Asks the server for a person's database key and user id. Nothing is stored or repeated here: the callers decide what
// an account without a key means.

import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../../config/constants';
import type { DiscoveredEnv } from '../../../config/environmentKeys';
import {
  getBrevanApiBaseUrl,
  getBrevanOrgIdFor,
  getBrevanPullOrgId,
} from '../../../ground/environment/brevanApi';
import { getConfig } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { fetchSupportDatabaseKey } from '../../accounts/records/supportAccess';
import { isSupportSessionServer, supportSessionId } from '../../accounts/records/supportSession';
import { httpStatusOf } from '../../http/requestErrors';
import { bearerHeaders } from '../credentials/bearerHeaders';

export interface ServerDatabaseKey {
  userId: string;
  /** Empty when the account has no key on the server yet. */
  databaseKey: string;
}

/** The account has to finish its setup; neither a PIN nor a stored key is wrong. */
export class DatabaseKeyNotProvisionedError extends Error {
  override readonly name = 'DatabaseKeyNotProvisionedError';

  constructor() {
    super('DATABASE_KEY_NOT_PROVISIONED: this account has no database key on the server yet');
  }
}

interface KeyAnswer {
  userId?: string;
  UserId?: string;
  databaseKey?: string;
  DatabaseKey?: string;
}

const log = logger.child('OstrelSessionService');

/** Without an environment, the active one is meant. The token must be that of the account's owner. */
export async function fetchServerDatabaseKey(
  ostrelUrl: string,
  token: string,
  env?: DiscoveredEnv | null,
): Promise<ServerDatabaseKey> {
  const sessionId = supportSessionId();
  if (sessionId && isSupportSessionServer(ostrelUrl)) return fetchSupportDatabaseKey(token, sessionId);

  const { base, extra } = chooseServer(ostrelUrl, env);
  try {
    const { data } = await axios.get<KeyAnswer | null>(base + getConfig().databaseKeyEndpoint, {
      headers: bearerHeaders(token, { dbSchemaVersion: true, omitSupportSession: true, extra }),
      timeout: API_REQUEST_TIMEOUT_MS,
      // A proxy's copy would make whoever signs in the person who asked before.
      adapter: 'fetch',
      fetchOptions: { cache: 'no-store' },
    });
    const userId = data?.userId || data?.UserId;
    if (!userId) throw new Error('GET /api/user/databaseKey returned no userId');
    return { userId, databaseKey: data?.databaseKey || data?.DatabaseKey || '' };
  } catch (error) {
    if (httpStatusOf(error) === 404) throw new DatabaseKeyNotProvisionedError();
    throw error;
  }
}

function chooseServer(
  ostrelUrl: string,
  env: DiscoveredEnv | null | undefined,
): { base: string; extra?: Record<string, string> } {
  const organizationId = env ? getBrevanOrgIdFor(env.environmentUrl) : getBrevanPullOrgId();
  const platformUrl = getBrevanApiBaseUrl();
  if (platformUrl && organizationId) {
    return { base: platformUrl, extra: { 'X-Brevan-Org-Id': organizationId } };
  }
  log.note('no Brevan org id for this environment — fetching the database key from Ostrel');
  return { base: ostrelUrl.replace(/\/+$/, '') };
}
