/*
 * Reads the organisation's minimum session length once per mount and holds it as state. A failed
 * reading ends as null too, so a caller can't tell it from an organisation that sets no minimum.
 */
import { useEffect, useState } from 'react';
import { errorReporter } from '../../../../ground/reporting/errorReporter';
import { getMinimumSessionDuration } from '../../../../services/sessions/editing/sessionTimes';

/** Minutes; null when the organisation sets none, undefined until that is known. */
export function useMinimumDuration(): number | null | undefined {
  const [minimum, setMinimum] = useState<number | null>();
  useEffect(() => {
    let isOpen = true;
    getMinimumSessionDuration().then(
      (minutes) => {
        errorReporter.setTag('min_session_duration', minutes === null ? 'unconfigured' : String(minutes));
        if (isOpen) setMinimum(minutes);
      },
      () => {
        if (isOpen) setMinimum(null);
      },
    );
    return () => {
      isOpen = false;
    };
  }, []);
  return minimum;
}
