import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../ground/environment/brevanApi';
import { getConfig } from '../../ground/environment/environments';
import { isBrevanPushEnabled } from '../../ground/flags/combinedFlags';

/** The address that tells whether the open account's server answers; it follows every switch of account. */
export function healthUrl(): string {
  const platformUrl = getBrevanApiBaseUrl();
  if (isBrevanPushEnabled() && platformUrl && getBrevanPullOrgId()) return `${platformUrl}/api/health`;
  const { apiBaseUrl, healthEndpoint } = getConfig();
  return apiBaseUrl + healthEndpoint;
}
