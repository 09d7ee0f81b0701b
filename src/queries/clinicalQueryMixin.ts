// What the queries of observations, sessions and services add to the database: operations of `databaseService`, and
// the rules of collected data that it needs to queue a change. Start-up loads this before the first open.
import { registerDatabaseCollaborator } from '../database/databaseCollaborators';
import { markSeenBy, parseObservationNote } from '../shared/observationNotes';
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
