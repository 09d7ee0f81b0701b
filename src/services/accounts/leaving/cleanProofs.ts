// Which accounts are proved free of unsynced work before a sign-out or disconnect deletes anything.
import {
  type PARKED_COUNT_UNKNOWN,
  type ParkedCount,
  parkedCountHoldsWork,
  readParkedPendingCount,
} from '../records/parkedPendingCounts';

export type ParkedCounts = ReadonlyMap<string, ParkedCount>;

export interface CleanProof {
  accountKey: string;
  /** The environment's key, under which older versions kept the data. */
  serverKey?: string | null;
  proven: boolean;
}

export interface NamedAccount {
  key: string;
  label: string;
}

export interface ParkedWork {
  label: string;
  count: number | typeof PARKED_COUNT_UNKNOWN;
}

export function provenByParkedRead(counts: ParkedCounts, accountKey: string): boolean {
  return counts.get(accountKey) === 0;
}

/** The keys that no proof covers. One account that isn't proved outweighs every proof of its key. */
export function keysOutsideTeardownProof(
  proofs: readonly CleanProof[],
  keys: readonly string[],
): Set<string> {
  const covered = new Set<string>();
  for (const { accountKey, serverKey, proven } of proofs) {
    if (!proven) continue;
    covered.add(accountKey);
    if (serverKey) covered.add(serverKey);
  }
  for (const { accountKey, proven } of proofs) {
    if (!proven) covered.delete(accountKey);
  }
  return new Set(keys.filter((key) => !covered.has(key)));
}

/** The accounts that hold, or may hold, changes from before they were closed. */
export async function listParkedWork(
  accounts: readonly NamedAccount[],
  counts?: Map<string, ParkedCount>,
): Promise<ParkedWork[]> {
  const held: ParkedWork[] = [];
  for (const { key, label } of accounts) {
    const count = await readParkedPendingCount(key);
    counts?.set(key, count);
    if (count !== null && parkedCountHoldsWork(count)) held.push({ label, count });
  }
  return held;
}
