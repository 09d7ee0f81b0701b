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
  const start = async () => {
    const calls = gathered;
    gathered = [];
    try {
      await work(calls);
    } catch (error) {
      for (const { reject } of calls) reject(error);
    }
  };
  return (item) =>
    new Promise((resolve, reject) => {
      gathered.push({ item, resolve, reject });
      if (gathered.length === 1) queueMicrotask(start);
    });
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
    [...groups].map(async ([group, members]) => {
      try {
        await work(group, members);
      } catch (error) {
        for (const { reject } of members) reject(error);
      }
    }),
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
