import { useCallback, useState } from 'react';
import { type FailureLine, useReloadableQuery } from './useReloadableQuery';

export interface Loaded<Value> {
  /** Null before it was read, when it isn't there and when it can't be read. What was read before a failure stays. */
  readonly value: Value | null;
  readonly isLoading: boolean;
  /** The newest reading failed: nobody knows what is stored now. */
  readonly hasFailed: boolean;
  readonly reload: () => Promise<void>;
  /** Without a sign of it. */
  readonly readAgain: () => Promise<void>;
}

/**
 * What `load` answers; `failure` is how a failed reading is logged. `load` must be memoised: with another one, the answer to
 * the one before is gone at once.
 */
export function useLoaded<Value>(
  failure: string | FailureLine,
  load: (isNewest: () => boolean) => Promise<Value | null>,
  enabled = true,
): Loaded<Value> {
  const [answer, setAnswer] = useState<{ load: unknown; value: Value | null } | null>(null);
  const read = useCallback(
    async (isNewest: () => boolean) => {
      const value = await load(isNewest);
      if (isNewest()) setAnswer({ load, value });
    },
    [load],
  );
  const { isLoading, hasFailed, reload, readAgain } = useReloadableQuery(read, { failure, enabled });
  const isAnswered = answer?.load === load;
  return {
    value: isAnswered ? answer.value : null,
    isLoading: isLoading || (enabled && !isAnswered && !hasFailed),
    ...{ hasFailed, reload, readAgain },
  };
}
