// Tells the clinician why targets of the care plan are missing from a session's list.
import type { TargetHiddenReason, TargetInclusion } from './TargetInclusion';

/**
 * Each phrase has to read on after "is" or "are", as the notices below put it there. The reason
 * "no-data" has no phrase, because submittedSessionTargetsNotice gives it whole sentences of its
 * own.
 */
export const HIDDEN_REASON_PHRASES = {
  unassigned: 'not assigned to this session’s provider',
  unconfigured: 'not finished being set up in the care plan',
  'created-after': 'dated after this session’s end time',
  status: 'not in an active phase',
} as const satisfies Partial<Record<TargetHiddenReason, string>>;

export const MISSING_TARGET_HINT = 'Contact your BCBA if a target is missing.';
const ASSISTANCE_HINT = 'Please contact your BCBA for assistance.';

export interface HiddenReasonRow {
  readonly count: number;
  readonly phrase: string;
}

/** For reports: counts only. */
export function targetInclusionSummary(inclusion: TargetInclusion): string {
  const hidden = [
    [inclusion.hiddenByAssignment, 'unassigned'],
    [inclusion.hiddenByUnconfigured, 'unconfigured'],
    [inclusion.hiddenByCreatedAfter, 'created after'],
    [inclusion.hiddenByStatus, 'status'],
    [inclusion.hiddenByNoData, 'no data'],
  ] as const;
  // With 3 of 5 shown and 2 unassigned, the result is "3 of 5 shown; 2 unassigned; assignment
  // filter applied". Unlike hiddenReasonRows, this list also counts targets without data.
  const parts = hidden.filter(([count]) => count > 0).map(([count, reason]) => `${count} ${reason}`);
  return (
    `${inclusion.shown} of ${inclusion.loaded} shown; ${parts.join(', ') || 'none hidden'}; ` +
    `assignment filter ${inclusion.assignmentFilter}`
  );
}

/** Speaks of targets that are not set up; null when there are none. */
export function unconfiguredTargetsNotice(inclusion: TargetInclusion): string | null {
  const { loaded, shown, hiddenByUnconfigured: count } = inclusion;
  if (count === 0) return null;
  const reason = HIDDEN_REASON_PHRASES.unconfigured;
  if (shown > 0) return `${count} ${targetsAre(count)} ${reason}. ${MISSING_TARGET_HINT}`;
  // When other reasons hide targets too, the count is named apart: 3 unconfigured of 4 loaded
  // gives "None of this care plan’s 4 targets are shown here. 3 of them are not finished being set
  // up in the care plan."
  return count === loaded
    ? `${noneShown(loaded)} — ${theyAre(count)} ${reason}. ${ASSISTANCE_HINT}`
    : `${noneShown(loaded)}. ${count} of them ${are(count)} ${reason}. ${ASSISTANCE_HINT}`;
}

/** Speaks of every reason; null when nothing is hidden. */
export function submittedSessionTargetsNotice(inclusion: TargetInclusion): string | null {
  const { loaded, shown, hiddenByNoData } = inclusion;
  const someShown = `Showing ${shown} of ${loaded} targets.`;
  // Missing data outranks the other reasons: once it hides a target, their counts are not
  // mentioned.
  if (hiddenByNoData > 0) {
    return shown === 0
      ? `This submitted session collected no data, so none of the care plan’s ${loaded} ${targetsAre(loaded)} listed.`
      : `${someShown} A submitted session lists only the targets it collected data on.`;
  }
  const rows = hiddenReasonRows(inclusion);
  const [first, ...others] = rows;
  // Also the way out for a care plan with no targets, where no count is above zero.
  if (!first) return null;
  // Several reasons each carry their count, as in "2 are not assigned to this session’s provider;
  // 1 is not in an active phase". A single one leaves the count to the subject built below.
  const reasons =
    others.length > 0
      ? rows.map(({ count, phrase }) => `${count} ${are(count)} ${phrase}`).join('; ')
      : first.phrase;
  if (shown === 0) {
    // With one reason and nothing shown, that reason covers all loaded targets, so the pronoun can
    // follow the loaded count.
    const subject = others.length > 0 ? '' : `${theyAre(loaded)} `;
    return `${noneShown(loaded)} — ${subject}${reasons}. ${ASSISTANCE_HINT}`;
  }
  const subject = others.length > 0 ? '' : `The other ${first.count} ${are(first.count)} `;
  return `${someShown} ${subject}${reasons}. ${MISSING_TARGET_HINT}`;
}

/** The notice stands alone then, without the rows of its reasons. */
export function isNoneShownOrNoData(inclusion: TargetInclusion): boolean {
  return inclusion.shown === 0 || inclusion.hiddenByNoData > 0;
}

export function hiddenReasonRows(inclusion: TargetInclusion): HiddenReasonRow[] {
  // The order here is the order in which submittedSessionTargetsNotice lists the reasons. Targets
  // hidden for lack of data get no row.
  return [
    { count: inclusion.hiddenByAssignment, phrase: HIDDEN_REASON_PHRASES.unassigned },
    { count: inclusion.hiddenByUnconfigured, phrase: HIDDEN_REASON_PHRASES.unconfigured },
    { count: inclusion.hiddenByCreatedAfter, phrase: HIDDEN_REASON_PHRASES['created-after'] },
    { count: inclusion.hiddenByStatus, phrase: HIDDEN_REASON_PHRASES.status },
  ].filter(({ count }) => count > 0);
}

/**
 * Zero takes the plural, here and in the helpers below.
 */
const are = (count: number): string => (count === 1 ? 'is' : 'are');
const theyAre = (count: number): string => (count === 1 ? 'it is' : 'they are');
const targetsAre = (count: number): string => (count === 1 ? 'target is' : 'targets are');
const noneShown = (loaded: number): string =>
  `None of this care plan’s ${loaded} ${targetsAre(loaded)} shown here`;
