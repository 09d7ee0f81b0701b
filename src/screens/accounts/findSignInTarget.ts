import type { AccountKey } from '../../config/environmentKeys';
import type { EnvPickerState } from '../../services/accounts/accountStores';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../services/accounts/records/accountLists';
import { distinctOwners } from './accountRows';

/** Whose new sign-in would mend the error: an account that asks for it, or the one that an ended session speaks of. */
export function findSignInTarget(
  rows: readonly DiscoveredAccount[],
  syncProgress: EnvPickerState['syncProgress'],
  error: string,
  activeKey: AccountKey,
): DiscoveredAccount | undefined {
  const asking = rows.find((row) => {
    const progress = syncProgress[accountKeyOfEntry(row)];
    return progress?.phase === 'error' && progress.needsReauth && !progress.needsAccountSetup;
  });
  if (asking) return asking;
  if (!/session/i.test(error) || !/sign in again/i.test(error)) return undefined;
  const active = rows.find((row) => accountKeyOfEntry(row) === activeKey);
  return active ?? (distinctOwners(rows) === 1 ? rows[0] : undefined);
}
