// The one module through which screens and stores reach the services. It only passes on: whatever it names is the object of
// its own module, and a module that is named here imports the others directly.

export { databaseService } from '../database/databaseService';
export * from '../database/pendingChangeReads';
export { ENCOUNTER_FROM, HS_SVC_JOIN, PATIENT_JOINS } from '../database/sessionSqlFragments';
export * from '../queries/carePlanGoals';
export * from '../queries/excludeObservation';
export * from '../queries/goalBank';
export * from '../queries/learners';
export * from '../queries/searchCarePlanLibrary';
export * from '../queries/targetComments';
export * from '../queries/targetConfig';
export * from '../queries/targetHistory';
export * from '../queries/targets';
export * from '../shared/goalStatus';
export { apiClient } from './api/apiClient';
export { authService } from './auth/authService';
export { databaseKeyService } from './auth/databaseKeyService';
export * from './dataCollection/abc/abcBehaviorChoices';
export * from './dataCollection/abc/abcObjectives';
export * from './dataCollection/abc/abcObservations';
export * from './dataCollection/abc/abcReviewItems';
export * from './dataCollection/abc/abcTemplate';
export * from './dataCollection/abc/behaviorLibrary';
export * from './dataCollection/abc/behaviorObjectives';
export * from './dataCollection/abc/behaviorPlans';
export { observationUpdateCommands } from './dataCollection/observationUpdateCommands';
export { featureFlagService } from './flags/featureFlagService';
export { errorReporter } from './logger/errorReporter';
export { logger } from './logger/logger';
export { AppUpdate } from './platform/AppUpdate';
export { appSuspensionTracker } from './platform/appSuspensionTracker';
export { abcReportField, abcReportTile } from './reports/abcReportMarkup';
export { createEncounterService } from './session/createEncounterService';
export { deviceLocationService } from './session/deviceLocationService';
export { EndObservationsService } from './session/EndObservationsService';
export { EndSessionService } from './session/EndSessionService';
export { editEncounterService } from './session/editEncounterService';
export { sessionNotePersister } from './session/notes/drafts/SessionNotePersister';
export { InterventionTechniquesService } from './session/notes/InterventionTechniquesService';
export { SessionNoteTemplateService } from './session/notes/template/SessionNoteTemplateService';
export * from './session/notes/template/sessionNoteSectionConfigService';
export { usesDirAssessmentNote } from './session/notes/template/usesDirAssessmentNote';
export { recurringScheduleService } from './session/series/recurringScheduleService';
export * from './session/series/repeatRules';
export * from './session/series/SeriesGenerationTracker';
export * from './session/series/seriesErrors';
export { drainSignatureUploads, kickSignatureUploads } from './session/signatures/drainSignatureUploads';
export * from './session/signatures/recordSignatures';
export { watchSignatureDelivery } from './session/signatures/SignatureDeliveryNotices';
export * from './session/signatures/signatureRecords';
export {
  CaregiverQueueUnavailableError,
  supervisorSignatureService,
} from './session/signatures/supervisorSignatureService';
export * from './session/submit/pushSessionQueue';
export { SubmitConfirmation } from './session/submit/SubmitConfirmation';
export { SUBMIT_ERROR_PREFIX, SubmitEncounterService } from './session/submit/SubmitEncounterService';
export { onlineValidationStatusService } from './session/validation/OnlineValidationStatusService';
export { initialSyncService } from './sync/initial/initialSyncService';
export { onSyncLanded } from './sync/onSyncLanded';
export { sendOwedSessionNoteVersions } from './sync/push/sendOwedSessionNoteVersions';
export { syncService } from './sync/syncService';
