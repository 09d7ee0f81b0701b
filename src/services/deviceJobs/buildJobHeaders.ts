// The headers of every device-jobs request. There are none unless the token is proven to belong to the person whose
// account is open: a job's result must never be reported in somebody else's name.
import type { DiscoveredEnv } from '../../config/environmentKeys';
import { getAccountKey, getConfig } from '../../config/environments';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { bearerHeaders } from '../api/bearerHeaders';
import { auth0Service } from '../auth/auth0Service';
import { assertBearerMatchesSlot } from '../auth/cycleSubject';
import { SlotIdentityMismatchError } from '../auth/identityErrors';
import { readSlotIdentity } from '../auth/slotIdentity';
import { errorMessage } from '../logger/errorMessage';
import { logger } from '../logger/logger';
import { BREADCRUMB_ONLY } from '../logger/logRecord';
import { preferencesStorage } from '../storage/preferencesStorage';
import { getInstallationId } from './deviceIdentity';

export type JobHeaders = Record<string, string>;

/** Carries the account for which the headers were built. */
export const JOB_ACCOUNT_HEADER = 'X-Device-Env-Key';

const log = logger.child('DeviceJobs');

/**
 * Every failure ends in null, so a caller has one case to handle and never receives partial
 * headers.
 */
export async function buildJobHeaders(): Promise<JobHeaders | null> {
  try {
    // Read once and used for the slot, the token check and the account header. Reading it again
    // after an await could mix two accounts in one request.
    const accountKey = getAccountKey();
    const slot = await readSlotIdentity(accountKey);
    if (slot.kind === 'foreign') {
      log.warn('the credential slot holds another identity; skipping this poll', BREADCRUMB_ONLY);
      return null;
    }
    // The token is fetched after the slot was read, so the sign-in may have changed in between.
    // The assertion below compares the two and throws on a mismatch, which the catch turns into
    // null.
    const [token, installationId] = await Promise.all([auth0Service.getAccessToken(), getInstallationId()]);
    if (!token || !installationId) return null;
    assertBearerMatchesSlot(slot, token, accountKey);
    const environment = preferencesStorage.getObject<DiscoveredEnv>(STORAGE_KEYS.DISCOVERED_ENV);
    // An empty environmentUrl falls back to the configured API address just as a missing one does;
    // if that is empty too, no headers are built.
    const organizationId = environment?.environmentUrl || getConfig().apiBaseUrl;
    if (!organizationId) return null;
    return bearerHeaders(token, {
      contentTypeJson: true,
      extra: {
        'X-Device-Instance-Id': installationId,
        'X-Brevan-Org-Id': organizationId,
        [JOB_ACCOUNT_HEADER]: accountKey,
      },
    });
  } catch (error) {
    // Both branches give up alike; the mismatch gets its own message so that a changed identity
    // can be told from an ordinary failure in the log.
    if (error instanceof SlotIdentityMismatchError) {
      log.warn('the bearer changed hands after the slot check; skipping this poll', BREADCRUMB_ONLY);
    } else {
      log.warn('cannot build job headers; skipping this poll:', errorMessage(error), BREADCRUMB_ONLY);
    }
    return null;
  }
}
