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

/** Not even the rarest waits for its first use: an update takes the files away from an open window. */
const LATER_PARTS = [
  loadClinicalServices,
  () => import('../services/targets/evaluateChangedTargets'),
  () => import('../screens/shell/feedback/FeedbackSheet'),
];

/** What can’t be fetched now is fetched when it is first needed. */
async function fetchLaterParts(): Promise<void> {
  for (const load of LATER_PARTS) await load().catch(() => undefined);
}
