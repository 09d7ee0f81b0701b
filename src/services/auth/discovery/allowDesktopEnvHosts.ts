/*
 * Collects the server addresses of the given environments and passes them to the desktop host in a
 * single call. A failed call is logged and not passed on, so the caller carries on either way.
 */
import type { HostBridges } from '../../../../host/contract';
import type { DiscoveredEnv } from '../../../config/environmentKeys';
import { logger } from '../../../ground/logger/logger';

const log = logger.child('WebSession');

/** Tells the desktop host which servers the interface may reach; a plain browser needs no leave. Never rejects. */
export async function allowDesktopEnvHosts(
  environments: readonly Partial<Pick<DiscoveredEnv, 'ostrelUrl' | 'initialSyncUrl'>>[],
): Promise<void> {
  const bridge = (globalThis as Partial<HostBridges>).__apiHosts;
  if (!bridge) return;
  // Either address may be missing or blank. Two environments with one blank address between them
  // give three entries.
  const urls = environments
    .flatMap(({ ostrelUrl, initialSyncUrl }) => [ostrelUrl, initialSyncUrl])
    .filter((url) => typeof url === 'string' && url.trim() !== '');
  if (urls.length === 0) return;
  try {
    const added = await bridge.allow(urls as string[]);
    if (added.length > 0) log.info(`allowDesktopEnvHosts: CORS allowlisted ${added.join(', ')}`);
  } catch (error) {
    log.warn('allowDesktopEnvHosts: could not register env hosts with the shell:', error);
  }
}
