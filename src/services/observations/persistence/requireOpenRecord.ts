// The record of a session is closed with its submit, also with that from another device: the organization refuses later changes,
// and they would vanish here with the next sync.
import { isSubmittedSessionSql } from '../../../database/repairs/observationRepairs';
import type { QueuedWriter } from '../../../queries/queuedWrites';
import { TargetGoneError } from '../../../queries/targets/requireTarget';
import { SESSION_SUBMITTED_TEXT } from '../collectionGating';

/** Nothing was written. The message is meant for the user. */
export class SubmittedMeanwhileError extends Error {
  override readonly name = 'SubmittedMeanwhileError';

  constructor() {
    super(SESSION_SUBMITTED_TEXT);
  }
}

/** Another try can't help: what the data belong to is gone or closed. The message says so. */
export const isRefusedForGood = (error: unknown): error is TargetGoneError | SubmittedMeanwhileError =>
  error instanceof TargetGoneError || error instanceof SubmittedMeanwhileError;

export async function requireOpenRecord(tx: QueuedWriter, sessionId: string): Promise<void> {
  const [submitted] = await tx.executeSql(
    `SELECT 1 FROM kvt_encounterassignment ea WHERE ea.id = ? AND ${isSubmittedSessionSql('ea')}`,
    [sessionId],
  );
  if (submitted) throw new SubmittedMeanwhileError();
}
