// What the first screen doesn't need is fetched once that screen stands, while somebody signs in or types a PIN.
import { useEffect } from 'react';
import { useAuthStore } from '../stores/auth/useAuthStore';
import { loadClinicalServices } from './connectParts';

export function useLaterParts(): void {
  const isStarting = useAuthStore((state) => state.isLoading);
  useEffect(() => {
    if (isStarting) return undefined;
    const handle = requestIdleCallback(fetchLaterParts);
    return () => cancelIdleCallback(handle);
  }, [isStarting]);
}

/** What can’t be fetched now is fetched when it is first needed. */
function fetchLaterParts(): void {
  loadClinicalServices().catch(() => undefined);
}
