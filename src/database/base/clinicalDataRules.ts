// What the database must know of clinical data and the clinical queries know: which session an observation
// belongs to, who hears of a change, how its note text is built.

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
  /** A stored note text without the annotation lines that it carries. */
  parseObservationNote(storedText: string | null): { text: string };
  /** The text with the reader's mark, or null when it carries that very mark already. */
  markSeenBy(storedText: string | null, userId: string, value?: string | null): string | null;
}
