/*
 * Swaps both server addresses of a discovered environment for those of the local override, and
 * hands the environment back as it came when no override is set.
 */
import type { DiscoveredEnv } from '../../../config/environmentKeys';
import { DEV_LOCAL_OSTREL_OVERRIDE } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';

const log = logger.child('DiscoverEnvs');

/** Development builds may send every environment's requests to one server. */
export function redirectForDevelopment(env: DiscoveredEnv): DiscoveredEnv {
  if (!DEV_LOCAL_OSTREL_OVERRIDE) return env;
  // An override without initialSyncUrl uses ostrelUrl for both addresses.
  const { ostrelUrl, initialSyncUrl = ostrelUrl } = DEV_LOCAL_OSTREL_OVERRIDE;
  log.info(`DEV_LOCAL_OSTREL_OVERRIDE active — redirecting all envs to ${ostrelUrl}`);
  return { ...env, ostrelUrl, initialSyncUrl };
}
