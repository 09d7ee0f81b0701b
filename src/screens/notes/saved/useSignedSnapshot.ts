import { useEffect, useState } from 'react';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import {
  getSignedSessionNoteSnapshot,
  type SignedSessionNoteSnapshot,
} from '../../../queries/notes/signedNoteSnapshots';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { sessionNoteLog as log } from '../model/sessionNoteLog';

/** The session's note as it was first submitted. A submit makes it: it is read again with every status. */
export function useSignedSnapshot(
  sessionId: string,
  status: SessionStatus,
): SignedSessionNoteSnapshot | null {
  const isPreserved = featureFlagService.isEnabled('enablePreserveSignedNotes');
  const [snapshot, setSnapshot] = useState<SignedSessionNoteSnapshot | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a submit changes the status
  useEffect(() => {
    if (!isPreserved) {
      setSnapshot(null);
      return undefined;
    }
    let isCurrent = true;
    const show = (read: SignedSessionNoteSnapshot | null) => {
      if (isCurrent) setSnapshot(read);
    };
    getSignedSessionNoteSnapshot(sessionId).then(show, (error) => {
      log.warn('Failed to load signed session note snapshot', error);
      show(null);
    });
    return () => {
      isCurrent = false;
    };
  }, [sessionId, status, isPreserved]);
  return snapshot;
}
