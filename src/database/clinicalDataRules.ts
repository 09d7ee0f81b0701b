// What the database must know of clinical data and the clinical queries know: which session an observation
// belongs to, who hears of a change, how stored observations are repaired. The queries register these as they load.

import type { PendingOperation, ResultSetConnection, SqlRunner, SqlValue } from './types';

export interface ClinicalDataRules {
  /** Tells the listener of the observation feed; never fails. Runs before a deleted row goes. */
  reportObservationDataChange(
    executor: SqlRunner,
    tableName: string,
    recordId: string,
    operation: PendingOperation,
  ): Promise<void>;
  findObservationSessionId(executor: SqlRunner, tableName: string, recordId: string): Promise<string | null>;
  /** The statement that selects the queue rows under a record; null for a table without descendants. */
  queuedDescendantsQuery(tableName: string, recordId: string): { sql: string; params: SqlValue[] } | null;
  /** With a count, limited to that many ids given as parameters; with 0, every row. */
  manualObservationDateRepairSql(count: number): string;
  repairDuplicatedExclusionTrails(connection: ResultSetConnection): Promise<number>;
  createSubmittedSessionObservationCheck(
    connection: ResultSetConnection,
  ): Promise<(observationId: string) => boolean | Promise<boolean>>;
}

let registered: ClinicalDataRules | null = null;

export function registerClinicalDataRules(rules: ClinicalDataRules): void {
  registered = rules;
}

export function clinicalDataRules(): ClinicalDataRules {
  // Going on without them would queue deletes that no session owns and skip repairs in silence.
  if (!registered) throw new Error('The clinical queries have not registered their data rules');
  return registered;
}
