/*
 * Defines the phases of a goal's targets and picks and sorts the targets of one phase, by status
 * rank and then by description.
 */
import { type GoalStatusGroup, goalStatusGroup } from '../../../shared/targets/goalStatus';

/** The headings under which a goal lists its targets, in their order. */
export const GOAL_DETAILS_GROUPS: readonly { readonly key: GoalStatusGroup; readonly label: string }[] = [
  { key: 'inProgress', label: 'In Progress' },
  { key: 'future', label: 'Future' },
  { key: 'past', label: 'Past' },
];

/**
 * Statuses with the same number rank as equals and are then sorted by name.
 */
const SORT_KEYS = new Map<string, number>([
  ['baseline', 1],
  ['in-progress', 2],
  ['maintenance', 3],
  ['generalization', 3],
  ['on-hold', 4],
  ['future', 5],
  ['future-unconfigured', 6],
  ['proposed', 6],
  ['mastered', 7],
  ['completed', 7],
  ['deactivated', 8],
  ['cancelled', 8],
]);
/**
 * Must stay above every number in the map, so that unlisted statuses come last.
 */
const OTHER_SORT_KEY = 9;

interface ListedTarget {
  readonly status: string;
  readonly description: string;
}

export const targetStatusSortKey = (status: string): number => SORT_KEYS.get(status) ?? OTHER_SORT_KEY;

/** The targets of one heading, by phase and then by name. */
export function targetsOfGroup<Target extends ListedTarget>(
  targets: readonly Target[],
  group: GoalStatusGroup,
): Target[] {
  // `filter` makes a new array, so the in-place sort leaves the caller's alone. A 'maintenance'
  // target B and a 'generalization' target A both rank 3; the difference 0 falls through to the
  // names, and A comes first.
  return targets
    .filter(({ status }) => goalStatusGroup(status) === group)
    .sort(
      (first, second) =>
        targetStatusSortKey(first.status) - targetStatusSortKey(second.status) ||
        first.description.localeCompare(second.description),
    );
}
