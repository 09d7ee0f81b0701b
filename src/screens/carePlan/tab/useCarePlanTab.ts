// What the care plan tab of a learner holds. It belongs to the learner's screen, not to the tab, so that time frame and
// folded groups stay as they are while another tab is shown, and the screen can mark unread comments on the tab itself.
import { type RouteProp, useFocusEffect, useRoute } from '@react-navigation/native';
import { type Ref, useCallback, useMemo, useState } from 'react';
import type { TextInput } from 'react-native';
import type { CarePlanTimeFrame } from '../../../queries/carePlan/carePlanTimeFrame';
import type { CarePlanTreeRow } from '../../../queries/carePlan/carePlanTree';
import type { StudentsParams } from '../../../routes/routes';
import { useCarePlanRole } from '../../learners/useCarePlanRole';
import { useAbcReviewEpisode } from './useAbcReviewEpisode';
import { useCarePlanRows } from './useCarePlanRows';
import { useUnreadTargets } from './useUnreadTargets';

export interface CarePlanSearch {
  /** The narrow header opens and closes the search. */
  readonly isOpen: boolean;
  readonly query: string;
  readonly setQuery: (query: string) => void;
  readonly inputRef?: Ref<TextInput>;
}

export interface CarePlanTabOptions {
  /** Unknown until the learner's record is read. */
  readonly patientName: string | undefined;
  readonly isEditor: boolean;
  /** The tab is in front. */
  readonly isShown: boolean;
  /** How often the screen came back into focus. */
  readonly focusCount: number;
  readonly search: CarePlanSearch;
}

export type CarePlanTabState = ReturnType<typeof useCarePlanTab>;

/** For the screen of the route `StudentDetails`, whose parameters it reads. */
export function useCarePlanTab(options: CarePlanTabOptions) {
  const { isEditor, isShown, focusCount } = options;
  const { patientId, episodeOfCareId, initialTab } =
    useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  const [timeFrame, setTimeFrame] = useState<CarePlanTimeFrame>(initialTab ?? 'inProgress');
  const [activeOnly, setActiveOnly] = useState(false);
  const [collapsedGroups, setCollapsedGroups] = useState<ReadonlySet<string>>(new Set());
  useReturnToGoal(setTimeFrame);

  const comments = useUnreadTargets({ patientId, episodeOfCareId, focusCount });
  const plan = useCarePlanRows({
    question: { patientId, episodeOfCareId, timeFrame, activeOnly },
    opensOnFuture: initialTab === undefined,
    isShown,
    focusCount,
    onNothingInProgress: () => setTimeFrame('future'),
  });

  const abcEpisodeId = useAbcReviewEpisode(patientId, episodeOfCareId);
  const abcReviewRole = useCarePlanRole(abcEpisodeId);

  const toggleGroup = useCallback((groupId: string) => {
    setCollapsedGroups((current) => {
      const next = new Set(current);
      if (!next.delete(groupId)) next.add(groupId);
      return next;
    });
  }, []);
  const hasReadForGoal = useReadSinceAsked(plan.rows);
  const marksComments = isEditor && !plan.hasFailed;
  const unreadTargets = useMemo(() => (marksComments ? comments : []), [marksComments, comments]);
  return {
    ...options,
    ...plan,
    hasReadForGoal,
    timeFrame,
    setTimeFrame,
    activeOnly,
    setActiveOnly,
    collapsedGroups,
    toggleGroup,
    unreadTargets,
    /** For the tab's own label. */
    hasUnreadComments: unreadTargets.length > 0,
    /** The episode whose ABC observations are offered for review, and what the user may do in it. */
    abcReview: abcEpisodeId === null ? null : { episodeOfCareId: abcEpisodeId, role: abcReviewRole },
  };
}

/**
 * Whether the rows were read after the route asked for a goal: those from before don't hold it yet. The list itself can't
 * tell, as it goes away while another time frame loads.
 */
function useReadSinceAsked(rows: readonly CarePlanTreeRow[]): boolean {
  const { scrollToGoalId } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  const [asked, setAsked] = useState({ scrollToGoalId, rows });
  if (asked.scrollToGoalId !== scrollToGoalId) setAsked({ scrollToGoalId, rows });
  return asked.scrollToGoalId === scrollToGoalId && rows !== asked.rows;
}

/** Screens that add to the plan come back with the goal to show and the time frame in which it stands. */
function useReturnToGoal(setTimeFrame: (timeFrame: CarePlanTimeFrame) => void): void {
  const { initialTab, scrollToGoalId } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  useFocusEffect(
    useCallback(() => {
      if (scrollToGoalId && initialTab) setTimeFrame(initialTab);
    }, [scrollToGoalId, initialTab, setTimeFrame]),
  );
}
