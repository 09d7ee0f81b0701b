// What lower parts of the program call of sessions, notes, targets and signatures. It is a bundle of its own: none of it is
// needed before somebody is let in, and the first screen doesn't wait for it.
export { sessionNotePersister } from '../services/notes/drafts/SessionNotePersister';
export { InterventionTechniquesService } from '../services/notes/InterventionTechniquesService';
export { scoreTargets } from '../services/observations/scoreTargets';
export { clearTimeEditOutcomes } from '../services/sessions/editing/TimeEditOutcomes';
export {
  notePulledSessionData,
  settlePulledSessionData,
} from '../services/sessions/pulled/settlePulledSessionData';
export { settlePulledSessions } from '../services/sessions/pulled/settlePulledSessions';
export { clearTrackedSeries } from '../services/sessions/series/SeriesGenerationTracker';
export {
  claimUntaggedStopwatches,
  needsStopwatchOwnerCheck,
  removeAccountStopwatches,
} from '../services/sessions/stopwatchStorage';
export { onlineValidationStatusService } from '../services/sessions/validation/OnlineValidationStatusService';
export { drainSignatureUploads, kickSignatureUploads } from '../services/signing/drainSignatureUploads';
export {
  countQueuedSignatureUploads,
  discardSignature,
  refuseSignatureUpload,
  stampAttestationOccurredOn,
} from '../services/signing/signatureUploadQueue';
export { uploadSignatureSvg } from '../services/signing/uploadSignatureSvg';
export {
  hasOwedPromptRestart,
  pendingPhaseChangeGoalKeys,
} from '../services/targets/phases/pendingPhaseChanges';
export { retryPendingPhaseChanges } from '../services/targets/phases/phaseChangePush';
export { copyPhaseChangeCriteria } from '../services/targets/phases/phaseRuleStorage';
export { describeStepRuleById } from '../services/targets/steps/stepRuleStorage';
