// Before a sign-in is deleted, everything this device holds for it must have reached the server.
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { secureStorage } from '../../../ground/storage/secureStorage';
import {
  accountKeyOfEntry,
  type DiscoveredAccount,
  parseAccountList,
} from '../../../services/accounts/records/accountLists';
import {
  type ParkedCount,
  parkedCountHoldsWork,
  readParkedPendingCount,
} from '../../../services/accounts/records/parkedPendingCounts';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { syncService } from '../../../services/sync/syncService';

/**
 * Testing refusal tells the two cases apart: with a refusal there are only texts for an alert, and
 * rows and unverified exist only when it is null.
 */
export type UnsentChangesVerdict =
  | { readonly refusal: { readonly title: string; readonly message: string } }
  | {
      readonly refusal: null;
      readonly rows: readonly DiscoveredAccount[];
      /** Names of the environments whose count was never recorded. */
      readonly unverified: readonly string[];
    };

/**
 * Collects the person's accounts, the open account's count and the parked counts, then refuses if
 * work is known to wait or the open count is unknown. A parked count that was never recorded
 * doesn't refuse; its name goes into unverified for the caller to mention. The identity must come
 * in normalised, because it is compared with normalised addresses.
 */
export async function checkUnsentChanges(identity: string): Promise<UnsentChangesVerdict> {
  const rows = await envRowsForEmail(identity);
  const openCount = await syncService.getPendingChangeCount();
  const parked = await parkedCounts(rows);
  // Picks names by a test on the count, so that one reading of the parked counts serves both the
  // refusal and the unverified list.
  const namesWhere = (holds: (count: ParkedCount) => boolean) =>
    parked.filter(({ count }) => holds(count)).map(({ name }) => name);

  const message = refusalText(openCount, namesWhere(parkedCountHoldsWork));
  if (message) return { refusal: { title: 'Sync First', message } };
  return { refusal: null, rows, unverified: namesWhere((count) => count === null) };
}

/** What waits in the accounts that aren't open. */
export function parkedCounts(
  rows: readonly DiscoveredAccount[],
): Promise<{ name: string; count: ParkedCount }[]> {
  // The open account is left out because its count comes from syncService; a parked count is what
  // was recorded for an account when it was left.
  const closed = rows.filter((row) => accountKeyOfEntry(row) !== getAccountKey());
  return Promise.all(
    closed.map(async (row) => ({
      name: row.env.name,
      count: await readParkedPendingCount(accountKeyOfEntry(row)),
    })),
  );
}

/** The stored accounts that are the person's, or may be. */
async function envRowsForEmail(identity: string): Promise<DiscoveredAccount[]> {
  // An empty identity would otherwise match the entries that have no address.
  if (!identity) return [];
  const stored = await secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL);
  return parseAccountList(stored).filter(({ authEmail }) => {
    const owner = normalizeEmail(authEmail);
    // An entry without an address is kept, so that work waiting in it can still stop the deletion.
    return owner === '' || owner === identity;
  });
}

/**
 * The first reason wins: an open count that can't be read, then changes in the open account, then
 * the other accounts. Null means that nothing speaks against going on.
 */
function refusalText(openCount: number | null, holding: readonly string[]): string | null {
  if (openCount === null) {
    return 'We could not check whether this device has unsent changes. Please sync, then try again.';
  }
  if (openCount > 0) {
    return `This device has ${openCount} change${openCount === 1 ? '' : 's'} that have not reached the server. Please sync, then try again.`;
  }
  // With an open count of 0 and no names held, nothing is left to refuse.
  if (holding.length === 0) return null;
  // One name takes "has"; two are joined, as in "North, South have changes".
  return `${holding.join(', ')} ${holding.length === 1 ? 'has' : 'have'} changes that have not reached the server. Switch to each one and let it sync, then try again.`;
}
