// Scores the summaries of targets in a session anew, each form of measure by its own command.
import type { ScoredTarget } from '../../queries/queryParts';
import type { MeasureForm } from '../../shared/measures/Measure';
import { observationUpdateCommands as commands, type TimedTarget } from './observationUpdateCommands';

/** Never rejects. */
type ScoreTargets = (sessionId: string, targets: readonly (ScoredTarget & TimedTarget)[]) => Promise<void>;

export const SCORE_TARGETS: Readonly<Record<MeasureForm, ScoreTargets>> = {
  dtt: (sessionId, targets) => commands.updateDttObservationDetails(sessionId, targets),
  prompt: (sessionId, targets) => commands.updatePromptObservationDetails(sessionId, targets),
  taskAnalysis: (sessionId, targets) => commands.updateTaskAnalysisObservationDetails(sessionId, targets),
  count: (sessionId, targets) => commands.updateCountObservationDetails(sessionId, idsOf(targets)),
  duration: (sessionId, targets) => commands.updateDurationObservationDetails(sessionId, targets),
  rate: (sessionId, targets) => commands.updateRateObservationDetails(sessionId, idsOf(targets)),
  // It has no value.
  abc: async () => undefined,
};

/** For targets of which nothing is being timed. */
export const scoreTargets = (
  form: MeasureForm,
  sessionId: string,
  targets: readonly ScoredTarget[],
): Promise<void> =>
  SCORE_TARGETS[form](
    sessionId,
    targets.map((target) => ({ ...target, isObservationFinalized: true })),
  );

const idsOf = (targets: readonly TimedTarget[]): string[] => targets.map(({ targetId }) => targetId);
