// What the chart of a task analysis draws beside the overall score: how each step went in each session, and how many
// steps were taught.
import type {
  TaskAnalysisGraphData,
  TaskAnalysisGraphSession,
} from '../../../../components/charts/stepSeries';
import { BASELINE_DTT_OBSERVATION_CATEGORY_ID } from '../../../../config/clinicalIds';
import { isTaChained, TA_CHAINING_FORWARD, TA_NA_ID, TA_YES_ID } from '../../../../config/taskAnalysis';
import type { HistoryItem } from '../../../../queries/targets/historyItem';
import { listStepAnswers, type StepAnswer } from '../../../../queries/targets/listStepAnswers';
import { loadStepsForTargets, loadTaskAnalysisSettings } from '../../../../queries/targets/targetDetails';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { parseDateMs } from '../../../../shared/time/dates';
import { formatStepList } from '../../../observations/rules/taskAnalysisMethodLine';

/**
 * The list of most missed steps ends here, and is shorter if fewer steps were missed.
 */
const MOST_MISSED_STEPS = 3;

/**
 * Reads the steps, the settings and the answers at the same time. If one of the reads fails the
 * whole call fails, so there is no graph with parts left out.
 */
export async function loadTaskAnalysisGraphData(targetId: string): Promise<TaskAnalysisGraphData> {
  const [storedSteps, settings, answers] = await Promise.all([
    loadStepsForTargets([targetId]),
    loadTaskAnalysisSettings([targetId]),
    listStepAnswers(targetId),
  ]);
  // Numbers come from the position in the list, so the order in which the steps are read decides
  // them: the first is step 1. withMarkerLabels counts in the same way.
  const steps = storedSteps.map(({ stepId, detailText }, index) => ({
    id: stepId,
    stepNumber: index + 1,
    description: detailText ?? '',
  }));
  // A target without stored settings gets 0 for its chaining.
  return {
    chaining: settings.get(targetId)?.taChaining ?? 0,
    steps,
    sessions: sessionsOf(answers),
    mostMissedIds: mostMissed(
      steps.map(({ id }) => id),
      answers,
    ),
  };
}

/** Newest first. */
function sessionsOf(answers: readonly StepAnswer[]): TaskAnalysisGraphSession[] {
  // Answers arrive as one flat list; those with the same observation id make up one session.
  const sessions = new Map<string, StepAnswer[]>();
  for (const answer of answers) {
    sessions.set(answer.observationId, [...(sessions.get(answer.observationId) ?? []), answer]);
  }
  return [...sessions.values()]
    .map(sessionOf)
    .sort((first, second) => parseDateMs(second.observedDate) - parseDateMs(first.observedDate));
}

/**
 * Sums up the answers of one observation. Date and category are taken from the first answer, as
 * all of them belong to the same observation.
 */
function sessionOf(answers: readonly StepAnswer[]): TaskAnalysisGraphSession {
  const [first] = answers;
  const steps = new Map<string, { correct: number; scored: number }>();
  for (const { stepId, answerId } of answers) {
    const tally = steps.get(stepId) ?? { correct: 0, scored: 0 };
    // Yes adds to both counts, not applicable to neither, and any other answer to scored alone. A
    // step answered yes, no and not applicable ends with 1 correct of 2 scored. Even a step with
    // nothing but not applicable gets an entry, so it counts in steps.size.
    steps.set(stepId, {
      correct: tally.correct + Number(answerId === TA_YES_ID),
      scored: tally.scored + Number(answerId !== TA_NA_ID),
    });
  }
  return {
    observationId: first?.observationId ?? '',
    observedDate: first?.observedDate ?? null,
    isBaseline: idsEqual(first?.categoryId, BASELINE_DTT_OBSERVATION_CATEGORY_ID),
    steps,
    na: answers.filter(({ answerId }) => answerId === TA_NA_ID).length,
  };
}

function mostMissed(stepIds: readonly string[], answers: readonly StepAnswer[]): string[] {
  // A miss is any answer other than yes or not applicable, which is what sessionOf counts as
  // scored but not correct.
  const missesOf = (id: string) =>
    answers.filter(
      ({ stepId, answerId }) => idsEqual(stepId, id) && answerId !== TA_YES_ID && answerId !== TA_NA_ID,
    ).length;
  // The sort is stable, so steps with equal misses keep the order of the task. Misses of 2, 0, 5,
  // 2 and 1 for steps 1 to 5 give steps 3, 1 and 4.
  return stepIds
    .map((id) => ({ id, misses: missesOf(id) }))
    .filter(({ misses }) => misses > 0)
    .sort((first, second) => second.misses - first.misses)
    .slice(0, MOST_MISSED_STEPS)
    .map(({ id }) => id);
}

/** By observation; of a chained task only, and not in baseline, where the whole chain is tried. */
export function stepsTaughtByItem({
  chaining,
  sessions,
}: TaskAnalysisGraphData): ReadonlyMap<string, number> | undefined {
  if (!isTaChained(chaining)) return undefined;
  // The number taught is the number of different steps that were answered in the session, not the
  // number of answers.
  return new Map(
    sessions
      .filter(({ isBaseline }) => !isBaseline)
      .map(({ observationId, steps }) => [observationId, steps.size]),
  );
}

/** Names the taught steps on changes of them: "Steps 1–3". */
export function withMarkerLabels(
  items: readonly HistoryItem[],
  { chaining, steps }: TaskAnalysisGraphData,
): HistoryItem[] {
  return items.map((item) => {
    const { type, stepsTaught } = item;
    // Other items are returned as they are, also a step change with no count or a count of 0.
    if (type !== 'stepChange' || !stepsTaught || !isTaChained(chaining)) return item;
    // Forward chaining teaches from the first step on, other chaining from the end. With 5 steps
    // and 2 taught, forward gives 1 and 2; otherwise it starts at 5 - 2 + 1 = 4 and gives 4 and 5.
    const first = chaining === TA_CHAINING_FORWARD ? 1 : steps.length - stepsTaught + 1;
    const numbers = Array.from({ length: stepsTaught }, (_, index) => first + index);
    return { ...item, markerLabel: formatStepList(numbers) };
  });
}
