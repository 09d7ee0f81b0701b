// Turns the rows of a load into the list that is shown, keeping what is known of the sessions already.
import type { SessionListRow } from '../../queries/sessions/sessionListSql';
import { isListableSession, toSession } from '../../services/sessions/list/toSession';
import { hasSessionEnded } from '../../services/sessions/status/sessionStatusRules';
import { sortByText } from '../../shared/text/sortByText';
import type { ListedSession, ListedStudent, Session, SessionsFields } from './SessionsState';

/** While these fields of a session are as they were, the status that was derived from its data still holds. */
const DECIDING_FIELDS = ['baseStatus', 'startDate', 'class', 'assignmentStatus', 'validationStatus'] as const;

export function mergeRows(
  rows: readonly SessionListRow[],
  previous: readonly Session[],
  inProgressId: string | undefined,
): Session[] {
  const known = new Map(previous.map((session) => [session.id, session]));
  return rows
    .map((row) => merge(toSession(row), known.get(row.id)))
    .filter(isListableSession)
    .map((session) =>
      session.id === inProgressId && !hasSessionEnded(session.assignmentStatus)
        ? { ...session, status: 'in-progress' }
        : session,
    );
}

function merge(read: ListedSession, known: Session | undefined): Session {
  if (!known) return read;
  const isSame = DECIDING_FIELDS.every((field) => read[field] === known[field]);
  // With the server's verdict alone a session isn't ready: its data have yet to be looked at.
  const isJustPassed = read.status === 'ready-to-submit' && known.status === 'pending-validation';
  return {
    ...known,
    ...read,
    ...((isSame || isJustPassed) && { status: known.status }),
    ...(!isSame && { incompleteReason: undefined }),
  };
}

/** Gives the session objects that are shown already where nothing about them changed: their rows then stay as drawn. */
export function keepUnchanged(previous: readonly Session[], next: readonly Session[]): Session[] {
  const known = new Map(previous.map((session) => [session.id, session]));
  return next.map((session) => {
    const shown = known.get(session.id);
    return shown && isSameSession(shown, session) ? shown : session;
  });
}

function isSameSession(first: Session, second: Session): boolean {
  const fields = Object.keys({ ...first, ...second }) as (keyof Session)[];
  return fields.every((field) => first[field] === second[field]);
}

/** What the filters offer. */
export function pickerLists(
  sessions: readonly Session[],
): Pick<SessionsFields, 'availableServices' | 'availableLocations' | 'availableStudents'> {
  const students = new Map<string, ListedStudent>();
  for (const { patientId, patientName } of sessions) {
    const id = patientId ?? patientName;
    if (!students.has(id)) students.set(id, { id, name: patientName });
  }
  return {
    availableServices: distinctSorted(sessions.map(({ serviceName }) => serviceName)),
    availableLocations: distinctSorted(sessions.map(({ locationName }) => locationName)),
    availableStudents: sortByText([...students.values()], ({ name }) => name),
  };
}

const distinctSorted = (names: readonly (string | undefined)[]): string[] =>
  sortByText(
    [...new Set(names)].filter((name) => name !== undefined),
    (name) => name,
  );
