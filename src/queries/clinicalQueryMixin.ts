// What the queries of observations, sessions and services add to the database: operations of `databaseService`, and
// the rules of collected data that it needs to queue a change. Start-up loads this before the first open.
import { registerDatabaseCollaborator } from '../database/databaseCollaborators';
import { DatabaseService } from '../database/databaseService';
import { markSeenBy, parseObservationNote } from '../shared/observationNotes';
import { isEvvSession } from './evvSessions';
import { getLocationsByLearner, locationExists } from './locations';
import {
  findObservationSessionId,
  queuedDescendantsQuery,
  reportObservationDataChange,
} from './observationChangeFeed';
import {
  createSubmittedSessionObservationCheck,
  manualObservationDateRepairSql,
  repairDuplicatedExclusionTrails,
} from './observationRepairs';
import {
  deleteGoalTargetObservation,
  deleteObservation,
  getGoalTargetObservationsForTrialComponent,
  getObservationComponentsForTrials,
  getObservationsForTarget,
  getTaskAnalysisTrialRows,
  insertGoalTargetObservation,
  insertObservation,
  insertObservationComponent,
} from './observations';
import { getServicesByLearnerAndDate, getServiceUtilizationForPatient } from './services';
import {
  assignmentHas1OrMoreObservations,
  encounterServiceHasData,
  encounterServiceHasObservations,
  getObservationDataForEncounters,
} from './sessionDataState';
import {
  flushPendingOtherIndividualsPresent,
  keptOtherIndividualsPresent,
  saveOtherIndividualsPresentObservation,
  saveSessionNarrativeObservation,
} from './sessionNotes';
import {
  getAssignmentById,
  getAssignmentIdById,
  getAssignmentStatusForEncounter,
  getEncounterAssignmentById,
  getSessionEditMetadata,
  getSessionForEdit,
  updateEncounterAssignment,
} from './sessions';
import { createSignedSessionNoteSnapshot, getSignedSessionNoteSnapshot } from './signedNoteSnapshots';
import {
  deleteSessionSubmitConfirmation,
  getUnconfirmedSessionSubmits,
  markSessionSubmitChecked,
  markSessionSubmitEscalated,
  recordSessionSubmitAttempt,
} from './submitLedger';

registerDatabaseCollaborator('clinicalData', {
  reportObservationDataChange,
  findObservationSessionId,
  queuedDescendantsQuery,
  manualObservationDateRepairSql,
  repairDuplicatedExclusionTrails,
  createSubmittedSessionObservationCheck,
  parseObservationNote,
  markSeenBy,
});

export const clinicalQueryMixin = {
  insertObservation,
  insertObservationComponent,
  insertGoalTargetObservation,
  deleteObservation,
  deleteGoalTargetObservation,
  getObservationsForTarget,
  getTaskAnalysisTrialRows,
  getObservationComponentsForTrials,
  getGoalTargetObservationsForTrialComponent,
  assignmentHas1OrMoreObservations,
  encounterServiceHasObservations,
  encounterServiceHasData,
  getObservationDataForEncounters,
  getAssignmentById,
  getEncounterAssignmentById,
  getAssignmentIdById,
  getAssignmentStatusForEncounter,
  updateEncounterAssignment,
  isEvvSession,
  getSessionForEdit,
  getSessionEditMetadata,
  recordSessionSubmitAttempt,
  markSessionSubmitChecked,
  getUnconfirmedSessionSubmits,
  deleteSessionSubmitConfirmation,
  markSessionSubmitEscalated,
  saveSessionNarrativeObservation,
  saveOtherIndividualsPresentObservation,
  keptOtherIndividualsPresent,
  flushPendingOtherIndividualsPresent,
  createSignedSessionNoteSnapshot,
  getSignedSessionNoteSnapshot,
  getServicesByLearnerAndDate,
  getServiceUtilizationForPatient,
  getLocationsByLearner,
  locationExists,
};

type ClinicalQueryMixin = typeof clinicalQueryMixin;

declare module '../database/databaseService' {
  interface DatabaseService extends ClinicalQueryMixin {}
}

Object.assign(DatabaseService.prototype, clinicalQueryMixin);
