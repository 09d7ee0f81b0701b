// The organisation's reminders while a session runs: a rule speaks up when too little was collected after some time. A
// rule that can't be read is dropped.

import { logger } from '../../ground/logger/logger';
import { getEnvironmentVariableString } from '../../queries/environmentVariables';
import { toIsoUtc } from '../../shared/time/dates';

export type GuidanceMetric = 'targets' | 'programs' | 'trials' | 'behavior-data';

export interface GuidanceRule {
  readonly id: string;
  readonly metric: GuidanceMetric;
  /**
   * The rule is met as soon as the collected figure equals this number.
   */
  readonly threshold: number;
  readonly evaluateAfterMinutes: number;
  readonly message: string;
  readonly enabled: boolean;
}

export interface GuidanceStats {
  readonly elapsedMinutes: number;
  readonly targetsCollected: number;
  readonly programsCollected: number;
  readonly trialsCollected: number;
  readonly behaviorsDocumented: number;
}

export interface GuidanceTarget {
  readonly type: string;
  readonly goalName?: string | null;
  readonly totalTrials?: number | null;
  readonly hasObservations?: boolean;
  /**
   * Counts as collected even without observations: zero was the finding.
   */
  readonly confirmedZero?: boolean;
}

const RULES_VARIABLE = 'kvt_InSessionClinicalGuidanceRules';
const MINUTE_MS = 60_000;

/**
 * The keys must be lower case, because `toRule` trims and lower-cases the stored name before it
 * looks here.
 */
const METRIC_NAMES: Readonly<Record<string, GuidanceMetric>> = {
  targets: 'targets',
  target: 'targets',
  'targets-collected': 'targets',
  targets_collected: 'targets',
  programs: 'programs',
  program: 'programs',
  goals: 'programs',
  goal: 'programs',
  trials: 'trials',
  trial: 'trials',
  'behavior-data': 'behavior-data',
  behavior_data: 'behavior-data',
  'behavior data': 'behavior-data',
  behaviors: 'behavior-data',
  behavior: 'behavior-data',
};

/**
 * Must name a field of `GuidanceStats` for each metric; `triggeredGuidanceRules` reads the figure
 * through it.
 */
const STAT_OF_METRIC = {
  targets: 'targetsCollected',
  programs: 'programsCollected',
  trials: 'trialsCollected',
  'behavior-data': 'behaviorsDocumented',
} as const;

const log = logger.child('inSessionGuidance');

export async function loadInSessionGuidanceRules(): Promise<GuidanceRule[]> {
  return parseGuidanceRules(await getEnvironmentVariableString(RULES_VARIABLE));
}

/**
 * Never throws on bad text: null, blank text and broken JSON give an empty list, and only broken
 * JSON is logged.
 */
export function parseGuidanceRules(text: string | null): GuidanceRule[] {
  if (!text?.trim()) return [];
  let stored: unknown;
  try {
    stored = JSON.parse(text);
  } catch (error) {
    log.warn('Failed to parse in-session clinical guidance rules', error);
    return [];
  }
  // Accepts a bare array or an object with `rules`. `Object()` turns null into an empty object and
  // wraps a number, so reading `rules` yields undefined instead of throwing.
  const list: unknown = Array.isArray(stored) ? stored : Object(stored).rules;
  const rules = (Array.isArray(list) ? list : []).map(toRule).filter((rule) => rule !== null);
  // The map keeps the last rule for each id. Rules with equal minutes are ordered by message.
  return [...new Map(rules.map((rule) => [rule.id, rule])).values()].sort(
    (first, second) =>
      first.evaluateAfterMinutes - second.evaluateAfterMinutes || first.message.localeCompare(second.message),
  );
}

function toRule(stored: unknown): GuidanceRule | null {
  // A null entry becomes an empty object here, fails the checks below and is dropped like other
  // unreadable rules.
  const { id, metric: metricName, threshold, message, enabled, ...times } = Object(stored);
  // The first name that is neither null nor undefined wins, even if its value is invalid: -1 is
  // not passed over for `whenMinutes`.
  const minutes = times.evaluateAfterMinutes ?? times.whenMinutes ?? times.evaluateAfter;
  const key = String(metricName).trim().toLowerCase();
  // The own-property check keeps a name such as "constructor" from finding an inherited member.
  const metric = Object.hasOwn(METRIC_NAMES, key) ? METRIC_NAMES[key] : undefined;
  const isValid = isNotNegative(threshold) && isNotNegative(minutes) && typeof message === 'string';
  const words = isValid ? message.trim() : '';
  if (!metric || !words) return null;
  // Without an id one is built from the content, such as "programs:2:20:Later", so equal rules
  // without ids collapse into one. Only the boolean `false` switches a rule off; a missing value
  // leaves it on.
  return {
    id: id ? String(id) : [metric, threshold, minutes, words].join(':'),
    metric,
    threshold,
    evaluateAfterMinutes: minutes,
    message: words,
    enabled: enabled !== false,
  };
}

/**
 * Numeric texts such as "2" fail, as do NaN and Infinity.
 */
const isNotNegative = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0;

export function elapsedSessionMinutes(
  startDate: string | null | undefined,
  actualStart: string | null | undefined,
  now: Date | number,
): number {
  // The actual start takes precedence; the planned one serves only while there is none.
  const start = toIsoUtc(actualStart) ?? toIsoUtc(startDate);
  // `Number` accepts both a `Date` and milliseconds. The result is whole minutes, never below 0
  // for a start in the future, and 0 without a start.
  return start ? Math.max(0, Math.floor((Number(now) - Date.parse(start)) / MINUTE_MS)) : 0;
}

export function sessionGuidanceStats(
  targets: readonly GuidanceTarget[],
  elapsedMinutes: number,
): GuidanceStats {
  // Every figure below comes from this filtered list, so trials of a target without observations
  // or a confirmed zero are not counted.
  const collected = targets.filter(({ hasObservations, confirmedZero }) => hasObservations || confirmedZero);
  const skills = collected.filter(({ type }) => type === 'skill');
  // Targets with no goal name still count as targets but add no program.
  const goals = skills.map(({ goalName }) => goalName?.trim()).filter(Boolean);
  return {
    elapsedMinutes: Math.max(0, elapsedMinutes),
    targetsCollected: skills.length,
    programsCollected: new Set(goals).size,
    trialsCollected: skills.reduce((sum, { totalTrials }) => sum + Math.max(0, totalTrials ?? 0), 0),
    behaviorsDocumented: collected.filter(({ type }) => type === 'behavior').length,
  };
}

/** The rules that speak now, each with what was collected. */
export function triggeredGuidanceRules(
  rules: readonly GuidanceRule[],
  stats: GuidanceStats,
): (GuidanceRule & { readonly value: number })[] {
  // Each result is a copy with its figure added; the rules themselves stay unchanged and keep
  // their order.
  return rules
    .map((rule) => ({ ...rule, value: stats[STAT_OF_METRIC[rule.metric]] }))
    .filter(
      ({ enabled, evaluateAfterMinutes, threshold, value }) =>
        enabled && evaluateAfterMinutes <= stats.elapsedMinutes && value < threshold,
    );
}
