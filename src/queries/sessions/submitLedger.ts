// The submits that the server has yet to confirm. The ledger belongs to this device: nothing of it is queued.

import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { parseUtcMs } from '../../shared/time/dates';

export interface SubmitLedgerRow {
  assignmentId: string;
  submittedOn: string;
  confirmedAt: string | null;
  lastCheckedAt: string | null;
  escalatedAt: string | null;
  checks: number;
  repushes: number;
}

const log = logger.child('submitLedger');

/** Starts the session's row anew. */
export async function recordSessionSubmitAttempt(
  sessionId: string,
  submittedOn: string,
  db: SqlRunner = databaseService,
): Promise<void> {
  await db.executeSql(
    `INSERT OR REPLACE INTO session_submit_confirmation
       (assignmentId, submittedOn, confirmedAt, lastCheckedAt, escalatedAt, checks, repushes)
     VALUES (?, ?, NULL, NULL, NULL, 0, 0)`,
    [sessionId, submittedOn],
  );
}

export async function markSessionSubmitChecked(
  sessionId: string,
  {
    checkedAt,
    confirmed = false,
    repushed = false,
  }: { checkedAt: string; confirmed?: boolean; repushed?: boolean },
  db: SqlRunner = databaseService,
): Promise<void> {
  await db.executeSql(
    `UPDATE session_submit_confirmation SET lastCheckedAt = ?, checks = checks + 1, repushes = repushes + ?,
       confirmedAt = COALESCE(confirmedAt, ?)
     WHERE assignmentId = ?`,
    [checkedAt, repushed ? 1 : 0, confirmed ? checkedAt : null, sessionId],
  );
}

/**
 * With those that were confirmed and then cut off: what follows a submit is still to be done. Those that nobody was told about
 * come first, then the oldest; none when the read fails.
 */
export async function getUnconfirmedSessionSubmits(limit: number): Promise<SubmitLedgerRow[]> {
  try {
    return await databaseService.executeSql<SubmitLedgerRow>(
      `SELECT * FROM session_submit_confirmation WHERE confirmedAt IS NULL OR EXISTS (
         SELECT 1 FROM AppLocalVariable WHERE variable_name = ? || lower(assignmentId))
       ORDER BY escalatedAt IS NOT NULL, submittedOn, assignmentId LIMIT ?`,
      [SENT_PREFIX, limit],
    );
  } catch (error) {
    log.warn('getUnconfirmedSessionSubmits failed', error);
    return [];
  }
}

export async function deleteSessionSubmitConfirmation(
  sessionId: string,
  db: SqlRunner = databaseService,
): Promise<void> {
  await db.executeSql('DELETE FROM session_submit_confirmation WHERE assignmentId = ?', [sessionId]);
}

export async function markSessionSubmitEscalated(sessionId: string, escalatedAt: string): Promise<void> {
  await databaseService.executeSql(
    'UPDATE session_submit_confirmation SET escalatedAt = ? WHERE assignmentId = ?',
    [escalatedAt, sessionId],
  );
}

// --- Submits that were sent -------------------------------------------------------------------------
// One that got no answer is taken back here, and may have arrived all the same: by its time it is known again.

const SENT_PREFIX = 'SentSubmit:';
const sentName = (sessionId: string) => SENT_PREFIX + sessionId.toLowerCase();

export async function noteSentSubmit(sessionId: string, submittedOn: string, db: SqlRunner): Promise<void> {
  await db.executeSql(
    `INSERT INTO AppLocalVariable (variable_name, variable_value) VALUES (?, json_array(?))
     ON CONFLICT(variable_name) DO UPDATE SET variable_value = json_insert(variable_value, '$[#]', ?)`,
    [sentName(sessionId), submittedOn, submittedOn],
  );
}

/** Whether the submit that the server holds is one of this device that hasn't come to its end here. */
export async function isOwnSubmit(sessionId: string, submittedOn: unknown): Promise<boolean> {
  const sent = await databaseService.getLocalVariable(sentName(sessionId));
  const times: string[] = sent ? JSON.parse(sent) : [];
  const submittedMs = parseUtcMs(submittedOn as string | null);
  return submittedMs > 0 && times.some((time) => parseUtcMs(time) === submittedMs);
}

export const forgetSentSubmits = (sessionId: string): Promise<void> =>
  databaseService.deleteLocalVariable(sentName(sessionId));
