// Keeps the list to one thing at a time: one account that is being opened or removed, and one question about removing.
import { useCallback, useRef, useState } from 'react';
import type { AccountKey } from '../../config/environmentKeys';

export interface RowGuards {
  /** The account that something is being done with. */
  readonly busyKey: AccountKey | null;
  /** It is signed out or taken off the device. */
  readonly isRemoving: boolean;
  /** True at once, before the screen is drawn again. */
  readonly isBusy: () => boolean;
  readonly setBusy: (key: AccountKey | null, isRemoving?: boolean) => void;
  /** Runs the preparation of a question unless another is prepared, or an account is busy. */
  readonly prepare: (work: () => Promise<void>) => Promise<void>;
}

export function useRowGuards(): RowGuards {
  const busy = useRef<AccountKey | null>(null);
  const isPreparing = useRef(false);
  const [busyKey, setBusyKey] = useState<AccountKey | null>(null);
  const [isRemoving, setIsRemoving] = useState(false);

  const isBusy = useCallback(() => busy.current !== null, []);
  const setBusy = useCallback((key: AccountKey | null, removes = false) => {
    busy.current = key;
    setBusyKey(key);
    setIsRemoving(removes);
  }, []);
  const prepare = useCallback(async (work: () => Promise<void>) => {
    if (busy.current !== null || isPreparing.current) return;
    isPreparing.current = true;
    try {
      await work();
    } finally {
      isPreparing.current = false;
    }
  }, []);
  return { busyKey, isRemoving, isBusy, setBusy, prepare };
}
