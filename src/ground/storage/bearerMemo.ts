// Remembers one secret in memory, because the access token is read for every request and each keychain read is a
// round trip to the host. A read that overlaps a write never leaves a stale answer behind.

export interface BearerMemo {
  read(load: () => Promise<string | null>): Promise<string | null>;
  /** Runs the write; a written value is remembered, `null` (a removal) is not. */
  write<T>(run: () => Promise<T>, value: string | null): Promise<T>;
}

export function createBearerMemo(): BearerMemo {
  let remembered: string | null | undefined;
  let pending: Promise<string | null> | undefined;
  let generation = 0;

  const invalidate = () => {
    remembered = undefined;
    pending = undefined;
    generation += 1;
    return generation;
  };

  return {
    async read(load) {
      if (remembered !== undefined) return remembered;
      if (pending) return pending;
      const startedIn = generation;
      const read = load()
        .then((value) => {
          if (generation === startedIn) remembered = value;
          return value;
        })
        .finally(() => {
          if (pending === read) pending = undefined;
        });
      pending = read;
      return read;
    },

    async write(run, value) {
      const ownGeneration = invalidate();
      let isWritten = false;
      try {
        const result = await run();
        isWritten = true;
        return result;
      } finally {
        const isUndisturbed = generation === ownGeneration;
        invalidate();
        if (isWritten && isUndisturbed && value !== null) remembered = value;
      }
    },
  };
}
