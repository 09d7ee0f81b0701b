// Stands between a way of leaving and accounts that aren't open: nothing of them can be pushed, so the person decides about
// the changes that they have held since they were closed. Every refusal comes before anything is deleted.
import {
  PARKED_COUNT_UNKNOWN,
  type ParkedCount,
  parkedCountVerdict,
  readParkedPendingCount,
} from '../records/parkedPendingCounts';
import type { NamedAccount } from './cleanProofs';
import { showDroppedDataNoticesBeforeTeardown } from './droppedDataNotices';
import { confirmKeepUnsyncedAccount, type LeavingMode } from './leavingDialogs';

const NOT_COMPLETED: Record<LeavingMode, string> = {
  signOut: "Sign out didn't complete",
  disconnect: "Disconnect didn't complete",
};

interface ParkedWorkOptions {
  /** Receives every count that was read. */
  parkedRead?: Map<string, ParkedCount>;
  isUnclear?(count: ParkedCount): boolean | Promise<boolean>;
}

/** False when the user stopped it. */
export async function confirmParkedWork(
  accounts: readonly NamedAccount[],
  mode: LeavingMode,
  { parkedRead = new Map(), isUnclear = (count) => count === PARKED_COUNT_UNKNOWN }: ParkedWorkOptions = {},
): Promise<boolean> {
  await readParkedCounts(accounts, parkedRead);
  const countOf = ({ key }: NamedAccount) => parkedRead.get(key) ?? null;
  for (const account of accounts) {
    if (!(await isUnclear(countOf(account)))) continue;
    throw new Error(
      `${NOT_COMPLETED[mode]} — we couldn't check whether ${account.label} has changes waiting to sync. Switch to it, let it sync, then try again.`,
    );
  }
  for (const account of accounts) {
    const verdict = parkedCountVerdict(countOf(account));
    if (verdict.kind !== 'ask') continue;
    if (!(await confirmKeepUnsyncedAccount(account.label, verdict.count, mode))) return false;
  }
  await showDroppedDataNoticesBeforeTeardown(false, accounts, mode);
  return true;
}

export async function readParkedCounts(
  accounts: readonly NamedAccount[],
  parkedRead: Map<string, ParkedCount>,
): Promise<void> {
  for (const { key } of accounts) parkedRead.set(key, await readParkedPendingCount(key));
}
