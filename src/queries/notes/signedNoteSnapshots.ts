// The session note as it was signed. The first submit's note stays, whatever becomes of the session afterwards.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { inAnyCaseSql } from '../../database/base/idList';
import { columnNames } from '../../database/base/schemaProbes';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { locationDescriptionSql } from '../learners/locations';
import { COUNTING_NOTE_FIRST_SQL } from '../sessions/sessionDataState';

export interface SignedNoteTemplate {
  templateId: string | null;
  templateRevision: string | null;
}

export interface SignedSessionNoteSnapshot {
  assignmentId: string;
  narrativeText: string;
  signedAt: string;
  signedByName: string | null;
  locationName: string | null;
  locationStreet: string | null;
  locationCity: string | null;
  locationState: string | null;
  locationZip: string | null;
  startLatitude: number | null;
  startLongitude: number | null;
  endLatitude: number | null;
  endLongitude: number | null;
  /**
   * Left out, rather than null, when there is no JSON to give.
   */
  narrativeJson?: string;
}

const SNAPSHOTS = 'session_note_signed_snapshot';

/**
 * Works only inside a statement that names the assignment `ea`, and `column` must belong to `o`.
 * Blank narratives are passed over. Text and JSON use the same filter and order, so that both are
 * picked alike.
 */
const narrativeSql = (column: string) => `(SELECT ${column} FROM msemr_observation o
  WHERE o.kvt_encounterservice_id = ea.id AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.SessionNarrative}'
    AND TRIM(COALESCE(o.kvtemr_valuetext, '')) <> ''
  ORDER BY ${COUNTING_NOTE_FIRST_SQL} LIMIT 1)`;

/**
 * Maps each snapshot column to the SQL expression that fills it. The expressions enter the
 * statement unbound, so they must stay constants of the code.
 */
const SIGNED_VALUES: Readonly<Record<string, string>> = {
  assignmentId: 'ea.id',
  narrativeText: `COALESCE(${narrativeSql('o.kvtemr_valuetext')}, '')`,
  signedByName: 'provider.fullname',
  locationName: locationDescriptionSql('l'),
  locationStreet: 'l.msemr_addressline1',
  locationCity: 'l.msemr_addresscity',
  locationState: 'l.msemr_addressstate',
  locationZip: 'l.msemr_addresspostalcode',
  startLatitude: 'ea.kvt_startlatitude',
  startLongitude: 'ea.kvt_startlongitude',
  endLatitude: 'ea.kvt_endlatitude',
  endLongitude: 'ea.kvt_endlongitude',
};

export async function createSignedSessionNoteSnapshot(
  sessionId: string,
  signedAt: string,
  template?: SignedNoteTemplate | null,
  guard?: () => void,
): Promise<void> {
  // The columns are read from the database at hand, because the JSON and the template are stored
  // only where the table has room for them.
  const columns = await columnNames(await databaseService.getDatabase(), SNAPSHOTS);
  const values = { ...SIGNED_VALUES };
  if (columns.has('narrativeJson')) values.narrativeJson = narrativeSql('o.kvt_valuejson');
  // Its keys give the columns and its values the parameters, both in the same order. The session
  // id is bound last, for the WHERE clause.
  const bound: Record<string, SqlValue> = { signedAt, createdAt: new Date().toISOString() };
  if (template && columns.has('templateId')) Object.assign(bound, { ...template });

  await databaseService.transaction(async (tx) => {
    // Runs inside the transaction and before the insert, so a guard that throws prevents the
    // snapshot.
    guard?.();
    // OR IGNORE is what leaves the first snapshot in place on a second submit. The left joins
    // still give a row, with nulls, when the encounter, location or provider is missing. An
    // unknown session selects no row, so nothing is written and no error is raised.
    await tx.executeSql(
      `INSERT OR IGNORE INTO ${SNAPSHOTS} (${[...Object.keys(values), ...Object.keys(bound)].join(', ')})
       SELECT ${[...Object.values(values), ...Object.keys(bound).map(() => '?')].join(', ')}
       FROM kvt_encounterassignment ea
       LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
       LEFT JOIN msemr_location l ON l.id = e.kvt_location_id
       LEFT JOIN contact provider ON provider.id ${inAnyCaseSql('ea.kvt_encounterpractitioner_id')}
       WHERE ea.id = ?`,
      [...Object.values(bound), sessionId],
    );
  });
}

export async function getSignedSessionNoteSnapshot(
  sessionId: string,
): Promise<SignedSessionNoteSnapshot | null> {
  const [snapshot] = await databaseService.executeSql<
    SignedSessionNoteSnapshot &
      Partial<SignedNoteTemplate> & { createdAt: string; narrativeJson?: string | null }
  >(`SELECT * FROM ${SNAPSHOTS} WHERE assignmentId = ?`, [sessionId]);
  if (!snapshot) return null;
  // Takes the bookkeeping columns out of the row, so that the caller gets only the fields of the
  // declared type.
  const {
    createdAt: _createdAt,
    templateId: _id,
    templateRevision: _revision,
    narrativeJson,
    ...note
  } = snapshot;
  // A null text becomes an empty string. A null or empty JSON adds no property at all, since
  // spreading a falsy value adds nothing.
  return { ...note, narrativeText: note.narrativeText ?? '', ...(narrativeJson && { narrativeJson }) };
}
