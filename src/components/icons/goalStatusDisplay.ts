// How the phase of a target looks on pills and chips: always in light colours, with the target-status
// icons. Menus and lists draw goalStatusBadge, whose colours partly differ.

import type { ComponentType } from 'react';
import { lightTheme, type ThemeColorKey } from '../../ground/theme/themeTokens';
import { type GoalStatus, goalStatusFromLifecycle } from '../../shared/targets/goalStatus';
import {
  ActiveStatusIcon,
  BaselineStatusIcon,
  DeactivatedStatusIcon,
  FutureStatusIcon,
  GeneralizationStatusIcon,
  MaintenanceStatusIcon,
  MasteredStatusIcon,
  OnHoldStatusIcon,
} from './statusIcons';

type StatusIcon = ComponentType<{ size?: number; color?: string }>;

export interface GoalStatusDisplay {
  label: string;
  color: string;
  Icon: StatusIcon;
}

/**
 * The Record type makes the compiler ask for a row whenever GoalStatus gains a member. Colours are
 * kept as theme keys and resolved in goalStatusDisplay. Both future statuses share one icon and
 * differ in label and colour.
 */
const DISPLAYS: Readonly<
  Record<GoalStatus, readonly [label: string, color: ThemeColorKey, Icon: StatusIcon]>
> = {
  baseline: ['Baseline', 'statusIncomplete', BaselineStatusIcon],
  'in-progress': ['Active', 'statusInProgress', ActiveStatusIcon],
  mastered: ['Mastered', 'statusSubmitted', MasteredStatusIcon],
  maintenance: ['Maintenance', 'statusSubmitted', MaintenanceStatusIcon],
  generalization: ['Generalization', 'statusScheduled', GeneralizationStatusIcon],
  future: ['Future', 'statusScheduled', FutureStatusIcon],
  'future-unconfigured': ['Future (unconfigured)', 'statusIncomplete', FutureStatusIcon],
  'on-hold': ['On hold', 'statusScheduled', OnHoldStatusIcon],
  deactivated: ['Deactivated', 'textTertiary', DeactivatedStatusIcon],
};

/** Spellings that older rows carry beside the raw statuses. */
const OTHER_SPELLINGS = new Map<string, GoalStatus>([
  ['On Hold', 'on-hold'],
  ['Canceled', 'deactivated'],
  ['FutureUnconfigured', 'future-unconfigured'],
]);

/**
 * Accepts any string: one without a row becomes its own label, with the colour and icon of an
 * active target.
 */
export function goalStatusDisplay(status: string): GoalStatusDisplay {
  // Only own keys count, so the cast is reached with a real status and not with an inherited name
  // such as "constructor".
  const [label, color, Icon] = Object.hasOwn(DISPLAYS, status)
    ? DISPLAYS[status as GoalStatus]
    : ([status, 'statusInProgress', ActiveStatusIcon] as const);
  // Reads the light theme directly instead of the current palette, which keeps the colour the same
  // in the dark scheme.
  return { label, color: lightTheme[color], Icon };
}

/** Null when no status is stored. */
export function goalStatusDisplayFromLifecycle(
  rawStatus: string | null | undefined,
  achievementStatusId?: string | null,
): GoalStatusDisplay | null {
  // An empty string counts as no status too.
  if (!rawStatus) return null;
  // The other spellings are matched first and exactly, case included: "Canceled" becomes
  // "deactivated" and ends as the label "Deactivated", whatever the achievement status. Only texts
  // missing from that map are worked out from both arguments.
  return goalStatusDisplay(
    OTHER_SPELLINGS.get(rawStatus) ?? goalStatusFromLifecycle(rawStatus, achievementStatusId),
  );
}
