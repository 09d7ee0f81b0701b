import type { DiscoveredEnv } from '../../../config/environmentKeys';

/** Only what an environment is known by: lists of older versions carry more. */
export function plainEnvironment({
  name,
  environmentUrl,
  ostrelUrl,
  initialSyncUrl,
}: DiscoveredEnv): DiscoveredEnv {
  return { name, environmentUrl, ostrelUrl, initialSyncUrl };
}
