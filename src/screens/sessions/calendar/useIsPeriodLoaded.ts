import { useState } from 'react';

export interface PeriodLoad {
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
  readonly isEmpty: boolean;
}

/**
 * Until the period has been loaded, its days only seem to be free. It stays loaded while it is read anew, unless its sessions
 * were taken away for that.
 */
export function useIsPeriodLoaded(period: string, { isLoading, hasFailed, isEmpty }: PeriodLoad): boolean {
  const [loaded, setLoaded] = useState({ period: '', isEmpty });
  const isLoaded = !isLoading && !hasFailed;
  if (isLoaded && (loaded.period !== period || loaded.isEmpty !== isEmpty)) setLoaded({ period, isEmpty });
  return loaded.period === period && (isLoaded || loaded.isEmpty || !isEmpty);
}
