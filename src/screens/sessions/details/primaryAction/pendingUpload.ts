// Whether recorded data of a session still wait to be sent: until then the server has nothing to validate.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useOnForeground } from '../../../../components/hooks/useOnForeground';
import { databaseService } from '../../../../database/databaseService';
import { logger } from '../../../../ground/logger/logger';
import { syncService } from '../../../../services/sync/syncService';

const POLL_MS = 10_000;

const log = logger.child('SessionDetailsScreen');

/** Rejects when the queue can't be read. */
export async function hasPendingUpload(sessionId: string): Promise<boolean> {
  if (await databaseService.hasPendingObservationChangesForSession(sessionId)) return true;
  return (await databaseService.getEncounterAssignmentIdsWithPendingSync([sessionId])).size > 0;
}

/** Null while it isn't asked for, and when it can't be told. */
export function usePendingUpload(sessionId: string, isAsked: boolean): boolean | null {
  const [isPending, setIsPending] = useState<boolean | null>(null);
  const check = useEventCallback(async () => {
    try {
      setIsPending(await hasPendingUpload(sessionId));
    } catch (error) {
      log.warn('pending-upload check failed:', error);
      setIsPending(null);
    }
  });
  useEffect(() => {
    if (!isAsked) return undefined;
    void check();
    const timer = setInterval(() => void check(), POLL_MS);
    const unsubscribe = syncService.onStatusChange((status) => {
      if (status !== 'pushingChanges') void check();
    });
    return () => {
      clearInterval(timer);
      unsubscribe();
    };
  }, [isAsked, check]);
  useOnForeground(() => {
    if (isAsked) void check();
  });
  return isAsked ? isPending : null;
}
