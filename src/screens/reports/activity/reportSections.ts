// Orders the targets of an activity report: by how far they are, then by goal.
import type { ActivityReportGoal, ActivityReportTarget } from '../../../queries/observations/activityReport';
import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';

export interface ReportedTarget extends ActivityReportTarget {
  /** A `GoalStatus`, or a text that is none. */
  readonly status: string;
}

export interface ReportedGoal extends Omit<ActivityReportGoal, 'targets'> {
  readonly targets: readonly ReportedTarget[];
}

export interface ReportSection {
  readonly key: string;
  readonly label: string;
  readonly goals: readonly ReportedGoal[];
}

const NEW_TARGETS = 'new';

/** In the order of the report. Every other phase belongs to the last section. */
export const ACTIVITY_REPORT_SECTIONS: readonly {
  readonly key: string;
  readonly label: string;
  readonly statuses: readonly string[];
}[] = [
  { key: 'mastered', label: 'Mastered Targets', statuses: ['mastered'] },
  {
    key: 'in-progress',
    label: 'Targets in progress',
    statuses: ['in-progress', 'baseline', 'maintenance', 'generalization'],
  },
  { key: 'on-hold-deactivated', label: 'On hold/Deactivated targets', statuses: ['on-hold', 'deactivated'] },
  { key: NEW_TARGETS, label: 'New Targets', statuses: [] },
];

/** A goal stands in each section in which it has targets. */
export function reportSections(goals: readonly ActivityReportGoal[]): ReportSection[] {
  const ordered = goals.toSorted(
    (first, second) =>
      first.domainName.localeCompare(second.domainName) || first.goalName.localeCompare(second.goalName),
  );
  return ACTIVITY_REPORT_SECTIONS.map(({ key, label }) => ({
    key,
    label,
    goals: ordered
      .map((goal) => ({ ...goal, targets: targetsIn(goal, key) }))
      .filter(({ targets }) => targets.length > 0),
  })).filter((section) => section.goals.length > 0);
}

function targetsIn({ targets }: ActivityReportGoal, sectionKey: string): ReportedTarget[] {
  return targets
    .map((target) => ({
      ...target,
      status: goalStatusFromLifecycle(target.lifecycleStatus, target.achievementStatusId),
    }))
    .filter(({ status }) => sectionOf(status) === sectionKey)
    .toSorted((first, second) => first.targetName.localeCompare(second.targetName));
}

const sectionOf = (status: string): string =>
  ACTIVITY_REPORT_SECTIONS.find(({ statuses }) => statuses.includes(status))?.key ?? NEW_TARGETS;
