import { useEffect, useState } from 'react';
import { SEARCH_DEBOUNCE_MS } from '../../config/constants';

/** The value as it was `delay` milliseconds after its last change. */
export function useDebouncedValue<T>(value: T, delay: number = SEARCH_DEBOUNCE_MS): T {
  const [settled, setSettled] = useState(value);
  useEffect(() => {
    const timer = setTimeout(() => setSettled(value), delay);
    return () => clearTimeout(timer);
  }, [value, delay]);
  return settled;
}
