import { databaseCollaborator } from '../base/databaseCollaborators';
import type { Migration } from './Migration';

/** Manual entries that were dated by a bare day move to the start of that day in local time. */
export const m09ManualObservationDates: Migration = {
  version: 9,
  run: (connection) =>
    connection.executeSql(databaseCollaborator('clinicalData').manualObservationDateRepairSql(0), []),
};
