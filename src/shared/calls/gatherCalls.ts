// Many callers, one piece of work: what is asked for in the same moment is done in one go, and each caller gets its own
// answer. Saves a round trip to the database for each row of a large push.

export interface GatheredCall<Item, Result> {
  readonly item: Item;
  resolve(result: Result): void;
  reject(error: unknown): void;
}

/** `work` settles every call that it is given; when it fails, those still open fail with it. */
export function gatherCalls<Item, Result>(
  work: (calls: readonly GatheredCall<Item, Result>[]) => Promise<void>,
): (item: Item) => Promise<Result> {
  let gathered: GatheredCall<Item, Result>[] = [];
  const start = () => {
    const calls = gathered;
    gathered = [];
    void settleCalls(calls, work);
  };
  return (item) => {
    if (gathered.length === 0) queueMicrotask(start);
    return gatherInto(gathered, item);
  };
}

/** For callers that decide themselves when the work begins. */
export function gatherInto<Item, Result>(calls: GatheredCall<Item, Result>[], item: Item): Promise<Result> {
  return new Promise((resolve, reject) => {
    calls.push({ item, resolve, reject });
  });
}

/** Never rejects: a failure of the work goes to the calls that are still open. */
export async function settleCalls<Item, Result>(
  calls: readonly GatheredCall<Item, Result>[],
  work: (calls: readonly GatheredCall<Item, Result>[]) => Promise<void>,
): Promise<void> {
  if (calls.length === 0) return;
  try {
    await work(calls);
  } catch (error) {
    for (const { reject } of calls) reject(error);
  }
}

/**
 * For work that can be shared only among calls of the same kind. All kinds are done at once; a failed one doesn't hold
 * up the others.
 */
export async function settleByGroup<Item, Result>(
  calls: readonly GatheredCall<Item, Result>[],
  groupOf: (item: Item) => string,
  work: (group: string, calls: readonly GatheredCall<Item, Result>[]) => Promise<void>,
): Promise<void> {
  const groups = new Map<string, GatheredCall<Item, Result>[]>();
  for (const call of calls) {
    const group = groupOf(call.item);
    const members = groups.get(group);
    if (members) members.push(call);
    else groups.set(group, [call]);
  }
  await Promise.all(
    [...groups].map(([group, members]) => settleCalls(members, (calls) => work(group, calls))),
  );
}

/** Fails the call when its own check throws; the others go on. */
export function isAdmitted<Result>(
  { reject }: Pick<GatheredCall<never, Result>, 'reject'>,
  check: (() => void) | undefined,
): boolean {
  try {
    check?.();
    return true;
  } catch (error) {
    reject(error);
    return false;
  }
}
