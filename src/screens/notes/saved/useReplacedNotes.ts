import { useCallback, useEffect, useState } from 'react';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { type ReplacedNote, readReplacedNotes } from '../../../queries/notes/replacedNotes';
import { sessionNoteLog as log } from '../model/sessionNoteLog';

/** What was written here for the session and gave way to another device's note. `isSheetOpen`: it may be saved after all. */
export function useReplacedNotes(sessionId: string, isSheetOpen: boolean) {
  const [notes, setNotes] = useState<readonly ReplacedNote[]>([]);
  const read = useCallback(() => {
    readReplacedNotes(sessionId).then(setNotes, (error) => log.warn('Failed to read replaced notes:', error));
  }, [sessionId]);
  useEffect(() => {
    if (!isSheetOpen) read();
  }, [isSheetOpen, read]);
  useFollowStoredData(read);
  return { notes, read };
}
