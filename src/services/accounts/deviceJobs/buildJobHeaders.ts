// The headers of every device-jobs request. There are none unless the token is proven to belong to the person whose
// account is open: a job's result must never be reported in somebody else's name.
import type { DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey, getConfig } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { bearerHeaders } from '../../auth/credentials/bearerHeaders';
import { assertBearerMatchesSlot } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { readSlotIdentity } from '../../auth/identity/slotIdentity';
import { auth0Service } from '../../auth/provider/auth0Service';
import { getInstallationId } from '../records/deviceIdentity';

export type JobHeaders = Record<string, string>;

/** Carries the account for which the headers were built. */
export const JOB_ACCOUNT_HEADER = 'X-Device-Env-Key';

const log = logger.child('DeviceJobs');

/**
 * Null means that nothing may be sent this time. Errors end in null as well, so a caller needs no
 * catch of its own.
 */
export async function buildJobHeaders(): Promise<JobHeaders | null> {
  try {
    // Read once, before the first wait, so that the slot, the check of the token and the header
    // speak of the same account even if another one is opened meanwhile.
    const accountKey = getAccountKey();
    const slot = await readSlotIdentity(accountKey);
    if (slot.kind === 'foreign') {
      log.note('the credential slot holds another identity; skipping this poll');
      return null;
    }
    const [token, installationId] = await Promise.all([auth0Service.getAccessToken(), getInstallationId()]);
    if (!token || !installationId) return null;
    // The slot was read before the token was fetched, and the sign-in can change in between. The
    // token itself is therefore held against that slot; a mismatch throws and ends in the catch
    // below.
    assertBearerMatchesSlot(slot, token, accountKey);
    const environment = preferencesStorage.getObject<DiscoveredEnv>(STORAGE_KEYS.DISCOVERED_ENV);
    // An empty environmentUrl falls through to the configured address, too, which ?? would not do.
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
    if (error instanceof SlotIdentityMismatchError) {
      log.note('the bearer changed hands after the slot check; skipping this poll');
    } else {
      log.note('cannot build job headers; skipping this poll:', errorMessage(error));
    }
    return null;
  }
}
