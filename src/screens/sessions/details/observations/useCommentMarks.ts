// Which targets of a session carry comments. Read again when the screen comes to the front and after every change of a
// comment.
import { useIsFocused } from '@react-navigation/native';
import { useMemo } from 'react';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { fetchTargetCommentMarksForTargets } from '../../../../queries/targets/targetComments';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import {
  type CommentedTargets,
  type TargetCommentMarks,
  targetCommentIndicatorState,
} from '../../../notes/targetHelp/targetCommentIndicatorState';
import { useReadValue } from '../useReadValue';

const NONE: CommentedTargets = {
  unreadBcbaNote: new Set(),
  ownBcbaNote: new Set(),
  dataPointComment: new Set(),
};

/** By target. */
export function useCommentMarks(
  sessionId: string,
  targets: readonly TargetListItem[],
): ReadonlyMap<string, TargetCommentMarks> {
  const isFocused = useIsFocused();
  const userId = useAuthStore((state) => state.userId);
  const version = useDataCollectionStore((state) => state.targetCommentsVersion);
  const isOn = featureFlagService.isEnabled('enableTargetComments') && userId !== null && targets.length > 0;
  // Recording changes the targets all the time, but not which there are: the rows keep their marks, and needn't be redrawn.
  const idList = targets
    .map(({ id }) => id)
    .toSorted()
    .join();
  const ids = useMemo(() => idList.split(',').filter(Boolean), [idList]);
  const commented = useReadValue(
    isOn && isFocused ? `${userId}|${version}|${idList}` : null,
    async () => {
      const marks = await fetchTargetCommentMarksForTargets(ids, userId, sessionId);
      return {
        unreadBcbaNote: new Set(marks.unreadBcbaNote),
        ownBcbaNote: new Set(marks.ownBcbaNote),
        dataPointComment: new Set(marks.dataPointComment),
      };
    },
    NONE,
  );
  const shown = isOn ? commented : NONE;
  return useMemo(() => new Map(ids.map((id) => [id, targetCommentIndicatorState(id, shown)])), [ids, shown]);
}
