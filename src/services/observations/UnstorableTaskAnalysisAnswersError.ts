// Answers to the steps of a task analysis that no row can hold. Thrown before anything is written.

export type UnstorableReason = 'noGoalTarget' | 'naOnLegacyTrial';

const EXPLANATIONS: Record<UnstorableReason, string> = {
  noGoalTarget: 'their step answers have no goal target to be stored against',
  naOnLegacyTrial: 'their legacy format cannot store N/A',
};

export class UnstorableTaskAnalysisAnswersError extends Error {
  override readonly name = 'UnstorableTaskAnalysisAnswersError';

  constructor(
    readonly trialIds: readonly string[],
    readonly reason: UnstorableReason = 'noGoalTarget',
  ) {
    super(`${trialIds.length} task-analysis trial(s) could not be saved: ${EXPLANATIONS[reason]}.`);
  }
}
