// Which of the listed targets carry comments. Read again whenever comments are saved or read.
import { useEffect, useState } from 'react';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { loadTargetCommentMarks } from '../../../queries/targets/targetComments';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CommentedTargets } from '../../notes/targetHelp/targetCommentIndicatorState';

/**
 * One shared object, so that setting it again while it is already the state causes no redraw.
 */
const NONE: CommentedTargets = {
  unreadBcbaNote: new Set(),
  ownBcbaNote: new Set(),
  dataPointComment: new Set(),
};

/**
 * The marks of the last read stay until the next one arrives, so they don't flicker when the
 * version goes up.
 */
export function useTargetCommentMarks(targetIds: readonly string[], userId: string | null): CommentedTargets {
  const [marks, setMarks] = useState(NONE);
  const version = useDataCollectionStore((state) => state.targetCommentsVersion);
  const sessionId = useDataCollectionStore((state) => state.encounterServiceId);
  const isEnabled = featureFlagService.isEnabled('enableTargetComments');
  // Gives the effect a text to compare, so a new array with the same ids doesn't load again: b, a
  // and a, b both become "a,b". The copy keeps sort from reordering the caller's array.
  const key = [...targetIds].sort().join(',');

  // biome-ignore lint/correctness/useExhaustiveDependencies: the marks change with the version
  useEffect(() => {
    if (!isEnabled || !userId || !sessionId || !key) {
      setMarks(NONE);
      return undefined;
    }
    // The cleanup turns this off, so a slow answer for earlier ids can't overwrite a later one.
    let isWanted = true;
    void loadTargetCommentMarks(key.split(','), userId, sessionId).then((read) => {
      if (!isWanted) return;
      setMarks({
        unreadBcbaNote: new Set(read.unreadBcbaNote),
        ownBcbaNote: new Set(read.ownBcbaNote),
        dataPointComment: new Set(read.dataPointComment),
      });
    });
    return () => {
      isWanted = false;
    };
  }, [isEnabled, userId, sessionId, key, version]);
  return marks;
}
