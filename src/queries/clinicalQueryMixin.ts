// What the queries of observations, sessions and services add to the database as operations of `databaseService`.
// Start-up loads this before the first open.
import { DatabaseService } from '../database/databaseService';
import { getLocationsByLearner, locationExists } from './learners/locations';
import { getServicesByLearnerAndDate, getServiceUtilizationForPatient } from './learners/services';
import {
  flushPendingOtherIndividualsPresent,
  keptOtherIndividualsPresent,
  saveOtherIndividualsPresentObservation,
  saveSessionNarrativeObservation,
} from './notes/sessionNotes';
import { createSignedSessionNoteSnapshot, getSignedSessionNoteSnapshot } from './notes/signedNoteSnapshots';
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
} from './observations/observations';
import { isEvvSession } from './sessions/evvSessions';
import {
  assignmentHas1OrMoreObservations,
  encounterServiceHasData,
  encounterServiceHasObservations,
  getObservationDataForEncounters,
} from './sessions/sessionDataState';
import {
  getAssignmentById,
  getAssignmentIdById,
  getAssignmentStatusForEncounter,
  getEncounterAssignmentById,
  getSessionEditMetadata,
  getSessionForEdit,
  updateEncounterAssignment,
} from './sessions/sessions';
import {
  deleteSessionSubmitConfirmation,
  getUnconfirmedSessionSubmits,
  markSessionSubmitChecked,
  markSessionSubmitEscalated,
  recordSessionSubmitAttempt,
} from './sessions/submitLedger';

/**
 * The shorthand keys make each imported function's name the name of the operation, so renaming an
 * import here also renames what callers of `databaseService` use. An entry in this object is
 * enough for both the type and the running code, as both are taken from it below.
 */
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

/**
 * Merges with the class of the same name and tells the compiler about the added methods. It
 * produces no code, so the assignment below must go with it: without that, calls would compile and
 * fail when run.
 */
declare module '../database/databaseService' {
  interface DatabaseService extends ClinicalQueryMixin {}
}

// Runs as a side effect of importing this module; a type-only import would not trigger it. Since
// the methods land on the prototype, an instance that was created earlier gets them too.
// Object.assign replaces a prototype method of the same name without warning, so a new entry needs
// a name that the class does not use yet.
Object.assign(DatabaseService.prototype, clinicalQueryMixin);
