import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../../config/brevanApi';
import { getConfig } from '../../../config/environments';
import { isBrevanPushEnabled } from '../../flags/combinedFlags';

/** The address that tells whether the open account's server answers; it follows every switch of account. */
export function healthUrl(): string {
  const platformUrl = getBrevanApiBaseUrl();
  if (isBrevanPushEnabled() && platformUrl && getBrevanPullOrgId()) return `${platformUrl}/api/health`;
  const { apiBaseUrl, healthEndpoint } = getConfig();
  return apiBaseUrl + healthEndpoint;
}
