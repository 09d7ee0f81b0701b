// How the phase of a target looks in menus and lists, in the caller's palette and with glyphs of the icon
// font. Aliases of a status look like the status itself.

import {
  type ChosenGoalStatus,
  GOAL_STATUS_MENU_ORDER,
  GOAL_STATUS_OPTIONS,
  isGoalStatusTransitionAllowed,
} from './goalStatus';

/**
 * Names of palette entries, not colours: the tables below hold these names and the caller's
 * palette turns them into colours, so one table serves light and dark.
 */
type StatusColor =
  | 'statusIncomplete'
  | 'statusInProgress'
  | 'statusScheduled'
  | 'statusReadyToSubmit'
  | 'statusCanceled'
  | 'textSecondary';

/** The light or the dark palette of the theme. */
type StatusPalette = Readonly<Record<StatusColor, string>>;

export interface GoalStatusBadge {
  color: string;
  /** Glyph name of the icon font. */
  icon: string;
  label: string;
}

export interface GoalStatusMenuOption {
  label: string;
  value: ChosenGoalStatus;
  disabled: boolean;
  icon: string;
  iconColor: string;
}

/**
 * Read by goalStatusColor only. Badges take their colour from BADGES, so a status whose colour
 * changes has to be changed in both tables.
 */
const COLORS = new Map<string, StatusColor>([
  ['in-progress', 'statusInProgress'],
  ['active', 'statusInProgress'],
  ['baseline', 'statusIncomplete'],
  ['future-unconfigured', 'statusIncomplete'],
  ['future', 'statusScheduled'],
  ['proposed', 'statusScheduled'],
  ['on-hold', 'statusScheduled'],
  ['generalization', 'statusScheduled'],
  ['maintenance', 'statusReadyToSubmit'],
  ['mastered', 'statusReadyToSubmit'],
  ['completed', 'statusReadyToSubmit'],
  ['deactivated', 'statusCanceled'],
  ['cancelled', 'statusCanceled'],
]);

type Badge = readonly [color: StatusColor, icon: string, label: string];

/**
 * Shared by the aliases in BADGES, so that 'active' and 'in-progress' can't drift apart.
 */
const ACTIVE_BADGE: Badge = ['statusInProgress', 'ellipse', 'Active'];
const MASTERED_BADGE: Badge = ['statusReadyToSubmit', 'star', 'Mastered'];
const ON_HOLD_BADGE: Badge = ['statusScheduled', 'pause', 'On hold'];
const DEACTIVATED_BADGE: Badge = ['statusCanceled', 'close', 'Deactivated'];
const FUTURE_BADGE: Badge = ['statusScheduled', 'time-outline', 'Future'];

/**
 * Keys match exactly, case included: 'Active' finds no entry and gets the fallback of
 * goalStatusBadge.
 */
const BADGES = new Map<string, Badge>([
  ['baseline', ['statusIncomplete', 'bar-chart-outline', 'Baseline']],
  ['in-progress', ACTIVE_BADGE],
  ['active', ACTIVE_BADGE],
  ['mastered', MASTERED_BADGE],
  ['mastery', MASTERED_BADGE],
  ['completed', MASTERED_BADGE],
  ['maintenance', ['statusReadyToSubmit', 'build-outline', 'Maintenance']],
  ['generalization', ['statusScheduled', 'expand-outline', 'Generalization']],
  ['on-hold', ON_HOLD_BADGE],
  ['on_hold', ON_HOLD_BADGE],
  ['deactivated', DEACTIVATED_BADGE],
  ['cancelled', DEACTIVATED_BADGE],
  ['future-unconfigured', ['statusIncomplete', 'time-outline', 'Future (unconfigured)']],
  ['future', FUTURE_BADGE],
  ['proposed', FUTURE_BADGE],
  ['past', ['statusCanceled', 'time', 'Past']],
]);

export function goalStatusColor(status: string | null | undefined, palette: StatusPalette): string {
  // Null and undefined are looked up as '', which has no entry, so they end at 'textSecondary' as
  // an unknown status does.
  return palette[COLORS.get(status ?? '') ?? 'textSecondary'];
}

export function goalStatusBadge(status: string | null | undefined, palette: StatusPalette): GoalStatusBadge {
  // A status without an entry shows its own text: 'archived' becomes the label 'archived' beside
  // an outlined ellipse. The || is needed because '' must give 'Unknown' too, where ?? would let
  // it through as an empty label.
  const [color, icon, label] =
    BADGES.get(status ?? '') ?? (['statusCanceled', 'ellipse-outline', status || 'Unknown'] as const);
  return { color: palette[color], icon, label };
}

/** The entries of a status menu, in the given order; those out of reach are disabled. */
export function goalStatusMenuOptions(
  current: string | null | undefined,
  hasData: boolean,
  hasActiveData: boolean,
  palette: StatusPalette,
  order: readonly string[] = GOAL_STATUS_MENU_ORDER,
): GoalStatusMenuOption[] {
  // flatMap lets a candidate without an option yield no entry, while the others keep the order
  // given.
  return order.flatMap((candidate) => {
    const option = GOAL_STATUS_OPTIONS.find(({ value }) => value === candidate);
    if (!option) return [];
    // The label is taken from the option instead, so the wording of the menu doesn't depend on the
    // badge's.
    const { icon, color } = goalStatusBadge(option.value, palette);
    return {
      label: option.label,
      value: option.value,
      disabled: !isGoalStatusTransitionAllowed(option.value, current, hasData, hasActiveData),
      icon,
      iconColor: color,
    };
  });
}
