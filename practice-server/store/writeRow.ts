// The one routine behind every write path: looks for conflicts, keeps submitted sessions as they
// are, checks references, merges the columns and gives the row its next version.

import type { Report } from '../traffic/Problems';
import type { Organisation, Row } from './Organisation';
import { SessionStatus, ValidationStatus } from './optionSets';
import { InvalidValueError, sameValue, storedValue, type Value } from './storedValue';
import { BOOKKEEPING_COLUMNS, TABLES, tableNamed } from './tables';

export interface RowChange {
  table: string;
  id: string;
  /** Columns as a client sent them, or null for a delete. */
  values: Record<string, unknown> | null;
  /** Version that the change was made from; null applies the change as sent. */
  base: number | null;
  /** Changes by a control may touch submitted sessions. */
  byControl?: boolean;
}

export type WriteResult =
  | { kind: 'written'; row: Row; created: boolean }
  | { kind: 'deleted' }
  | { kind: 'conflict'; row: Row }
  | { kind: 'submittedSession' }
  | { kind: 'missing'; t: string; id: string }
  | { kind: 'invalid'; message: string };

/** What to do with a submit of a session that did not pass validation. */
export type UnvalidatedSubmit = 'keep' | 'refuse';

export interface WriteContext {
  organisation: Organisation;
  report: Report;
  unvalidatedSubmit: UnvalidatedSubmit;
  /** A change that changes nothing gives the row no new version. */
  keepsUnchanged: boolean;
  /** Called after every stored assignment. */
  onAssignmentStored: (row: Row, before: Row | undefined) => void;
}

const DEACTIVATION_REFUSED = 'Encounter services with observations collected in Vima cannot be deactivated.';

/**
 * Nothing is stored until every check has passed, and the first check that fails decides the
 * answer. The version is compared first, so a stale change to a submitted session is answered as a
 * conflict and not as submittedSession.
 */
export function writeRow(context: WriteContext, change: RowChange): WriteResult {
  const { organisation, report } = context;
  const table = TABLES.get(change.table);
  if (!table) return { kind: 'invalid', message: `Unknown table ${change.table}` };
  const id = change.id.toLowerCase();
  const before = organisation.find(change.table, id);
  // Runs only when the row is found and a base was sent; an unknown id with a base goes on and
  // creates the row. With version 5 stored, base 5 passes, base 4 is an ordinary conflict, and
  // base 7 is a conflict that is also reported, because no client can have seen that version.
  if (before && change.base !== null && change.base !== before.version) {
    if (change.base > before.version) {
      report('version', `${change.table}/${id} was changed from version ${change.base}, a later one`);
    }
    return { kind: 'conflict', row: before };
  }
  // Deleting a row that isn't found also answers deleted, so a client may repeat a delete whose
  // answer it lost.
  if (!change.values) {
    if (before && !change.byControl && inSubmittedSession(organisation, change.table, before)) {
      return { kind: 'submittedSession' };
    }
    organisation.remove(change.table, id);
    return { kind: 'deleted' };
  }

  let values: Record<string, Value>;
  try {
    values = readValues(context, change.table, change.values);
  } catch (error) {
    // Only a value that doesn't fit its column becomes an answer; any other error goes on to the
    // caller.
    if (!(error instanceof InvalidValueError)) throw error;
    report('value', error.message);
    return { kind: 'invalid', message: error.message };
  }
  // The row as it would become, built for the session check alone. The store gets just the sent
  // columns, so the zeros here never reach it.
  const next: Row = before
    ? { ...before, values: { ...before.values, ...values } }
    : { id, version: 0, createdAt: 0, updatedAt: 0, deleted: false, values };
  if (!change.byControl) {
    // Looks at the row both as it is and as it would become, so an observation can neither leave a
    // submitted session nor move into one. Moved from open session A to submitted session B, it
    // passes the first test and is caught by the second.
    const sessionClosed =
      (before && inSubmittedSession(organisation, change.table, before)) ||
      inSubmittedSession(organisation, change.table, next);
    if (sessionClosed && !(before && isRepeatedSubmit(change.table, before, values))) {
      return { kind: 'submittedSession' };
    }
  }
  // Looks at the sent columns only; references that the row already holds aren't checked again.
  const missing = organisation.missingLookup(change.table, values);
  if (missing) {
    report('reference', `${change.table}/${id} refers to ${missing.t}/${missing.id}, which does not exist`);
    return { kind: 'missing', ...missing };
  }
  // Has to come before the comparison and the store below, because it may take columns out of the
  // values that both of them use.
  if (change.table === 'kvt_encounterassignment' && !change.byControl) {
    const refusal = checkAssignment(context, before, values);
    if (refusal) return refusal;
  }
  // The stored row is the answer, with its old version, and onAssignmentStored isn't called. A
  // change left without columns counts as unchanged too.
  if (context.keepsUnchanged && before && holdsValues(change.table, before, values)) {
    return { kind: 'written', row: before, created: false };
  }
  const row = organisation.put(change.table, id, values);
  if (change.table === 'kvt_encounterassignment') context.onAssignmentStored(row, before);
  return { kind: 'written', row, created: !before };
}

function readValues(
  { report }: WriteContext,
  tableName: string,
  sent: Record<string, unknown>,
): Record<string, Value> {
  const columns = tableNamed(tableName).columns;
  const values: Record<string, Value> = {};
  for (const [name, value] of Object.entries(sent)) {
    const key = name.toLowerCase();
    // Annotations and bookkeeping columns are passed over silently, while an unknown column is
    // reported but doesn't stop the write.
    if (key.startsWith('@') || BOOKKEEPING_COLUMNS.has(key)) continue;
    const column = columns.get(key);
    if (column) values[key] = storedValue(column, value);
    else report('column', `${tableName} has no column ${name}`);
  }
  return values;
}

/** A submit sends its assignment twice; the second time changes nothing but the time of the submit. */
function isRepeatedSubmit(table: string, before: Row, values: Record<string, Value>): boolean {
  // The time is left out of the comparison, so a second submit counts as repeated even when its
  // time differs.
  const { kvt_submittedon: _time, ...others } = values;
  return table === 'kvt_encounterassignment' && holdsValues(table, before, others);
}

const holdsValues = (table: string, row: Row, values: Record<string, Value>): boolean =>
  [...tableNamed(table).columns.values()].every(
    (column) => !(column.name in values) || sameValue(column, row.values[column.name], values[column.name]),
  );

/**
 * Follows the lookups from a row up to its assignment: a component leads to its observation, and
 * that to the session. Where a link leads to no row, the session counts as not submitted.
 */
function inSubmittedSession(organisation: Organisation, table: string, row: Row): boolean {
  const isSubmitted = (id: Value | undefined) =>
    organisation.find('kvt_encounterassignment', id)?.values.statuscode === SessionStatus.submitted;
  switch (table) {
    case 'kvt_encounterassignment':
      // Reads the status from the store and not from the row passed in. Otherwise the first
      // submit, whose merged row already carries the submitted status, would be refused as a
      // change to a closed session.
      return isSubmitted(row.id);
    case 'msemr_encounter':
      // One submitted assignment closes the encounter, even while others are still open.
      return organisation.assignmentsOf(row.id).some((assignment) => isSubmitted(assignment.id));
    case 'msemr_observation':
      return isSubmitted(row.values.kvt_encounterservice_id);
    case 'msemr_observationcomponent': {
      const observation = organisation.find('msemr_observation', row.values.msemr_observation_id);
      return isSubmitted(observation?.values.kvt_encounterservice_id);
    }
    default:
      return false;
  }
}

function checkAssignment(
  { organisation, unvalidatedSubmit }: WriteContext,
  before: Row | undefined,
  values: Record<string, Value>,
): WriteResult | null {
  // Only the step to statecode 1 is refused; an assignment that already has it can be sent again.
  if (before && before.values.statecode !== 1 && values.statecode === 1 && organisation.hasData(before.id)) {
    return { kind: 'invalid', message: DEACTIVATION_REFUSED };
  }
  const submits =
    values.statuscode === SessionStatus.submitted && before?.values.statuscode !== SessionStatus.submitted;
  // The validation status comes from the stored row, so one sent along with the submit doesn't
  // count, and a new assignment can't be submitted as it is created.
  if (submits && before?.values.kvt_validationstatus !== ValidationStatus.passed) {
    if (unvalidatedSubmit === 'refuse')
      return { kind: 'invalid', message: 'The session has not passed validation.' };
    // Changes the caller's object in place. The remaining columns are still written and the answer
    // is written, so the client learns only from the returned row that the session stayed open.
    delete values.statuscode;
    delete values.kvt_submittedon;
  }
  return null;
}
