import { databaseCollaborator } from '../base/databaseCollaborators';
import type { Migration } from './Migration';

/** Audit lines of exclusions that had been written twice are removed. */
export const m23ExclusionTrails: Migration = {
  version: 23,
  run: (connection) => databaseCollaborator('clinicalData').repairDuplicatedExclusionTrails(connection),
};
