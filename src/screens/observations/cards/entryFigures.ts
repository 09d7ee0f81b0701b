// The numbers of a target's entry card and summary, from the items recorded in the session.

import { logger } from '../../../ground/logger/logger';
import {
  calculateTotalTrials,
  isCountDetail,
  type ObservationComponent,
} from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { meetsMinimumTrials } from '../../../services/observations/targetRules';
import {
  type EntryKind,
  hasPositiveDuration,
  isTrial,
  percentScore,
  rateScore,
} from '../../../shared/measures/entries';
import { MEASURES } from '../../../shared/measures/MEASURES';
import type { MeasureKind } from '../../../shared/measures/Measure';
import { computeRate } from '../../../shared/targets/rates';
import { type CollectionView, isBeforeSession } from '../frame/collectionView';

export interface EntryFigures {
  /** Those that count, the newest first. */
  readonly items: readonly ObservationComponent[];
  /** How many they are; an item that another program wrote may stand for several counts. */
  readonly total: number;
  readonly correct: number;
  readonly percent: number;
  readonly isMinimumMet: boolean;
  /** Trials; 0 when none are expected. */
  readonly expected: number;
  /**
   * Stays false when nothing is expected, however many items there are.
   */
  readonly isExpectedReached: boolean;
  /**
   * "-" means no data, "0" a confirmed zero; once there are items, their total wins over the
   * confirmation.
   */
  readonly countText: string;
  /** Only numbers, nothing to record with. */
  readonly isSummary: boolean;
  /** Over the length of the session; null while it has none. */
  readonly sessionRate: number | null;
  /** Of the observation periods; null when there is none to show. */
  readonly periodRate: number | null;
}

const log = logger.child('DataCollection');

/**
 * True for the measures whose entries are trials; their percentage is worked out here, while
 * others show the target's stored score.
 */
export const isPercentScored = (detail: MeasureKind): boolean => isTrial(MEASURES[detail].entry);

/**
 * Filters the components first and derives total, correct and percent from what is left. The order
 * is kept, so the caller has to pass the newest first. Both rates are given the unfiltered
 * components instead.
 */
export function entryFigures(
  view: CollectionView,
  target: TargetListItem,
  components: readonly ObservationComponent[],
  sessionMinutes: number,
): EntryFigures {
  const { formOfMeasureDetail: detail, minTrials } = target;
  const { entry, isOverSession } = MEASURES[detail];
  const items = components.filter((component) => counts(entry, component));
  // Count measures add up the values, so items of 7 and 1 make 8; for the others the same two
  // items make 2.
  const total = isCountDetail(detail) ? calculateTotalTrials(detail, items) : items.length;
  // An item without an answer isn't correct, but it still belongs to the number of items that the
  // percentage is taken from.
  const correct = items.filter(({ isCorrect }) => isCorrect === true).length;
  const expected = expectedTrials(target);
  return {
    items,
    total,
    correct,
    percent: (isPercentScored(detail) ? percentScore(correct, items.length) : target.score) ?? 0,
    isMinimumMet: meetsMinimumTrials(minTrials, total),
    expected,
    isExpectedReached: expected > 0 && total >= expected,
    countText: items.length > 0 ? String(total) : target.confirmedZero ? '0' : '-',
    isSummary: !view.isLiveMode && !isBeforeSession(view),
    sessionRate: isOverSession ? sessionRate(target, components, sessionMinutes) : null,
    periodRate: entry === 'period' ? periodRate(view, target, components, items.length) : null,
  };
}

/**
 * Decides whether an item is data at all. There is no default case on purpose of the types: with
 * strict null checks, an EntryKind without a case here fails to compile.
 */
function counts(entry: EntryKind, item: ObservationComponent): boolean {
  switch (entry) {
    case 'episode':
    case 'period':
      return hasPositiveDuration(item);
    case 'promptedTrial':
      // An incorrect answer counts as much as a correct one; only an item with neither level nor
      // answer is left out.
      return Boolean(item.promptLevelId || item.promptLevelName) || item.isCorrect !== undefined;
    case 'event':
      // An item without a value passes, in line with itemLabels, which takes a missing value as 1.
      return item.value !== 0;
    case 'trial':
    case 'steps':
    case 'choices':
      return true;
  }
}

/** Only the averaged durations of skills fall back on the minimum. */
export function expectedTrials(target: TargetListItem): number {
  const { expectedTrials: expected, minTrials } = target;
  // `??` lets an explicit 0 stand. With no expected trials and a minimum of 5, an averaged skill
  // duration expects 5 and every other target 0.
  return expected ?? (isAveragedSkillDuration(target) ? minTrials : null) ?? 0;
}

/**
 * Any duration type but the total one passes, a missing one included.
 */
export function isAveragedSkillDuration({
  formOfMeasureDetail,
  type,
  durationType,
}: TargetListItem): boolean {
  return formOfMeasureDetail === 'duration_average' && type === 'skill' && durationType !== 'TotalDuration';
}

function sessionRate(
  { formOfMeasureDetail, ratePeriod }: TargetListItem,
  components: readonly ObservationComponent[],
  minutes: number,
): number | null {
  // Written as a negation so that NaN is caught too; `minutes <= 0` would let it through.
  if (!(minutes > 0)) return null;
  const rate = computeRate(calculateTotalTrials(formOfMeasureDetail, components), minutes, ratePeriod);
  // An infinite or NaN rate never reaches the screen: it is logged and shown as no rate.
  if (Number.isFinite(rate)) return rate;
  log.warn('UnifiedDataCollectionScreen');
  return null;
}

function periodRate(
  { isLiveMode, isEditMode }: CollectionView,
  { score, ratePeriod, hasObservations }: TargetListItem,
  components: readonly ObservationComponent[],
  itemCount: number,
): number | null {
  // `itemCount` covers only periods with a positive duration. Without any, the target's own
  // `hasObservations` can still keep the rate.
  if (itemCount === 0 && !hasObservations) return null;
  // While recording or editing, the target's score is shown as it is. Otherwise the rate comes
  // from the components, with the score as fallback when they yield none.
  return isLiveMode || isEditMode ? score : (rateScore(components, ratePeriod) ?? score);
}
