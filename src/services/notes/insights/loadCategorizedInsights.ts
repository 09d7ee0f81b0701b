// What a session achieved: for each target with data whether it improved, and for each behaviour how much of it there was.
// A failure costs the insights that were still to come, never the note: who shows them asks again.
import { RAW_LIFECYCLE_STATUS } from '../../../config/clinicalIds';
import { PATIENT_JOINS } from '../../../database/base/sessionSqlFragments';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import {
  EMPTY_OBSERVATION_AGGREGATE,
  loadObservationComponentsAndZeroFlags,
  loadSessionObservationAggregates,
} from '../../../queries/observations/sessionObservationTotals';
import {
  loadCompletedStepAnswerTotals,
  loadTrialTotalsForSession,
} from '../../../queries/observations/taskAnalysisTrials';
import { loadStepsForTargets } from '../../../queries/targets/targetDetails';
import { FORMS } from '../../../shared/measures/MEASURES';
import { goalStatusFromAchievement } from '../../../shared/targets/goalStatus';
import { isMinimumTrialKind } from '../../../shared/targets/measureRules';
import { toSqlComparableDateTime } from '../../../shared/time/dates';
import { isAbcObservationMeasure } from '../../observations/abcMeasureRules';
import type { CategorizedInsight, InsightCategory } from './CategorizedInsight';
import type { InsightTarget } from './InsightTarget';
import { loadPreviousScores } from './loadPreviousScores';
import { behaviorScore, type CollectedTotals, skillTargetScore, type TargetScore } from './targetScores';

/**
 * If either value is null, there is no comparison with earlier days.
 */
interface InsightSession {
  readonly startedAt: string | null;
  readonly learnerId: string | null;
}

type TotalsOf = (target: InsightTarget) => CollectedTotals;

const log = logger.child('SessionNoteTemplateService');
/**
 * Shared by all targets without components, so it must not be modified.
 */
const NO_COMPONENTS = { yes: 0, scoreCorrect: 0, total: 0, quantitySum: 0 };

export interface LoadedInsights {
  readonly insights: CategorizedInsight[];
  /** Some may be missing. */
  readonly hasFailed: boolean;
}

/**
 * Reads the session and its totals, keeps the targets with data, and judges skills first, then
 * behaviours, each group by name. It doesn't reject when a query fails; callers have to look at
 * `hasFailed`.
 */
export async function loadCategorizedInsights(
  sessionId: string,
  targets: readonly InsightTarget[],
): Promise<LoadedInsights> {
  // Declared outside the `try`, so skills already added are still returned when a behaviour fails.
  const insights: CategorizedInsight[] = [];
  try {
    const session = await readSession(sessionId);
    // An unknown session is an empty result and not a failure.
    if (!session) return { insights, hasFailed: false };
    const aggregates = await loadSessionObservationAggregates(sessionId);
    // Leaves out the components of excluded observations, which would distort the percentages.
    const components = await loadObservationComponentsAndZeroFlags(sessionId, undefined, {
      withExcluded: false,
    });
    // Fills the gaps with empty totals, so the code below needn't handle missing entries. The step
    // count of 0 holds for behaviours; skills replace it with their own.
    const totalsOf: TotalsOf = ({ id }) => ({
      aggregate: aggregates.get(id) ?? EMPTY_OBSERVATION_AGGREGATE,
      components: components.get(id) ?? NO_COMPONENTS,
      stepCount: 0,
    });
    // Sorting before the split puts both groups in name order, and `toSorted` leaves the caller's
    // list as it was.
    const collected = targets
      .filter((target) => !isAbcObservationMeasure(target.formOfMeasureDetail) && hasData(totalsOf(target)))
      .toSorted((first, second) => first.name.localeCompare(second.name));
    const skills = collected.filter(({ type }) => type === 'skill');
    insights.push(...(await skillInsights(sessionId, session, skills, totalsOf)));
    for (const behavior of collected.filter(({ type }) => type === 'behavior')) {
      insights.push(...behaviorInsight(behavior, totalsOf(behavior)));
    }
  } catch (error) {
    log.warn('Failed to load categorized insights:', error);
    return { insights, hasFailed: true };
  }
  return { insights, hasFailed: false };
}

async function readSession(sessionId: string): Promise<InsightSession | undefined> {
  const [session] = await databaseService.executeSql<InsightSession>(
    `SELECT ea.kvt_periodstart AS startedAt, c.id AS learnerId FROM kvt_encounterassignment ea ${PATIENT_JOINS}
     WHERE ea.id = ? LIMIT 1`,
    [sessionId],
  );
  return session;
}

/** More than the statement that nothing happened. */
const hasData = ({ aggregate, components }: CollectedTotals): boolean =>
  aggregate.total > aggregate.confirmedZeroCnt || components.total > 0;

// --- Skill targets ----------------------------------------------------------------------------------

async function skillInsights(
  sessionId: string,
  { startedAt, learnerId }: InsightSession,
  skills: readonly InsightTarget[],
  totalsOf: TotalsOf,
): Promise<CategorizedInsight[]> {
  // Earlier data are matched against the start as text in SQL, which needs this comparable form.
  const start = toSqlComparableDateTime(startedAt);
  // Without skills, a learner or a start the scores stay undefined, and then no target can be
  // "regressing".
  const previousScores =
    skills.length > 0 && learnerId && start ? await loadPreviousScores(learnerId, start, skills) : undefined;
  // Steps and trial totals are asked for task analyses alone.
  const taskIds = skills.filter(({ formOfMeasure }) => formOfMeasure === 'taskAnalysis').map(({ id }) => id);
  const steps = await loadStepsForTargets(taskIds);
  const completed = await loadCompletedStepAnswerTotals(sessionId);
  // Builds on the completed answers read just before, so the two reads can't change places.
  const trialTotals = await loadTrialTotalsForSession(sessionId, taskIds, completed);

  return skills.map((target) => {
    const { id, name, subDomainName } = target;
    // The spread has to come first: the real step count then overrides the 0 from `totalsOf`.
    const score = skillTargetScore(target, {
      ...totalsOf(target),
      stepCount: steps.filter(({ goalId }) => goalId === id).length,
      completedTrials: completed.get(id),
      trialTotals: trialTotals.get(id),
    });
    return {
      id,
      name: name || 'Target',
      category: skillCategory(target, score, previousScores?.get(id)),
      scoreString: score.text,
      targetStatus: phaseOf(target),
      ...(subDomainName && { subdomain: subDomainName }),
    };
  });
}

function skillCategory(
  target: InsightTarget,
  { score, trialCount }: TargetScore,
  previousScore: number | undefined,
): InsightCategory {
  // A minimum applies to some measures only; for the others, or when none is set, it is 0. With a
  // minimum of 3, two trials are "incomplete" whatever their score.
  const minTrials = isMinimumTrialKind(target.formOfMeasureDetail) ? (target.minTrials ?? 0) : 0;
  // Of a task whose steps all didn't apply, there is none that could have improved.
  if (trialCount < minTrials || score === null) return 'incomplete';
  // Strictly below: 75 after 100 regresses, while 33 after 33, or a first score without a
  // predecessor, counts as improving.
  const isBelow = previousScore !== undefined && score < previousScore;
  return isBelow ? 'regressing' : 'improving';
}

/**
 * A completed target takes its phase from its achievement status. Any status other than accepted
 * or completed shows as "active".
 */
function phaseOf({ status, achievementStatusId }: InsightTarget): CategorizedInsight['targetStatus'] {
  if (status === RAW_LIFECYCLE_STATUS.Accepted) return 'baseline';
  return status === RAW_LIFECYCLE_STATUS.Completed
    ? goalStatusFromAchievement(achievementStatusId)
    : 'active';
}

// --- Behaviours -------------------------------------------------------------------------------------

/** None for a behaviour without a measured value. */
function behaviorInsight(target: InsightTarget, totals: CollectedTotals): CategorizedInsight[] {
  // Stricter than `hasData`: an observation may exist without holding a value of the kind that
  // this measure needs.
  if (!hasMeasuredValue(target, totals)) return [];
  const { id, name } = target;
  const scoreString = behaviorScore(target, totals);
  return [
    { id, name: name || 'Behavior', category: 'problemBehavior', scoreString, targetStatus: 'behavior' },
  ];
}

/**
 * Decides by the unit of the measure which totals count as a value. Zero in all of them means that
 * there is nothing to show.
 */
function hasMeasuredValue(target: InsightTarget, { aggregate, components }: CollectedTotals): boolean {
  switch (FORMS[target.formOfMeasure].unit) {
    case 'rate':
      // No rate can be formed over a denominator of 0.
      return aggregate.denominatorSum !== 0;
    case 'duration':
      // A duration may be held in components, as a quantity or as an integer; one of them is
      // enough.
      return components.total !== 0 || aggregate.quantitySum !== 0 || aggregate.integerSum !== 0;
    case 'count':
      // Looks at `countSum`, not at `quantitySum`, so a quantity alone doesn't make a count.
      return components.total !== 0 || aggregate.countSum !== 0;
    case 'percent':
    case null:
      // Percentages and measures without a unit go by the quantity; components alone don't suffice
      // here.
      return aggregate.quantitySum !== 0;
  }
}
