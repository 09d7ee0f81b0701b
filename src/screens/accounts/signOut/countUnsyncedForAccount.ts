// How many changes of an account have not reached the server. Only the open account's queue can be counted; of a closed one
// the count is known that was taken as it closed.
import type { AccountKey, DiscoveredEnv } from '../../../config/environmentKeys';
import { hasLocalDataToLose } from '../../../services/accounts/leaving/hasLocalDataToLose';
import { readParkedPendingCount } from '../../../services/accounts/records/parkedPendingCounts';
import { countUnsyncedWork } from '../../../services/sync/countUnsyncedWork';

export type UnsyncedCountProbe =
  | { readonly source: 'live' | 'parked'; readonly count: number }
  /** `live`: the open database could not be counted. */
  | { readonly source: 'unprovable'; readonly live: boolean }
  | { readonly source: 'no-database' };

/** Never rejects because of a count that fails. */
export async function countUnsyncedForAccount(
  accountKey: AccountKey,
  isLive: boolean,
  env: DiscoveredEnv,
): Promise<UnsyncedCountProbe> {
  if (isLive) {
    try {
      return { source: 'live', count: await countUnsyncedWork() };
    } catch {
      return { source: 'unprovable', live: true };
    }
  }
  const parked = await readParkedPendingCount(accountKey);
  if (typeof parked === 'number') return { source: 'parked', count: parked };
  if (parked === null && !(await hasLocalDataToLose(accountKey, env))) return { source: 'no-database' };
  return { source: 'unprovable', live: false };
}
