import { useEffect, useState } from 'react';

const RENEWAL_MS = 60_000;

/** The present time for relative times, renewed every minute and whenever `occasion` changes. */
export function useMinuteClock(occasion: unknown): Date {
  const [now, setNow] = useState(() => new Date());
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    setNow(new Date());
    const clock = setInterval(() => setNow(new Date()), RENEWAL_MS);
    return () => clearInterval(clock);
  }, [occasion]);
  return now;
}
