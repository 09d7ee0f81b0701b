// The written record of a session: its narrative, and who else was present. Saves run one after another, so that this
// device never writes two narratives for one session.
import { NOTE_CONCEPT_IDS, OTHER_INDIVIDUALS_PRESENT_CODE } from '../../config/sessionCodes';
import { databaseService } from '../../database/databaseService';
import { combineGuids } from '../../ground/ids/ids';
import { logger } from '../../ground/logger/logger';
import { createSerialQueue } from '../../shared/calls/createSerialQueue';
import { withoutMachineLines } from '../../shared/observations/observationNotes';
import { toSqlComparableDateTime } from '../../shared/time/dates';
import {
  changeAndSend,
  insertRow,
  type QueuedWriter,
  type RowFields,
  sqlNow,
  updateRow,
} from '../queuedWrites';
import { getAssignmentIdById } from '../sessions/sessions';

/**
 * One row of the local table for names that still wait for their concept; the flush takes it apart
 * again into a session id and a note.
 */
export interface KeptIndividuals {
  /** Ends in the session's id. */
  variable_name: string;
  /**
   * JSON with `names`, `periodStart` and `performerId`, as `keepIndividuals` writes it and
   * `parseKept` reads it.
   */
  variable_value: string;
}

/**
 * The time and the performer matter only when a row is inserted. An update leaves the stored ones
 * as they are.
 */
interface NoteContext {
  sessionId: string;
  periodStart: string | null | undefined;
  performerId: string | null | undefined;
}

/**
 * Both the lookup and the slicing of the session id depend on this exact text. If it changed,
 * names already kept on a device would no longer be found.
 */
const KEPT_PREFIX = 'OtherIndividualsPresentPending:';

const log = logger.child('sessionNotes');
/**
 * One queue serves both kinds of save and the flush. Were the flush outside it, it could read kept
 * names, be overtaken by a newer save, and then write the older names over it. Helpers such as
 * `writeIndividuals` run inside a queued task and must not queue themselves, or the task would
 * wait for its own end.
 */
const inOrder = createSerialQueue();

/** True when it was the session's first narrative. Nothing is written unless `mayWrite` agrees in the same transaction. */
export function saveSessionNarrativeObservation(
  sessionId: string,
  text: string,
  periodStart: string | null | undefined,
  performerId: string | null | undefined,
  valueJson: string | null = null,
  mayWrite: () => Promise<boolean> = async () => true,
): Promise<boolean> {
  const note = { sessionId, periodStart, performerId };
  // A call without `valueJson` carries null, which differs from any JSON stored earlier, so the
  // update clears it.
  const fields = { kvtemr_valuetext: withoutMachineLines(text), kvt_valuejson: valueJson };
  return inOrder(() =>
    changeAndSend(async (tx) => {
      // A refusal gives false, as does saving over an existing narrative, so false doesn't tell
      // the caller whether the text was stored.
      if (!(await mayWrite())) return false;
      const outcome = await saveNote(tx, note, NOTE_CONCEPT_IDS.SESSION_NARRATIVE, fields);
      return outcome === 'inserted';
    }),
  );
}

/** Whether anything was written. Names whose concept has not arrived yet are kept until it has. */
export function saveOtherIndividualsPresentObservation(
  sessionId: string,
  names: readonly string[],
  periodStart: string | null | undefined,
  performerId: string | null | undefined,
): Promise<boolean> {
  const note = { sessionId, periodStart, performerId };
  return inOrder(async () => {
    // Looked up when the task's turn comes, not when it is queued, so a concept that arrived in
    // the meantime is used at once.
    const conceptId = await findIndividualsConcept();
    if (conceptId) return writeIndividuals(note, names, conceptId);
    await keepIndividuals(note, names);
    log.warn('Other Individuals Present concept is not on this device — kept until it syncs');
    return false;
  });
}

/**
 * Compares the prefix by position and with its case, where LIKE would ignore the case of ASCII
 * letters.
 */
export function keptOtherIndividualsPresent(): Promise<KeptIndividuals[]> {
  return databaseService.executeSql<KeptIndividuals>(
    'SELECT variable_name, variable_value FROM AppLocalVariable WHERE substr(variable_name, 1, ?) = ?',
    [KEPT_PREFIX.length, KEPT_PREFIX],
  );
}

/** Gives how many sessions got their kept names. */
export function flushPendingOtherIndividualsPresent(): Promise<number> {
  return inOrder(async () => {
    const conceptId = await findIndividualsConcept();
    // The kept rows stay untouched, so a later flush can still write them.
    if (!conceptId) return 0;
    let written = 0;
    for (const { variable_name, variable_value } of await keptOtherIndividualsPresent()) {
      const sessionId = variable_name.slice(KEPT_PREFIX.length);
      const kept = parseKept(variable_value);
      // Drops entries that can't become a note: those without names, which includes unreadable
      // ones because `parseKept` gives them an empty list, and those whose session yields no
      // assignment id. Otherwise they would come back at every flush.
      if (kept.names.length === 0 || !(await getAssignmentIdById(sessionId))) {
        await databaseService.deleteLocalVariable(variable_name);
      } else if (await writeIndividuals({ ...kept, sessionId }, kept.names, conceptId)) {
        // Counts changed notes only. When the note already holds the same names, the kept row is
        // removed but the session isn't counted.
        written += 1;
      }
    }
    return written;
  });
}

// --- Writing a note -------------------------------------------------------------------------------

/** Another device may have written a second note of the kind: each that differs is brought in line. */
async function saveNote(
  tx: QueuedWriter,
  { sessionId, periodStart, performerId }: NoteContext,
  codeId: string,
  fields: RowFields,
  mayInsert = true,
): Promise<'inserted' | 'updated' | 'unchanged'> {
  // Column names can't be bound as parameters, so the keys of `fields` go into the SQL as they are
  // and must be fixed names from the code.
  const columns = Object.keys(fields);
  const stored = await tx.executeSql<RowFields & { id: string }>(
    `SELECT id, ${columns.join(', ')} FROM msemr_observation
     WHERE kvt_encounterservice_id = ? AND lower(msemr_code_id) = lower(?)`,
    [sessionId, codeId],
  );
  // Strict comparison without conversion: an empty value has to be given as null, since undefined
  // would differ from a stored null every time. With two stored notes of which one is outdated,
  // only that one is updated.
  const differing = stored.filter((row) => columns.some((column) => row[column] !== fields[column]));
  for (const { id } of differing) await updateRow(tx, 'msemr_observation', id, fields);
  if (stored.length > 0) return differing.length > 0 ? 'updated' : 'unchanged';
  // Reached only when nothing is stored. An empty list of names may overwrite an existing note but
  // must not create one.
  if (!mayInsert) return 'unchanged';
  // Devices that write the first note without knowing of each other then write one row.
  await insertRow(tx, 'msemr_observation', combineGuids(codeId, sessionId), {
    msemr_code_id: codeId,
    kvt_encounterservice_id: sessionId,
    kvt_performer_id: performerId || null,
    msemr_effectivetypedatetime: toSqlComparableDateTime(periodStart) ?? sqlNow(),
    msemr_status: 'final',
    ...fields,
  });
  return 'inserted';
}

// --- Other individuals present --------------------------------------------------------------------

async function findIndividualsConcept(): Promise<string | null> {
  // The order makes the choice repeatable when several concepts share the code. A changing pick
  // would make `saveNote` miss the earlier note and add another under the other id.
  const [concept] = await databaseService.executeSql<{ id: string }>(
    'SELECT id FROM msemr_codeableconcept WHERE msemr_code = ? ORDER BY id LIMIT 1',
    [OTHER_INDIVIDUALS_PRESENT_CODE],
  );
  return concept?.id ?? null;
}

function writeIndividuals(note: NoteContext, names: readonly string[], conceptId: string): Promise<boolean> {
  // Names A and B become `[{"name":"A"},{"name":"B"}]`, and no names become `[]`, which is what
  // clears an existing note.
  const text = JSON.stringify(names.map((name) => ({ name })));
  return changeAndSend(async (tx) => {
    const outcome = await saveNote(tx, note, conceptId, { kvtemr_valuetext: text }, names.length > 0);
    // Removed in the same transaction as the note is written, so kept names go only once the note
    // stands. A direct save passes here too, which stops a later flush from putting older kept
    // names over the newer ones.
    await tx.executeSql('DELETE FROM AppLocalVariable WHERE variable_name = ?', [keptName(note.sessionId)]);
    return outcome !== 'unchanged';
  });
}

async function keepIndividuals(
  { sessionId, periodStart, performerId }: NoteContext,
  names: readonly string[],
): Promise<void> {
  const name = keptName(sessionId);
  // An emptied list must also remove what was kept before, or the flush would later write names
  // that have since been taken out.
  if (names.length === 0) await databaseService.deleteLocalVariable(name);
  else await databaseService.setLocalVariable(name, JSON.stringify({ names, periodStart, performerId }));
}

/**
 * Doesn't throw on malformed text: it logs and gives no names, so the flush discards that one
 * entry and goes on to the next.
 */
function parseKept(text: string): Omit<NoteContext, 'sessionId'> & { names: string[] } {
  try {
    const { names, periodStart, performerId } = JSON.parse(text);
    return { names: Array.isArray(names) ? names : [], periodStart, performerId };
  } catch (error) {
    log.warn('kept names of individuals present could not be read', error);
    return { names: [], periodStart: null, performerId: null };
  }
}

const keptName = (sessionId: string) => KEPT_PREFIX + sessionId;
