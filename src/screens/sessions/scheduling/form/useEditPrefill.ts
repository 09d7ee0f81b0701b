// Fills the form with the session that it edits, and again when that has changed meanwhile, until the user changes something.
// Should the database close while it is read, nothing is used, and the filling begins again when it is open.
import { useEffect, useState } from 'react';
import { useDatabaseReady } from '../../../../components/hooks/useDatabaseReady';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../../components/hooks/useFollowStoredData';
import { databaseService } from '../../../../database/databaseService';
import { log } from './formLog';
import { readStoredForm, type StoredForm } from './readStoredForm';

export interface EditPrefillOptions {
  /** Absent for a new session. */
  readonly sessionId: string | undefined;
  readonly userId: string | null;
  /** The user has changed nothing yet. */
  readonly isUntouched: boolean;
  readonly onRead: (stored: StoredForm) => void;
  readonly onEnd: () => void;
}

export interface EditPrefill {
  /** The newest reading failed: nobody knows what is stored. */
  readonly hasFailed: boolean;
  readonly readAgain: () => void;
}

export function useEditPrefill(options: EditPrefillOptions): EditPrefill {
  const { sessionId, userId, isUntouched, ...callbacks } = options;
  const isReady = useDatabaseReady();
  const [hasRun, setHasRun] = useState(false);
  const [hasFailed, setHasFailed] = useState(false);
  const onRead = useEventCallback(callbacks.onRead);
  const onEnd = useEventCallback(callbacks.onEnd);

  useEffect(() => {
    if (!sessionId || hasRun) return undefined;
    if (!isReady) {
      log.note('edit pre-fill: database closed, loading when it opens');
      return undefined;
    }
    let isCurrent = true;
    const isUsable = () => isCurrent && databaseService.isReady();
    readStoredForm(sessionId, userId)
      .then((stored) => {
        if (!isUsable()) return;
        setHasFailed(false);
        if (stored) onRead(stored);
      })
      .catch((error) => {
        if (!isUsable()) return;
        log.warn('Failed to load session for edit:', error);
        setHasFailed(true);
      })
      .finally(() => {
        if (isUsable()) setHasRun(true);
      });
    return () => {
      isCurrent = false;
    };
  }, [sessionId, userId, isReady, hasRun, onRead]);

  useFollowStoredData(() => setHasRun(false), sessionId !== undefined && isUntouched);

  // Only once the form shows what was read: until then its own lists must stand still.
  useEffect(() => {
    if (hasRun) onEnd();
  }, [hasRun, onEnd]);
  return { hasFailed, readAgain: () => setHasRun(false) };
}
