// Logs why a session that a screen asked for is in no list.
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { probeAssignmentGone } from '../../../queries/sessions/listedAssignments';

interface Links {
  /**
   * Null when the assignment exists but its encounter doesn't.
   */
  readonly encounterId: string | null;
  /** The session names something that should lead to its learner. */
  readonly isLinked: number;
}

const log = logger.child('SessionsStore');

/** Never rejects. */
export async function explainMissingSession(assignmentId: string): Promise<void> {
  try {
    // The left join keeps an assignment whose encounter is absent; an inner join would make it
    // look like a missing assignment. An empty text counts as no link, just like NULL.
    const [row] = await databaseService.executeSql<Links>(
      `SELECT e.id AS encounterId, (COALESCE(ea.kvt_careplanactivity_id, '') <> ''
         OR COALESCE(ea.kvt_authorizationservice_id, '') <> '') AS isLinked
       FROM kvt_encounterassignment ea LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
       WHERE ea.id = ?`,
      [assignmentId],
    );
    // Only a missing row raises the question whether the server took the session away; a row that
    // is here goes straight to the warning.
    const gone = row ? null : await probeAssignmentGone(assignmentId);
    if (gone === 'inactive') {
      // Both outcomes caused by the server are expected, so they are notes and not warnings.
      log.note('fetchSessionById: the server deactivated this session', { assignmentId });
    } else if (gone === 'removed') {
      log.note('fetchSessionById: the server removed this session since this device read it', {
        assignmentId,
      });
    } else {
      log.warn(`fetchSessionById: ${missingReason(row)}`, { assignmentId });
    }
  } catch (error) {
    // A failed query or probe ends here, so the caller needs no handler.
    log.warn('fetchSessionById: could not probe why the session is unresolvable:', error);
  }
}

/**
 * The checks run from the assignment outwards, and the first broken step is the one reported.
 */
function missingReason(row: Links | undefined): string {
  if (!row) return 'no assignment row exists for that id';
  if (!row.encounterId) return 'the encounter row the assignment points at is absent';
  // SQLite returns the truth value as 1 or 0.
  return row.isLinked
    ? 'patient join dead — lookups are set but resolve to no contact'
    : 'patient join dead — both lookups on the assignment are null';
}
