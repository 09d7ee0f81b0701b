// What the help of a session's target list says: how many targets are shown, why the others are left off, and which ones
// a session lists at all.
import type { HelpNow } from '../../../components/modals/HelpNowBox';
import { joinWithAnd } from '../../../services/notes/narrative/textRules';
import {
  HIDDEN_REASON_PHRASES,
  isNoneShownOrNoData,
  MISSING_TARGET_HINT,
} from '../../../services/observations/hiddenTargetNotices';
import {
  isCollectableLifecycleStatus,
  type TargetInclusion,
} from '../../../services/observations/TargetInclusion';
import { GOAL_STATUS_OPTIONS, type GoalStatusOption } from '../../../shared/targets/goalStatus';

/**
 * The same phrases label the rows of the notice and open the points of the answer, so both name a
 * reason alike. The key with a hyphen can't be a variable name and has to be renamed.
 */
const { status, unassigned, unconfigured, 'created-after': createdAfter } = HIDDEN_REASON_PHRASES;

/** `noticeText` is the notice above the list; it stands alone where counts would say nothing. */
export function hiddenTargetsNotice(noticeText: string, inclusion: TargetInclusion): HelpNow {
  if (isNoneShownOrNoData(inclusion)) return { title: noticeText, rows: [] };
  // This order decides between equal counts, because toSorted is stable.
  const reasons = [
    { count: inclusion.hiddenByStatus, label: status },
    { count: inclusion.hiddenByAssignment, label: unassigned },
    { count: inclusion.hiddenByUnconfigured, label: unconfigured },
    { count: inclusion.hiddenByCreatedAfter, label: createdAfter },
  ];
  // Reasons that hide nothing are dropped and the rest go from the greatest count down. With 1
  // hidden by status and 3 by assignment, the row for assignment comes first and the other two are
  // missing.
  return {
    title: `Showing ${inclusion.shown} of ${inclusion.loaded} targets`,
    rows: reasons.filter(({ count }) => count > 0).toSorted((first, second) => second.count - first.count),
    note: MISSING_TARGET_HINT,
  };
}

/**
 * The lifecycle check takes both values of an option, so an option can't be judged by dbValue
 * alone.
 */
const isListed = ({ dbValue, achievementStatusId }: GoalStatusOption): boolean =>
  isCollectableLifecycleStatus(dbValue, achievementStatusId);

/**
 * Names keep the order of GOAL_STATUS_OPTIONS.
 */
const phaseNames = (isNamed: (option: GoalStatusOption) => boolean): string =>
  joinWithAnd(GOAL_STATUS_OPTIONS.filter(isNamed).map(({ label }) => label));

/**
 * Built once, when the module loads. The two lists of phases come from one predicate and its
 * negation, so each option is named in exactly one of them, and a new option appears without a
 * change here.
 */
export const hiddenTargetsAnswer: string = [
  'This list shows only the care plan targets that can be worked on in this session. A target is left off when it is:',
  `• ${status}: ${phaseNames(isListed)} targets are listed; ${phaseNames((option) => !isListed(option))} targets are not.`,
  `• ${unassigned}: the provider must be on the target’s care team.`,
  `• ${unconfigured}: for example, a task analysis with no steps, or a target with no form of measure.`,
  `• ${createdAfter}: it was added to the care plan after the session was scheduled to end.`,
  'A target that already has data from this session stays listed, even if it is later mastered, put on hold or unassigned.',
  'Once a session is submitted, it lists only the targets it collected data on.',
  'Care plan changes made on another device show up after Vima syncs. If a target is still missing, contact your BCBA.',
].join('\n\n');
