// Runs a screen's loader and tells how it stands. The loader fills the screen's own state, and rejects when it can't read:
// what is shown then is no answer. A new loader function is a reason to load again, so callers memoise it.
import { useCallback, useEffect, useRef, useState } from 'react';
import { toLoggableError } from '../../ground/logger/errorMessage';
import { logger } from '../../ground/logger/logger';
import { useOnSyncLanded } from './useOnSyncLanded';

/** How a failed reading is logged. The name is the screen's. */
export interface FailureLine {
  readonly name: string;
  readonly message: string;
  readonly level?: 'error' | 'warn' | 'debug';
}

export interface ReloadableQueryOptions {
  /** Only a name for the error "Failed to load". */
  readonly failure?: string | FailureLine;
  readonly enabled?: boolean;
  /** A change loads again. */
  readonly reloadKey?: unknown;
  /** Loads again, without a sign of it, after each sync that landed. */
  readonly refetchOnSyncComplete?: boolean;
  readonly refetchEnabled?: boolean;
}

export interface ReloadableQuery {
  readonly isLoading: boolean;
  /** Pulled to refresh. */
  readonly isRefreshing: boolean;
  /** The newest reading failed: nobody knows what is stored now. */
  readonly hasFailed: boolean;
  /** None of the three rejects. */
  readonly reload: () => Promise<void>;
  readonly refresh: () => Promise<void>;
  /** Without a sign of it. */
  readonly readAgain: () => Promise<void>;
}

/** Gets a question that tells whether its run is still the newest: late answers are dropped. */
export type Loader = (isNewest: () => boolean) => Promise<unknown>;

export function useReloadableQuery(loader: Loader, options: ReloadableQueryOptions = {}): ReloadableQuery {
  const { enabled = true, reloadKey, refetchOnSyncComplete = false, refetchEnabled = enabled } = options;
  const { failure = 'useReloadableQuery' } = options;
  const line = typeof failure === 'string' ? { name: failure, message: 'Failed to load' } : failure;
  const { name, message, level = 'error' }: FailureLine = line;
  const [isLoading, setIsLoading] = useState(enabled);
  const [isRefreshing, setIsRefreshing] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const newestRun = useRef(0);
  const isFailing = useRef(false);

  const run = useCallback(
    async (mark?: (isRunning: true) => void) => {
      newestRun.current += 1;
      const ownRun = newestRun.current;
      const isNewest = () => ownRun === newestRun.current;
      mark?.(true);
      let failed = false;
      try {
        await loader(isNewest);
      } catch (error) {
        failed = true;
        // The attempts that follow it say nothing new.
        logger.child(name)[isFailing.current ? 'debug' : level](message, toLoggableError(error));
      }
      isFailing.current = failed;
      // The answer of an earlier run was dropped: the newest ends the waiting for all.
      if (!isNewest()) return;
      setHasFailed(failed);
      setIsLoading(false);
      setIsRefreshing(false);
    },
    [loader, name, message, level],
  );
  const reload = useCallback(() => run(setIsLoading), [run]);
  const refresh = useCallback(() => run(setIsRefreshing), [run]);
  const readAgain = useCallback(() => run(), [run]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is there to load again
  useEffect(() => {
    if (enabled) void reload();
  }, [enabled, reload, reloadKey]);
  useOnSyncLanded(() => void readAgain(), refetchOnSyncComplete && refetchEnabled, hasFailed);
  return { isLoading, isRefreshing, hasFailed, reload, refresh, readAgain };
}
