// The servers that the app depends on, with those of the given environments.

import { settings } from '../../config/settings';
import { AUTH0_CONFIG, getBrevanApiOrigin } from '../../ground/environment/brevanApi';
import { getConfig } from '../../ground/environment/environments';
import { isBrevanPushEnabled } from '../../ground/flags/combinedFlags';
import type { NetworkCheckEnv, NetworkCheckOptions, NetworkCheckService } from './networkCheckTypes';

/**
 * Builds the list in a fixed order, which the report keeps: sign-in, API, the active environment's
 * servers if asked for, error reporting, then those of the given environments.
 */
export function buildNetworkCheckServices({
  includeEnvHosts = false,
  envs = [],
}: NetworkCheckOptions): NetworkCheckService[] {
  const { apiBaseUrl, healthEndpoint, initialSyncEndpoint } = getConfig();
  const services = [
    critical('auth0', 'Sign-in (Auth0)', `https://${AUTH0_CONFIG.domain}/.well-known/openid-configuration`),
    critical(
      'brevan-api',
      'Brevan API',
      getBrevanApiOrigin() + (isBrevanPushEnabled() ? '/api/health' : '/'),
    ),
    ...(includeEnvHosts
      ? [
          critical('ostrel', 'Clinical data server', apiBaseUrl + healthEndpoint),
          critical('initial-sync', 'Initial sync service', `${originOf(initialSyncEndpoint) ?? apiBaseUrl}/`),
        ]
      : []),
    {
      key: 'sentry',
      label: 'Error reporting',
      url: `${settings.errorReporting.ingestOrigin}/`,
      critical: false,
    },
  ];
  // Comes after the fixed entries, so that a host already among them keeps its own key and label,
  // and before the filter, so that one rule covers the whole list.
  addEnvironments(services, envs, healthEndpoint);
  // An address without a scheme can't be probed as a server: if apiBaseUrl were '/api-qa', its
  // entry would be dropped here.
  return services.filter(({ url }) => /^https?:\/\//i.test(url));
}

/** The host name, or the address itself when it names none. */
export function hostNameOf(url: string): string {
  return (URL.canParse(url) && new URL(url).hostname) || url;
}

/** Each server is checked once, whoever uses it. */
function addEnvironments(
  services: NetworkCheckService[],
  envs: readonly NetworkCheckEnv[],
  healthEndpoint: string,
): void {
  for (const { name, ostrelUrl, initialSyncUrl } of envs) {
    const candidates = [
      { label: name, address: ostrelUrl, path: healthEndpoint },
      { label: `${name} — sync`, address: initialSyncUrl, path: '/' },
    ];
    for (const { label, address, path } of candidates) {
      const origin = originOf(address);
      if (origin === null) continue;
      const host = hostNameOf(origin);
      // The list grows inside the loop, so this also catches an environment whose two addresses
      // share a host: only the first, with the health path, is added. Ports and schemes don't
      // count in the comparison.
      if (services.some(({ url }) => hostNameOf(url) === host)) continue;
      services.push(critical(`env-${host}`, label, origin + path));
    }
  }
}

function critical(key: string, label: string, url: string): NetworkCheckService {
  return { key, label, url, critical: true };
}

function originOf(url: string): string | null {
  // The URL standard gives the text 'null' as the origin of schemes such as data:, so unparsable
  // addresses are folded into the same value.
  const origin = URL.canParse(url) ? new URL(url).origin : 'null';
  return origin === 'null' ? null : origin;
}
