// Gives the user's server profile the time zone of this device, once, while the profile has none.
import axios from 'axios';
import { deviceTimeZone } from '../../ground/dates/formatDates';
import { getBrevanApiBaseUrl, UPDATE_TIMEZONE_PATH } from '../../ground/environment/brevanApi';
import { logger } from '../../ground/logger/logger';
import { getPermissionsState, loadPermissions } from '../auth/discovery/brevanPermissions';
import { auth0Service } from '../auth/provider/auth0Service';

const REQUEST_TIMEOUT_MS = 15_000;

const log = logger.child('timezonePreferenceService');

/** Never rejects: the next sign-in tries again. */
export async function seedTimezonePreferenceIfNeeded(): Promise<void> {
  try {
    const permissions = await loadPermissions();
    if (!permissions || permissions.timezoneId) return;
    const timezoneId = deviceTimeZone();
    const token = timezoneId ? await auth0Service.getAccessToken() : null;
    if (!token) return;
    // Another person may have signed in since: the answer must still be the current one.
    const state = getPermissionsState();
    if (state.status !== 'loaded' || state.value !== permissions) return;
    await axios.patch(
      getBrevanApiBaseUrl() + UPDATE_TIMEZONE_PATH,
      { timezoneId },
      {
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        timeout: REQUEST_TIMEOUT_MS,
      },
    );
    log.info('seedTimezonePreference', { timezoneId });
  } catch (error) {
    log.note('seedTimezonePreferenceIfNeeded failed', error);
  }
}
