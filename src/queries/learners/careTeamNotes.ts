// The guidance notes of a learner's care team: an annotation with the text, and a row of the same id with author and
// title. The server is written first, so nothing is queued here: the note would be sent twice.

import { noteDelivery } from '../../database/base/deliveryWatch';
import { inAnyCaseSql } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { PARTICIPANT_ROLE_JOIN_SQL } from '../clinicalSql';
import { sqlNow } from '../queuedWrites';

export interface CareTeamNote {
  id: string;
  authorName: string | null;
  /**
   * Labels of the roles that the author holds on the learner's teams; empty when there are none.
   */
  authorRoles: string[];
  createdAt: string;
  updatedAt: string | null;
  noteText: string;
  title: string | null;
  authorContactId: string | null;
}

/**
 * A note as it is to be stored on the device. Its id becomes the key of both rows, which is how
 * `listCareTeamNotes` joins them again.
 */
export interface SavedCareTeamNote {
  id: string;
  patientId: string;
  title: string | null;
  noteText: string;
  createdOn?: string | null;
  authorContactId: string | null;
}

/** Newest first. */
export async function listCareTeamNotes(learnerId: string): Promise<CareTeamNote[]> {
  // The left joins keep a note that has no title row or whose author is not among the contacts;
  // those fields are then null. Without an author of its own a note falls back to the creator of
  // the annotation. Notes with blank text are left out. The roles are not limited to present
  // members, so a note by somebody who has left keeps its labels. The learner's id is bound twice,
  // for the notes and for the teams.
  const rows = await databaseService.executeSql<Omit<CareTeamNote, 'authorRoles'> & { authorRoles: string }>(
    `WITH note AS (
       SELECT a.id, a.notetext AS noteText, a.CreatedAt AS createdAt, a.UpdatedAt AS updatedAt,
         NULLIF(trim(n.kvt_title), '') AS title,
         COALESCE(NULLIF(n.kvt_authorcontact_id, ''), NULLIF(a.createdby_id, '')) AS authorContactId
       FROM annotation a LEFT JOIN kvt_careteamnote n ON n.id = a.id
       WHERE a.objectid_id = ? AND trim(COALESCE(a.notetext, '')) <> '')
     SELECT note.*,
       COALESCE(NULLIF(trim(author.fullname), ''),
         NULLIF(trim(COALESCE(author.firstname, '') || ' ' || COALESCE(author.lastname, '')), '')) AS authorName,
       (SELECT json_group_array(DISTINCT COALESCE(NULLIF(code.msemr_text, ''), code.msemr_name, code.msemr_code))
        FROM msemr_episodeofcare eoc
        CROSS JOIN msemr_careteam ct ON ct.msemr_episodeofcare_id = eoc.id
        CROSS JOIN msemr_careteamparticipant ctp ON ctp.msemr_careteam_id = ct.id
        ${PARTICIPANT_ROLE_JOIN_SQL}
        JOIN msemr_practitionerrolecode role_code ON role_code.msemr_practitionerrole_id = role.id
        JOIN msemr_codeableconcept code ON code.id = role_code.msemr_code_id
        WHERE eoc.msemr_patient_id = ? AND role.msemr_practitioner_id ${inAnyCaseSql('note.authorContactId')}) AS authorRoles
     FROM note LEFT JOIN contact author ON author.id ${inAnyCaseSql('note.authorContactId')}
     ORDER BY ${sqlUtcDateTimeExpr('note.createdAt')} DESC, note.id DESC`,
    [learnerId, learnerId],
  );
  return rows.map((row) => ({ ...row, authorRoles: labelsOf(row.authorRoles) }));
}

/**
 * Writes both rows in one transaction, so that a failure cannot leave a text without its title and
 * author. For a note that exists already, only the text, the title and the time of update change;
 * patient, author and time of creation stay as first stored.
 */
export async function upsertLocalCareTeamNote(note: SavedCareTeamNote): Promise<void> {
  const now = sqlNow();
  // Matters for a new note alone. An edit without `createdOn` gets the present time here, but the
  // conflict clauses do not copy it.
  const createdAt = note.createdOn || now;
  await databaseService.transaction(async (tx) => {
    noteDeliveredNote(note.id);
    await tx.executeSql(
      `INSERT INTO annotation (id, objectid_id, notetext, statecode, Deleted, CreatedAt, UpdatedAt)
       VALUES (?, ?, ?, '0', 0, ?, ?)
       ON CONFLICT(id) DO UPDATE SET notetext = excluded.notetext, UpdatedAt = excluded.UpdatedAt`,
      [note.id, note.patientId, note.noteText, createdAt, now],
    );
    await tx.executeSql(
      `INSERT INTO kvt_careteamnote
         (id, kvt_patient_id, kvt_authorcontact_id, kvt_title, statecode, Deleted, CreatedAt, UpdatedAt)
       VALUES (?, ?, ?, ?, '0', 0, ?, ?)
       ON CONFLICT(id) DO UPDATE SET kvt_title = excluded.kvt_title, UpdatedAt = excluded.UpdatedAt`,
      [note.id, note.patientId, note.authorContactId, note.title, createdAt, now],
    );
  });
}

/**
 * Removes the rows themselves instead of setting their `Deleted` mark. An id that is not stored
 * deletes nothing and raises no error.
 */
export async function deleteLocalCareTeamNote(noteId: string): Promise<void> {
  await databaseService.transaction(async (tx) => {
    noteDeliveredNote(noteId);
    await tx.executeSql('DELETE FROM annotation WHERE id = ?', [noteId]);
    await tx.executeSql('DELETE FROM kvt_careteamnote WHERE id = ?', [noteId]);
  });
}

/** A pull that asked before the note was written must not bring the old one back. */
function noteDeliveredNote(noteId: string): void {
  // A note is two rows under one id, so both tables have to be named.
  for (const table of ['annotation', 'kvt_careteamnote']) noteDelivery(table, noteId);
}

/**
 * SQLite gives '[]' when no role matches, and a null entry for a code that has neither text, name
 * nor code. For example '["RBT",null]' becomes ['RBT'].
 */
function labelsOf(stored: string): string[] {
  const labels: unknown = JSON.parse(stored);
  return Array.isArray(labels) ? labels.filter((label): label is string => Boolean(label)) : [];
}
