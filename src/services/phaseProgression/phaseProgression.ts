// The one module through which others reach the phase progression. It only passes on.
export { isPhaseProgressionEnabled, isTaPromptingStepRulesEnabled } from '../flags/combinedFlags';
export {
  type CountedDataOptions,
  type CountedSessions,
  countedSessionStatusSql,
  dropBackdatedManualEntries,
  endedUnsubmittedSessionSql,
  isManualEntryInWindow,
  manualEntryDay,
  notPreliminarySql,
} from './countedData';
export {
  isPhaseRuleMet,
  type PhaseRuleWindow,
  phaseRuleCountedSessions,
  phaseRuleMetAt,
  type SessionScore,
} from './countedWindows';
export * from './countingPeriod';
export {
  type AutomaticPhaseChange,
  automaticChangeDate,
  buildPhaseChange,
  evaluatePhaseRules,
  PHASE_HISTORY_ID_NAMESPACE,
  type PhaseEvaluationInput,
  type PhaseEvaluationResult,
  phaseChangeHistoryId,
} from './evaluatePhaseRules';
export * from './evaluateStepRules';
export * from './loadPhaseEvaluationInput';
export * from './loadSessionScores';
export * from './loadStepNoticeTarget';
export { loadTaskAnalysisChainScores } from './loadTaskAnalysisScores';
export {
  hasOwedPromptRestart,
  hasPendingPhaseChange,
  pendingPhaseChangeGoalKeys,
} from './pendingPhaseChanges';
export * from './phaseChangePush';
export * from './phaseRuleStorage';
export * from './phaseRules';
export * from './restartPromptAfterAddedStep';
export * from './spentManualEntries';
export * from './stepRuleStorage';
export * from './stepRules';
export * from './taskAnalysisState';
