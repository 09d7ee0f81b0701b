// The lines that a task analysis chart draws beside the overall one: a line for each step, or for the newest step taught.
import { isTaChained, TA_CHAINING_BACKWARD } from '../../config/taskAnalysis';
import type { ThemeColorKey, ThemePalette } from '../../ground/theme/themeTokens';
import { percentScore } from '../../shared/measures/entries';
import { parseDateMs } from '../../shared/time/dates';

/** How a step was answered in one session; answers that don't apply are not scored. */
export interface StepTally {
  readonly correct: number;
  readonly scored: number;
}

export interface TaskAnalysisGraphStep {
  readonly id: string;
  readonly stepNumber: number;
  readonly description: string;
}

export interface TaskAnalysisGraphSession {
  readonly observationId: string;
  readonly observedDate: string | null;
  readonly isBaseline: boolean;
  /** By step id in lower case; a step that wasn't asked has no entry. */
  readonly steps: ReadonlyMap<string, StepTally>;
  /** Answers that a step doesn't apply. */
  readonly na: number;
}

export interface TaskAnalysisGraphData {
  /** A chaining code. */
  readonly chaining: number;
  /** In order. */
  readonly steps: readonly TaskAnalysisGraphStep[];
  /** Newest first. */
  readonly sessions: readonly TaskAnalysisGraphSession[];
  /** Up to three steps, the most missed first. */
  readonly mostMissedIds: readonly string[];
}

export interface StepSeries {
  readonly key: string;
  readonly label: string;
  readonly name: string;
  readonly color: string;
  /** Percentages by observation. */
  readonly scoreByItemId: ReadonlyMap<string, number>;
}

const STEP_COLORS = 10;

/** Null for a step that was never scored, which is a gap and not a zero. */
export function stepScorePercent(tally: StepTally | null | undefined): number | null {
  return tally ? percentScore(tally.correct, tally.scored) : null;
}

/** None for a chained task: its steps come and go. */
export function buildStepSeries(
  { chaining, steps, sessions }: TaskAnalysisGraphData,
  palette: ThemePalette,
): StepSeries[] {
  if (isTaChained(chaining)) return [];
  return steps.map(({ id, stepNumber, description }, index) => ({
    key: id,
    label: String(stepNumber),
    name: description,
    color: palette[`taStep${(index % STEP_COLORS) + 1}` as ThemeColorKey],
    scoreByItemId: scoresOf(sessions, () => id),
  }));
}

/** By observation: how the step went that was taught last. Empty unless the task is chained. */
export function newestStepScores({
  chaining,
  steps,
  sessions,
}: TaskAnalysisGraphData): ReadonlyMap<string, number> {
  if (!isTaChained(chaining)) return new Map();
  const places = new Map(
    steps.map(({ id }, index) => [
      id.toLowerCase(),
      chaining === TA_CHAINING_BACKWARD ? steps.length - index : index,
    ]),
  );
  const placeOf = (id: string) => places.get(id) ?? 0;
  let taught: string[] = [];
  const newest = new Map<TaskAnalysisGraphSession, string | undefined>();
  const inTime = sessions
    .filter(({ isBaseline }) => !isBaseline)
    .toReversed()
    .toSorted((first, second) => parseDateMs(first.observedDate) - parseDateMs(second.observedDate));
  for (const session of inTime) {
    const present = [...session.steps.keys()].filter((id) => places.has(id));
    const added = present.filter((id) => !taught.includes(id));
    taught = [
      ...taught.filter((id) => present.includes(id)),
      ...added.toSorted((first, second) => placeOf(first) - placeOf(second)),
    ];
    newest.set(session, taught.at(-1));
  }
  return scoresOf(sessions, (session) => newest.get(session));
}

export const newestStepSeries = (data: TaskAnalysisGraphData, palette: ThemePalette): StepSeries => ({
  key: 'newest',
  label: 'Newest step score',
  name: '',
  color: palette.taNewestStep,
  scoreByItemId: newestStepScores(data),
});

function scoresOf(
  sessions: readonly TaskAnalysisGraphSession[],
  stepOf: (session: TaskAnalysisGraphSession) => string | undefined,
): Map<string, number> {
  const scores = new Map<string, number>();
  for (const session of sessions) {
    const step = stepOf(session);
    const score = step === undefined ? null : stepScorePercent(session.steps.get(step.toLowerCase()));
    if (score !== null) scores.set(session.observationId, score);
  }
  return scores;
}
