import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';

/**
 * The answer of the read that belongs to the latest key; `initial` before the first one. A new key reads again, without a
 * key nothing is read. A read that fails gives its own default: it must not reject.
 */
export function useReadValue<T>(key: string | null, read: () => Promise<T>, initial: T): T {
  const [value, setValue] = useState(initial);
  const readNow = useEventCallback(read);
  useEffect(() => {
    if (key === null) return undefined;
    let isCurrent = true;
    void readNow().then((answer) => {
      if (isCurrent) setValue(answer);
    });
    return () => {
      isCurrent = false;
    };
  }, [key, readNow]);
  return value;
}
