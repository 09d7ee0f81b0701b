// A new observation of a session that is over was observed in that session: it belongs to the session's start, as all its
// data that are added later do. One that was begun while the session ran keeps its own time.
import { useEffect, useRef, useState } from 'react';
import { logger } from '../../../../ground/logger/logger';
import { resolveSessionStartIso } from '../../../../services/observations/persistence/summaryObservation';
import type { ObservedSession } from './useObservedSession';

const log = logger.child('AbcObservationEntry');

export function useLateEntryTime({ encounterServiceId, isLive }: ObservedSession, observationId: string) {
  const judged = useRef<{ observationId: string; lateFor: string | null } | null>(null);
  const [shown, setShown] = useState<{ observationId: string; iso: string } | null>(null);
  useEffect(() => {
    if (!encounterServiceId || judged.current?.observationId === observationId) return;
    judged.current = { observationId, lateFor: isLive ? null : encounterServiceId };
    if (isLive) return;
    resolveSessionStartIso(encounterServiceId).then(
      (iso) => iso && setShown({ observationId, iso }),
      (error) => log.warn('The start of an observed session could not be read', error),
    );
  }, [encounterServiceId, isLive, observationId]);
  return {
    /** Null for an observation that is made now. */
    shown: shown?.observationId === observationId ? shown.iso : null,
    /** As `shown`, read for certain. Rejects when the database doesn't answer. */
    async read(): Promise<string | null> {
      const lateFor = judged.current?.observationId === observationId ? judged.current.lateFor : null;
      return lateFor && resolveSessionStartIso(lateFor);
    },
  };
}
