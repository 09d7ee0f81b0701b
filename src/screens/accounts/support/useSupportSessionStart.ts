import { useCallback, useState } from 'react';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { startSupportSessionFor } from './startSupportSessionFor';

export interface SupportSessionStart {
  /** Settles when the attempt has ended, however it ended. */
  readonly start: (targetEmail: string) => Promise<void>;
  readonly starting: boolean;
  readonly error: string | null;
}

/** The support form's way to a session. */
export function useSupportSessionStart(): SupportSessionStart {
  const [starting, setStarting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const start = useCallback(async (targetEmail: string) => {
    setStarting(true);
    setError(null);
    try {
      setError(await withAccountLifecycle(() => startSupportSessionFor(targetEmail.trim())));
    } finally {
      setStarting(false);
    }
  }, []);
  return { start, starting, error };
}
