import { useEffect, useMemo, useState } from 'react';

const RENEWAL_MS = 60_000;

/** The present time for relative times, renewed every minute and whenever `occasion` changes. */
export function useMinuteClock(occasion: unknown): Date {
  const [minutes, setMinutes] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const clock = setInterval(() => setMinutes((count) => count + 1), RENEWAL_MS);
    return () => clearInterval(clock);
  }, [occasion]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  return useMemo(() => new Date(), [occasion, minutes]);
}
