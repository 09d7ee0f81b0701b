// What the data collection screen shows and allows, worked out anew for every drawing from the route and the store: live
// entry, a look ahead before the session, a summary after it, or edits.
import type { DataCollectionParams } from '../../../routes/routes';
import { isAbcObservationMeasure } from '../../../services/observations/abcMeasureRules';
import {
  isBeforeToday,
  isObservationEditOffered,
  isTodayOrLater,
  isUnstartedWithoutData,
  type LiveCollectionDisabledReason,
  liveCollectionDisabledMessage,
  liveCollectionDisabledReason,
  normalizeStatusKey,
  type PostSessionMode,
  postSessionMode,
} from '../../../services/observations/collectionGating';
import { isTarget, type TargetListItem } from '../../../services/observations/TargetListItem';
import { isSkillCountTarget } from '../../../services/observations/targetRules';
import { hasBegun } from '../../../services/observations/taskAnalysisSteps';
import type { DataCollectionFields } from '../../../stores/observations/DataCollectionState';

export interface CollectionView {
  readonly encounterAssignmentId: string;
  /** Null until it is loaded. */
  readonly target: TargetListItem | null;
  readonly status: string;
  readonly isInProgress: boolean;
  readonly isReadOnly: boolean;
  /** The signed-in user provides the session. */
  readonly isSessionOwner: boolean;
  readonly isEditMode: boolean;
  readonly isEditOffered: boolean;
  readonly isAbcTarget: boolean;
  /** Null while live data can be collected. */
  readonly disabledReason: LiveCollectionDisabledReason | null;
  readonly cardMode: PostSessionMode;
  readonly isLiveMode: boolean;
  readonly bannerText: string | null;
  readonly initialTab: 'instructions' | 'observation';
  /** Another screen has loaded another session since: nothing can be recorded for this one now. */
  readonly isOtherSessionLoaded: boolean;
}

type CollectedState = Pick<
  DataCollectionFields,
  | 'listItems'
  | 'encounterAssignmentId'
  | 'sessionStatus'
  | 'currentTarget'
  | 'currentTargetEncounterAssignmentId'
  | 'isTargetDetailLoading'
  | 'currentComponents'
  | 'currentTrials'
  | 'isEditMode'
>;

export function describeCollection(
  route: DataCollectionParams,
  state: CollectedState,
  isAbcEnabled: boolean,
): CollectionView {
  const { encounterAssignmentId, startDate, readOnly: isReadOnly = false } = route;
  const { isSessionOwner = !isReadOnly } = route;
  const { isEditMode } = state;
  const target = loadedTarget(route, state);
  const status = route.sessionStatus ?? state.sessionStatus ?? 'in_progress';
  const disabledReason = liveCollectionDisabledReason({ sessionStatus: status, startDate });
  const isStartDatePast = isBeforeToday(startDate);

  const hasEntries = state.currentComponents.length > 0 || state.currentTrials.some(hasBegun);
  const hasObservations = target !== null && (target.hasObservations || hasEntries);
  const isZeroConfirmed = target?.confirmedZero === true;
  const encounterServiceHasData = state.listItems.some(
    (item) => isTarget(item) && (item.hasObservations || item.confirmedZero === true),
  );

  const cardMode =
    disabledReason === 'session_not_started'
      ? 'default'
      : postSessionMode({
          sessionStatus: status,
          isBehavior: target?.type === 'behavior',
          hasObservations,
          isZeroConfirmed,
          isSkillCountTarget: target !== null && isSkillCountTarget(target),
          isSessionOwner,
          isStartDatePast,
        });
  const isLiveMode = cardMode === 'default' && !isReadOnly && disabledReason === null && isSessionOwner;
  // Edits begin with copies of what was recorded.
  const isEditOffered =
    target !== null &&
    !state.isTargetDetailLoading &&
    isObservationEditOffered({
      sessionStatus: status,
      isSessionOwner,
      isObservationTabActive: true,
      isEditMode,
      isStartDateTodayOrFuture: isTodayOrLater(startDate),
      encounterServiceHasData,
      isStartDateFuture: disabledReason === 'session_future',
    });
  return {
    encounterAssignmentId,
    target,
    status,
    isInProgress: normalizeStatusKey(status) === 'in_progress',
    isReadOnly,
    isSessionOwner,
    isEditMode,
    isEditOffered,
    isAbcTarget: isAbcEnabled && isAbcObservationMeasure(target?.formOfMeasureDetail),
    disabledReason,
    cardMode,
    isLiveMode,
    bannerText: liveCollectionDisabledMessage({
      reason: disabledReason,
      isLiveMode,
      isEditMode,
      isSessionOwner,
      isStartDatePast,
      encounterServiceHasData,
      isEditOffered,
    }),
    initialTab: isUnstartedWithoutData({ sessionStatus: status, hasObservations, isZeroConfirmed })
      ? 'instructions'
      : 'observation',
    isOtherSessionLoaded:
      state.encounterAssignmentId !== null && state.encounterAssignmentId !== encounterAssignmentId,
  };
}

/** The store may hold the target of another screen until this one has its focus back. */
function loadedTarget(
  { targetId, encounterAssignmentId }: DataCollectionParams,
  { currentTarget, currentTargetEncounterAssignmentId: sessionId }: CollectedState,
): TargetListItem | null {
  return currentTarget?.id === targetId && sessionId === encounterAssignmentId ? currentTarget : null;
}

/** Before the session's day or its start, entry controls are shown and can't be used. */
export function isBeforeSession({ disabledReason }: CollectionView): boolean {
  return disabledReason === 'session_not_started' || disabledReason === 'session_future';
}
