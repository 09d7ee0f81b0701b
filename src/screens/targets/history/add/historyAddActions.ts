// What can be added to the history of a target or an objective: a data point, a change of conditions, a comment.
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { type HistoryNavigation, openNewDataPoint } from '../dataPointRoutes';
import { isAbcObservationObjective } from './isAbcObservationObjective';

export interface HistoryAddOptions {
  readonly targetId: string;
  readonly formOfMeasure: string | null | undefined;
  readonly patientName?: string;
  /** As shown; missing while it isn't known. */
  readonly normalisedStatus: string | null | undefined;
  readonly navigation: HistoryNavigation;
  /**
   * Offered unless this is false, whereas `showComment` must be true: leaving both out hides only
   * the comment.
   */
  readonly showConditionChange?: boolean;
  readonly showComment?: boolean;
  readonly targetName?: string;
  /**
   * Only an explicit false blocks adding; undefined doesn't.
   */
  readonly canEditCarePlan?: boolean;
  /**
   * Decides between baseline and ordinary data, and whether a baseline can have a condition
   * change.
   */
  readonly hasData: boolean;
  /** Both are needed to add an ABC observation. */
  readonly behaviorName?: string;
  readonly patientId?: string;
}

export interface HistoryAddAction {
  readonly label: string;
  readonly onPress: () => void;
}

export interface HistoryAddActions {
  readonly addData?: HistoryAddAction;
  readonly addConditionChange?: HistoryAddAction;
  readonly addComment?: HistoryAddAction;
}

/**
 * This list shuts data out, while the next one lets condition changes in. A status in neither,
 * such as 'baseline', can take data but needs its own rule for condition changes.
 */
const CLOSED_STATUSES: readonly string[] = ['mastered', 'on-hold', 'deactivated', 'future-unconfigured'];
const TAUGHT_STATUSES: readonly string[] = ['in-progress', 'maintenance', 'generalization'];

/** Null when nothing can be added. */
export function historyAddActions(options: HistoryAddOptions): HistoryAddActions | null {
  if (options.canEditCarePlan === false) return null;
  const actions = {
    addData: addDataAction(options),
    addConditionChange: addConditionChangeAction(options),
    addComment: addCommentAction(options),
  };
  // All three keys exist even when their values are undefined, so the values are tested, not the
  // keys.
  return Object.values(actions).some(Boolean) ? actions : null;
}

/** In the order in which they are offered. */
export const listHistoryAddActions = (actions: HistoryAddActions | null): HistoryAddAction[] =>
  [actions?.addData, actions?.addConditionChange, actions?.addComment].flatMap((action) => action ?? []);

function addDataAction(options: HistoryAddOptions): HistoryAddAction | undefined {
  const { targetId, formOfMeasure, normalisedStatus, navigation, hasData, behaviorName, patientId } = options;
  // An unknown status offers no data entry, as it can't be told whether the target is closed.
  // Comments don't depend on this.
  if (!normalisedStatus || CLOSED_STATUSES.includes(normalisedStatus)) return undefined;
  if (isAbcObservationObjective(formOfMeasure)) {
    if (!behaviorName || !patientId) return undefined;
    const params = { patientId, goalId: targetId, behaviorName };
    return {
      label: 'Add data',
      onPress: () => navigation.navigate('AbcCapture', { screen: 'AbcObservationEntry', params }),
    };
  }
  // Without data, 'maintenance' still counts as baseline, but 'in-progress' doesn't. 'baseline'
  // and 'future' count as such even with data.
  const isBaseline =
    normalisedStatus === 'baseline' ||
    normalisedStatus === 'future' ||
    (!hasData && normalisedStatus !== 'in-progress');
  return {
    label: isBaseline ? 'Add baseline data' : 'Add data',
    // The form of measure goes along, and `openNewDataPoint` does the navigating.
    onPress: () =>
      openNewDataPoint(navigation, formOfMeasure, {
        targetId,
        patientName: options.patientName,
        targetStatus: normalisedStatus,
      }),
  };
}

function addConditionChangeAction(options: HistoryAddOptions): HistoryAddAction | undefined {
  const { targetId, targetName, patientName, normalisedStatus, navigation, showConditionChange } = options;
  // A taught status is enough by itself; a baseline needs data first. A missing status becomes '',
  // which is in no list.
  const canChange =
    TAUGHT_STATUSES.includes(normalisedStatus ?? '') || (normalisedStatus === 'baseline' && options.hasData);
  if (showConditionChange === false || !canChange) return undefined;
  return {
    label: 'Add condition change',
    onPress: () =>
      navigation.navigate('ConditionChange', { targetId, targetName, patientName, canEdit: true }),
  };
}

/**
 * Looks at no status, so a mastered target can still get a comment. The feature flag is read each
 * time the actions are built. No comment id is passed, which makes the comment screen open an
 * empty form.
 */
function addCommentAction(options: HistoryAddOptions): HistoryAddAction | undefined {
  const { targetId, targetName, patientName, navigation, showComment = false } = options;
  if (!showComment || !featureFlagService.isEnabled('enableTargetComments')) return undefined;
  return {
    label: 'Add comment',
    onPress: () => navigation.navigate('TargetComment', { targetId, targetName, patientName }),
  };
}
