// Writes the notes of a learner's care team. The server comes first; its answer is then brought into the local database,
// where nothing is queued. The next pull brings the rows again.
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../ground/environment/brevanApi';
import { logger } from '../../ground/logger/logger';
import { CommandAdmissionClosedError } from '../../ground/platform/CommandAdmissionClosedError';
import {
  deleteLocalCareTeamNote,
  type SavedCareTeamNote,
  upsertLocalCareTeamNote,
} from '../../queries/learners/careTeamNotes';
import { idsEqual } from '../../shared/ids/idsEqual';
import { collapseWhitespace } from '../../shared/observations/observationNotes';
import { normalizeIsoUtc } from '../../shared/time/dates';
import { openAccountAtCall } from '../accounts/signIn/openAccountAtCall';
import { apiClient } from '../api/apiClient';
import { httpStatusOf } from '../http/requestErrors';
import { type CareTeamNoteFailure, CareTeamNoteWriteError } from './CareTeamNoteWriteError';

/**
 * Decides how a 404 is understood, and names the write in the log.
 */
type Operation = 'create' | 'edit' | 'delete';

/**
 * Statuses not listed become "failed". The 404 entry serves edits and deletes only, since a create
 * is handled before the lookup.
 */
const FAILURES: Readonly<Record<number, CareTeamNoteFailure>> = {
  400: 'invalid',
  403: 'notAuthor',
  404: 'gone',
  501: 'unavailable',
};

const log = logger.child('CareTeamNotes');

/**
 * A repeated `requestId` makes no second note: the server answers with the first, as it was then. What its author has
 * changed since the attempt that seemed to fail is saved after it.
 */
export async function createCareTeamNote(
  patientId: string,
  requestId: string,
  title: string,
  noteText: string,
): Promise<SavedCareTeamNote> {
  const body = { requestId, noteText: noteText.trim(), title: title.trim() };
  const note = await save('create', patientId, (options) =>
    apiClient.post(careTeamNotesPath(patientId), body, options),
  );
  // A null comes from a field that is absent or empty in the answer, and gives nothing to compare.
  // White space is evened out on both sides: "Offer a  choice." equals "Offer a choice." and
  // causes no second request.
  const isSame = (saved: string | null, sent: string) =>
    saved === null || collapseWhitespace(saved) === collapseWhitespace(sent);
  if (isSame(note.noteText, body.noteText) && isSame(note.title, body.title)) return note;
  // If this update fails, its error reaches the caller although the note exists on the server.
  // Trying again with the same `requestId` leads back here, not to a second note.
  return updateCareTeamNote(patientId, note.id, title, noteText);
}

export async function updateCareTeamNote(
  patientId: string,
  noteId: string,
  title: string,
  noteText: string,
): Promise<SavedCareTeamNote> {
  const body = { noteText: noteText.trim(), title: title.trim() };
  // The note id goes along twice: in the path, and to `save`, which needs it to match the stored
  // row and to remove that row on a 404.
  return save(
    'edit',
    patientId,
    (options) => apiClient.put(careTeamNotesPath(patientId, noteId), body, options),
    noteId,
  );
}

export async function deleteCareTeamNote(patientId: string, noteId: string): Promise<void> {
  const request: Request = (options) => apiClient.delete(careTeamNotesPath(patientId, noteId), options);
  const { isAccountOpen } = await send('delete', request, noteId);
  // The row goes only after the server has agreed. On a 404 `send` has removed it already and
  // thrown, so this line isn't reached.
  if (isAccountOpen()) await deleteLocalCareTeamNote(noteId);
}

export function careTeamNotesPath(patientId: string, noteId?: string): string {
  // Ids are encoded so that a slash or question mark in one can't change the path.
  const notes = `/api/v1/pull/patients/${encodeURIComponent(patientId)}/care-team-notes`;
  return noteId === undefined ? notes : `${notes}/${encodeURIComponent(noteId)}`;
}

/**
 * Throws before anything is sent when either the API address or the organization is missing.
 */
export function requireBrevanOrgId(): string {
  const organizationId = getBrevanPullOrgId();
  if (getBrevanApiBaseUrl() && organizationId) return organizationId;
  log.note('care team note write: no brevan-3.0 API or org id is configured');
  throw new CareTeamNoteWriteError('failed');
}

export function toCareTeamNoteWriteError(failure: unknown, operation: Operation): CareTeamNoteWriteError {
  // Comes first because this error has no HTTP status and would otherwise be reported as
  // "unreachable".
  if (failure instanceof CommandAdmissionClosedError) return new CareTeamNoteWriteError('readOnly');
  const status = httpStatusOf(failure);
  const cause = status === undefined ? 'no response' : `HTTP ${status}`;
  log.note(`care team note ${operation} failed: ${cause}`);
  if (status === undefined) return new CareTeamNoteWriteError('unreachable');
  // A create names no note, so a 404 can only speak of the learner.
  if (status === 404 && operation === 'create') return new CareTeamNoteWriteError('offTeam');
  return new CareTeamNoteWriteError(FAILURES[status] ?? 'failed');
}

export function parseCareTeamNoteAnswer(
  answer: unknown,
  patientId: string,
  operation: Operation,
): SavedCareTeamNote {
  // `Object` turns null or undefined into an empty object, so an empty answer fails the check
  // below instead of raising a TypeError.
  const fields = Object(answer) as Record<string, unknown>;
  const id = textOf(fields.id);
  // An empty id is refused, while an empty text passes: only its type is checked.
  if (id === null || typeof fields.noteText !== 'string') {
    log.note(`care team note ${operation}: the answer carried no note`);
    throw new CareTeamNoteWriteError('failed');
  }
  return {
    id,
    patientId: textOf(fields.patientId) ?? patientId,
    title: textOf(fields.title),
    noteText: fields.noteText,
    createdOn: isoUtcOf(fields.createdOn),
    authorContactId: textOf(fields.authorContactId),
  };
}

interface RequestOptions {
  readonly brevanOrgId: string;
}
type Request = (options: RequestOptions) => Promise<{ data: unknown }>;

interface Answer {
  readonly data: unknown;
  /** The local database still is that of the person who asked. */
  readonly isAccountOpen: () => boolean;
}

async function save(
  operation: Operation,
  patientId: string,
  request: Request,
  noteId?: string,
): Promise<SavedCareTeamNote> {
  const { data, isAccountOpen } = await send(operation, request, noteId);
  // Parsing comes before storing, so an answer without a note leaves the local row untouched.
  const answer = parseCareTeamNoteAnswer(data, patientId, operation);
  // The server may write ids in other letters: here they lead to the learner, and to the note that is stored already.
  const note = {
    ...answer,
    patientId: asKnown(answer.patientId, patientId),
    id: asKnown(answer.id, noteId),
  };
  // When another account was opened meanwhile, the note is still returned but not stored.
  if (isAccountOpen()) await upsertLocalCareTeamNote(note);
  return note;
}

/** A note that the server no longer has leaves this device too. */
async function send(operation: Operation, request: Request, noteId?: string): Promise<Answer> {
  // Stays outside the `try`: inside it, the "failed" thrown here has no HTTP status and would be
  // turned into "unreachable".
  const brevanOrgId = requireBrevanOrgId();
  // Taken before the request, so that it stands for the account that asked and not for one opened
  // during the wait.
  const { isStillOpen } = openAccountAtCall();
  try {
    const { data } = await request({ brevanOrgId });
    return { data, isAccountOpen: isStillOpen };
  } catch (failure) {
    const error = toCareTeamNoteWriteError(failure, operation);
    // The account is asked about again here, since it may have changed before the refusal came.
    if (error.reason === 'gone' && noteId && isStillOpen()) await deleteLocalCareTeamNote(noteId);
    throw error;
  }
}

/**
 * With "KNOWN" answered for "known", the local spelling "known" is kept; a truly different id is
 * taken as answered.
 */
const asKnown = (answered: string, known: string | undefined): string =>
  known !== undefined && idsEqual(answered, known) ? known : answered;

const textOf = (value: unknown): string | null => (typeof value === 'string' && value ? value : null);

function isoUtcOf(value: unknown): string | null {
  const date = new Date(normalizeIsoUtc(textOf(value) ?? ''));
  // An unreadable date has NaN as its time, and `toISOString` would throw on it; such a date
  // becomes null.
  return Number.isNaN(date.getTime()) ? null : date.toISOString();
}
