import { useCallback, useState } from 'react';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { logger } from '../../../ground/logger/logger';

export interface Loaded<Value> {
  /** Null before it was read, when it isn't there and when it can't be read. */
  readonly value: Value | null;
  readonly isLoading: boolean;
  /** The last reading failed: nobody knows whether it is there. */
  readonly hasFailed: boolean;
  readonly reload: () => Promise<void>;
}

/** What a screen reads once for its form. `load` must be memoised. */
export function useLoaded<Value>(name: string, load: () => Promise<Value | null>): Loaded<Value> {
  const [value, setValue] = useState<Value | null>(null);
  const [hasFailed, setHasFailed] = useState(false);
  const read = useCallback(async () => {
    try {
      setValue(await load());
      setHasFailed(false);
    } catch (error) {
      setHasFailed(true);
      logger.child(name).error('Failed to load', error);
    }
  }, [name, load]);
  const { isLoading, reload } = useReloadableQuery(read);
  return { value, isLoading, hasFailed, reload };
}
