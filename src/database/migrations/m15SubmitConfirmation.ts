/*
 * Fills the confirmation table from the submitted sessions on the device, using the change queue
 * to tell which are still unconfirmed.
 */
import { tableExists } from '../base/schemaProbes';
import type { Migration } from './Migration';

/** Submitted sessions are followed until the server confirms them; those that still wait here are unconfirmed. */
export const m15SubmitConfirmation: Migration = {
  version: 15,
  run: async (connection) => {
    if (!(await tableExists(connection, 'kvt_encounterassignment'))) return;
    // The expression fills two columns: a session with a queued change gets null in both, and
    // without a queue table they get the current time.
    const confirmedAt = (await tableExists(connection, '__pending_changes'))
      ? `CASE WHEN EXISTS (SELECT 1 FROM __pending_changes
           WHERE tableName = 'kvt_encounterassignment' AND recordId = ea.id) THEN NULL ELSE now.at END`
      : 'now.at';
    await connection.executeSql(
      `INSERT OR IGNORE INTO session_submit_confirmation
         (assignmentId, submittedOn, confirmedAt, lastCheckedAt, escalatedAt, checks, repushes)
       SELECT ea.id, now.at, ${confirmedAt}, ${confirmedAt}, NULL, 0, 0
       FROM kvt_encounterassignment ea, (SELECT ? AS at) now
       WHERE CAST(ea.statuscode AS TEXT) IN ('Submitted', '862590008')`,
      [new Date().toISOString()],
    );
  },
};
