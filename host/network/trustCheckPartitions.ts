// The pool of in-memory engine partitions that trust checks borrow, each lent to one check at a time.
// A partition costs memory until the application exits, so they are reused and their number is capped.

/** Lent and idle ones together. */
const MAX_TRUST_CHECK_PARTITIONS = 16;
const MAX_TRUST_CHECK_PARTITIONS_EVER = 32;
const TRUST_CHECK_PARTITION_PREFIX = 'tls-probe-trust-';

const idleTrustCheckPartitions: string[] = [];
const trustCheckPartitionWaiters: ((name: string) => void)[] = [];
/** Oldest first. */
const retiredTrustCheckPartitions: string[] = [];
let liveTrustCheckPartitions = 0;
let namedTrustCheckPartitions = 0;

export function borrowTrustCheckPartition(): Promise<string> {
  const idle = idleTrustCheckPartitions.pop();
  if (idle !== undefined) return Promise.resolve(idle);
  if (liveTrustCheckPartitions < MAX_TRUST_CHECK_PARTITIONS) return Promise.resolve(newTrustCheckPartition());
  return new Promise((resolve) => trustCheckPartitionWaiters.push(resolve));
}

export function returnTrustCheckPartition(name: string): void {
  const waiter = trustCheckPartitionWaiters.shift();
  if (waiter) waiter(name);
  else idleTrustCheckPartitions.push(name);
}

/** For a partition that could not be emptied: it might answer from an earlier check's connection. */
export function retireTrustCheckPartition(name: string): void {
  liveTrustCheckPartitions -= 1;
  retiredTrustCheckPartitions.push(name);
  trustCheckPartitionWaiters.shift()?.(newTrustCheckPartition());
}

/** Takes the longest-retired name once every name has been made; a new emptying precedes its use. */
function newTrustCheckPartition(): string {
  liveTrustCheckPartitions += 1;
  if (namedTrustCheckPartitions < MAX_TRUST_CHECK_PARTITIONS_EVER) {
    namedTrustCheckPartitions += 1;
    return `${TRUST_CHECK_PARTITION_PREFIX}${namedTrustCheckPartitions}`;
  }
  return retiredTrustCheckPartitions.shift() as string;
}
