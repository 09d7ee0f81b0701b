// The phase progression, for callers outside this program; its own modules import the defining module.
export { isPhaseProgressionEnabled, isTaPromptingStepRulesEnabled } from '../../ground/flags/combinedFlags';
export {
  type CountedDataOptions,
  type CountedSessions,
  countedSessionStatusSql,
  dropBackdatedManualEntries,
  endedUnsubmittedSessionSql,
  isManualEntryInWindow,
  manualEntryDay,
  notPreliminarySql,
} from './counting/countedData';
export {
  isPhaseRuleMet,
  type PhaseRuleWindow,
  phaseRuleCountedSessions,
  phaseRuleMetAt,
  type SessionScore,
} from './counting/countedWindows';
export * from './counting/countingPeriod';
export * from './counting/spentManualEntries';
export {
  type AutomaticPhaseChange,
  automaticChangeDate,
  buildPhaseChange,
  evaluatePhaseRules,
  PHASE_HISTORY_ID_NAMESPACE,
  type PhaseEvaluationInput,
  type PhaseEvaluationResult,
  phaseChangeHistoryId,
} from './phases/evaluatePhaseRules';
export * from './phases/loadPhaseEvaluationInput';
export * from './phases/loadSessionScores';
export {
  hasOwedPromptRestart,
  hasPendingPhaseChange,
  pendingPhaseChangeGoalKeys,
} from './phases/pendingPhaseChanges';
export * from './phases/phaseChangePush';
export * from './phases/phaseRuleStorage';
export * from './phases/phaseRules';
export * from './steps/evaluateStepRules';
export * from './steps/loadStepNoticeTarget';
export { loadTaskAnalysisChainScores } from './steps/loadTaskAnalysisScores';
export * from './steps/restartPromptAfterAddedStep';
export * from './steps/stepRuleStorage';
export * from './steps/stepRules';
export * from './steps/taskAnalysisState';
