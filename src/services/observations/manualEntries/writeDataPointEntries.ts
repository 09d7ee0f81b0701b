// Stores the trials and episodes of a data point that is entered by hand. Each keeps the row of its place, which every
// device gives the same id: two that correct the same data point leave one list. Only what differs is written.
import type { SqlRow } from '../../../database/base/types';
import { generateIdFromValue } from '../../../ground/ids/ids';
import {
  deleteRow,
  deleteWithParts,
  type QueuedWriter,
  type RowFields,
  updateFields,
} from '../../../queries/queuedWrites';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { measureOf } from '../../../shared/measures/MEASURES';
import { insertEntry } from '../persistence/summaryObservation';
import { componentStatusCode, stepConceptIdOf } from '../persistence/taskAnalysisWrites';
import type { TargetListItem } from '../TargetListItem';
import type { TaskAnalysisStepAnswer } from '../TaskAnalysisTrial';
import { goalTargetIdOfStep } from '../taskAnalysisSteps';
import type { DataPointValues } from './dataPointValues';

/**
 * A row of the first table is one trial or episode; a row of the second is the answer to one step
 * of a task-analysis trial and points to that trial.
 */
const ENTRY = 'msemr_observationcomponent';
const ANSWER = 'kvt_goaltargetobservation';

type StoredRow = SqlRow & { readonly id: string };

/**
 * Brings the stored rows in line with the list, pairing them by position. An empty list, as with a
 * bare total, deletes the stored entries.
 */
export async function writeDataPointEntries(
  tx: QueuedWriter,
  observationId: string,
  target: TargetListItem,
  { entries, trials }: DataPointValues,
  recordedAt: string,
): Promise<void> {
  // The id settles ties: after two devices have each stored an entry for the same place, rows
  // still pair up in a fixed order.
  const stored = await tx.executeSql<StoredRow>(
    `SELECT * FROM ${ENTRY} WHERE msemr_observation_id = ? ORDER BY kvt_sequence, id`,
    [observationId],
  );
  // A trial has no values of its own here; its result lies in the answers to its steps.
  const wanted = [
    ...entries.map((entry) => ({ values: measureOf(target).entryValues(entry), steps: [] })),
    ...trials.map(({ steps }) => ({ values: {}, steps })),
  ];
  const ids = new Set(stored.map(({ id }) => id.toLowerCase()));
  // Two stored and one wanted: the second row goes, along with its answers.
  for (const { id } of stored.slice(wanted.length)) await deleteWithParts(tx, ENTRY, id);
  for (const [index, { values, steps }] of wanted.entries()) {
    const row = stored[index];
    // A row that exists keeps its id, even if that id belongs to another place.
    const id = row?.id ?? freePlaceId(observationId, index + 1, ids);
    // Written on insert only. An existing row gets a new date through dateDataPointEntries, which
    // changeObservation therefore calls after this.
    const origin = { msemr_observation_id: observationId, msemr_valuedatetime: recordedAt };
    const fields = { kvt_sequence: index + 1, ...values, statuscode: componentStatusCode('completed') };
    await writeRow(tx, ENTRY, id, row, origin, fields);
    await writeAnswers(tx, id, target, steps, recordedAt);
  }
}

/** For a data point that was moved to another day. */
export async function dateDataPointEntries(
  tx: QueuedWriter,
  observationId: string,
  recordedAt: string,
): Promise<void> {
  const entries = await tx.executeSql<StoredRow>(`SELECT id FROM ${ENTRY} WHERE msemr_observation_id = ?`, [
    observationId,
  ]);
  for (const { id } of entries) await updateFields(tx, ENTRY, id, { msemr_valuedatetime: recordedAt });
}

/** An earlier list may have left a row of a later place. */
function freePlaceId(observationId: string, place: number, taken: Set<string>): string {
  // If the one row left has the id of place 2, a new second entry finds that id taken and gets the
  // one of place 3. Lower-casing gives the same id for an observation id in capitals.
  for (let number = place; ; number += 1) {
    const id = generateIdFromValue(`${observationId}:${number}`.toLowerCase());
    if (taken.has(id)) continue;
    taken.add(id);
    return id;
  }
}

async function writeAnswers(
  tx: QueuedWriter,
  trialId: string,
  { taskAnalysisSteps }: TargetListItem,
  steps: readonly TaskAnalysisStepAnswer[],
  recordedAt: string,
): Promise<void> {
  // Returns before reading, so entries of other measures don't touch the answers.
  if (steps.length === 0) return;
  const stored = await tx.executeSql<StoredRow>(
    `SELECT * FROM ${ANSWER} WHERE kvt_observationcomponent_id = ?`,
    [trialId],
  );
  const kept = new Set<string>();
  for (const step of steps) {
    // An answer that fits no step rejects the save instead of being dropped in silence.
    const stepId = goalTargetIdOfStep(step, taskAnalysisSteps);
    if (!stepId) throw new Error('A task-analysis answer has no step to be stored against');
    // Matched by step and not by position, so an answer stays with its step when the order
    // changes.
    const row = stored.find(({ kvt_goaltarget_id: id }) => idsEqual(String(id), stepId));
    const id = row?.id ?? generateIdFromValue(`${trialId}:${stepId}`.toLowerCase());
    const origin = {
      kvt_observationcomponent_id: trialId,
      kvt_goaltarget_id: stepId,
      kvt_datetime: step.answeredAt ?? recordedAt,
    };
    const fields = {
      kvt_valuecodeableconcept_id: stepConceptIdOf(step.result),
      kvt_promptlevel_id: step.promptLevelId ?? null,
    };
    await writeRow(tx, ANSWER, id, row, origin, fields);
    kept.add(id);
  }
  // Removes answers to steps that are no longer in the trial, and second answers to the same step,
  // since only the first one found was kept.
  for (const { id } of stored) if (!kept.has(id)) await deleteRow(tx, ANSWER, id);
}

/**
 * Inserts origin and fields together; for an existing row it compares the fields alone and leaves
 * the origin as it was.
 */
async function writeRow(
  tx: QueuedWriter,
  table: typeof ENTRY | typeof ANSWER,
  id: string,
  stored: StoredRow | undefined,
  origin: RowFields,
  fields: RowFields,
): Promise<void> {
  if (!stored) {
    await insertEntry(tx, table, id, { ...origin, ...fields });
    return;
  }
  const changed = Object.entries(fields).filter(([column, value]) => !isSame(stored[column], value));
  if (changed.length > 0) await updateFields(tx, table, id, Object.fromEntries(changed));
}

/**
 * Null, undefined and an empty text are the same, and so are ids that differ in capitals. 0
 * differs from null, so a real zero does get written.
 */
const isSame = (stored: unknown, value: unknown): boolean =>
  String(stored ?? '').toLowerCase() === String(value ?? '').toLowerCase();
