// Runs a screen's loader and tells how it stands. The loader fills the screen's own state and records its own failures;
// a new loader function is a reason to load again, so callers memoise it.
import { useCallback, useEffect, useState } from 'react';
import { useOnSyncLanded } from './useOnSyncLanded';

export interface ReloadableQueryOptions {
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
  readonly reload: () => Promise<void>;
  readonly refresh: () => Promise<void>;
}

export function useReloadableQuery(
  loader: () => Promise<unknown>,
  options: ReloadableQueryOptions = {},
): ReloadableQuery {
  const { enabled = true, reloadKey, refetchOnSyncComplete = false, refetchEnabled = enabled } = options;
  const [isLoading, setIsLoading] = useState(enabled);
  const [isRefreshing, setIsRefreshing] = useState(false);

  const reload = useCallback(() => runMarked(loader, setIsLoading), [loader]);
  const refresh = useCallback(() => runMarked(loader, setIsRefreshing), [loader]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key is there to load again
  useEffect(() => {
    if (enabled) void reload();
  }, [enabled, reload, reloadKey]);
  useOnSyncLanded(() => void loader(), refetchOnSyncComplete && refetchEnabled);
  return { isLoading, isRefreshing, reload, refresh };
}

async function runMarked(loader: () => Promise<unknown>, mark: (isRunning: boolean) => void): Promise<void> {
  mark(true);
  try {
    await loader();
  } finally {
    mark(false);
  }
}
