// Stores an ABC observation: a row for what happened, and one component for every option that was chosen. A form that was
// open for a while writes only what was changed on it; what others have stored meanwhile stays.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { ABC_COMMENT_MAX_LENGTH, ABC_DETAIL_MAX_LENGTH } from '../../config/codeSystems';
import { generateIdFromValue } from '../../ground/ids/ids';
import { logger } from '../../ground/logger/logger';
import { hasObservationStatusSql } from '../../queries/clinicalSql';
import { isExcludedStatus } from '../../queries/observations/exclusionStatus';
import { requirePerformerId } from '../../queries/observations/observations';
import {
  changeAndSend,
  deleteRow,
  deleteWithParts,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../../queries/queuedWrites';
import { requireTarget } from '../../queries/targets/requireTarget';
import { mergeEditedComment } from '../../shared/edits/mergeEdit';
import { parseUtcMs } from '../../shared/time/dates';
import { requireOpenRecord } from '../observations/persistence/requireOpenRecord';

export interface AbcSelection {
  readonly optionId: string;
  readonly detail: string | null;
  /** The stored row of the choice; none for a new one. */
  readonly id?: string;
  /** Where it was chosen. A section holds one option, so that other devices store another choice in the same row. */
  readonly section?: { readonly id: string; readonly place: number };
}

export interface AbcContent {
  readonly comment: string | null;
  readonly selections: readonly AbcSelection[];
}

export interface AbcObservationInput extends AbcContent {
  /** Saving the same id again replaces what it says. */
  readonly observationId: string;
  /** The behaviour's ABC objective. */
  readonly goalId: string;
  /** Null for a manual entry. */
  readonly encounterServiceId: string | null;
  readonly patientId: string | null;
  readonly performerId: string | null;
  readonly effectiveAtIso: string;
  /** Off when it is to be finished later. What is stored as finished stays so. */
  readonly finished: boolean;
  /** What the form was filled from; none for a new observation. */
  readonly shown?: AbcContent | null;
  readonly generateIdFn: () => string;
}

interface StoredObservation {
  readonly comment: string | null;
  readonly status: string | null;
  readonly effectiveAt: string | null;
  readonly sessionId: string | null;
  readonly isFinal: number;
}

const OBSERVATION = 'msemr_observation';
const COMPONENT = 'msemr_observationcomponent';

const log = logger.child('AbcQueries');

/**
 * Written whole or not at all, in the caller's transaction when there is one. Throws `TargetGoneError` when the objective
 * of a new observation was removed, and `SubmittedMeanwhileError` once its session has been submitted.
 */
export async function saveAbcObservation(input: AbcObservationInput, db?: QueuedWriter): Promise<void> {
  if (!db) return changeAndSend((tx) => saveAbcObservation(input, tx));
  const { observationId } = input;
  const now = new Date().toISOString();
  const performerId = requirePerformerId(input.performerId);
  const [stored] = await db.executeSql<StoredObservation>(
    `SELECT o.msemr_comment AS comment, o.msemr_status AS status, o.msemr_effectivetypedatetime AS effectiveAt,
       o.kvt_encounterservice_id AS sessionId,
       ${hasObservationStatusSql('o', 'final')} AS isFinal FROM ${OBSERVATION} o WHERE o.id = ?`,
    [observationId],
  );
  const sessionId = stored ? stored.sessionId : input.encounterServiceId;
  if (sessionId) await requireOpenRecord(db, sessionId);
  if (stored) {
    const fields = changedFieldsOf(input, stored);
    if (Object.keys(fields).length > 0) await updateRow(db, OBSERVATION, observationId, fields, now);
  } else {
    await requireTarget(db, input.goalId);
    const origin = {
      msemr_code_id: OBSERVATION_CODE_IDS.AbcObservation,
      kvt_target_id: input.goalId,
      kvt_encounterservice_id: input.encounterServiceId,
      msemr_subjecttypepatient_id: input.patientId,
      kvt_performer_id: performerId,
      msemr_effectivetypedatetime: input.effectiveAtIso,
      msemr_comment: storedText(input.comment, ABC_COMMENT_MAX_LENGTH),
      msemr_status: statusOf(input),
    };
    await insertRow(db, OBSERVATION, observationId, origin, now);
  }
  // Of an observation that was deleted meanwhile nothing is left to build on.
  await writeSelections(db, stored ? input : { ...input, shown: null }, now);
}

/** For callers outside this program. */
export function deleteAbcObservation(observationId: string): Promise<void> {
  return changeAndSend((tx) => deleteWithParts(tx, OBSERVATION, observationId));
}

/**
 * False, and it stays, when it was finished meanwhile: on another device or in another tab. Throws `SubmittedMeanwhileError` once
 * its session has been submitted.
 */
export function discardUnfinishedObservation(observationId: string): Promise<boolean> {
  return changeAndSend(async (tx) => {
    const [stored] = await tx.executeSql<{ isUnfinished: number; sessionId: string | null }>(
      `SELECT ${hasObservationStatusSql('o', 'preliminary')} AS isUnfinished, o.kvt_encounterservice_id AS sessionId
       FROM ${OBSERVATION} o WHERE o.id = ?`,
      [observationId],
    );
    if (!stored) return true;
    if (!stored.isUnfinished) return false;
    if (stored.sessionId) await requireOpenRecord(tx, stored.sessionId);
    await deleteWithParts(tx, OBSERVATION, observationId);
    return true;
  });
}

// --- The observation ------------------------------------------------------------------------------------

const statusOf = ({ finished }: AbcObservationInput) => (finished ? 'final' : 'preliminary');

/** An observation keeps its session, learner and performer when it is saved again. */
function changedFieldsOf(input: AbcObservationInput, stored: StoredObservation): RowFields {
  const { shown } = input;
  // One that is longer already, from another program, is never cut.
  const typed = storedText(input.comment, Math.max(ABC_COMMENT_MAX_LENGTH, stored.comment?.length ?? 0));
  const comment = (shown ? mergeEditedComment(shown.comment, typed, stored.comment) : typed) || null;
  const isMoved = !shown && parseUtcMs(input.effectiveAtIso) !== parseUtcMs(stored.effectiveAt);
  const isSettled = Boolean(stored.isFinal) || isExcludedStatus(stored.status);
  return {
    ...(comment !== (stored.comment || null) && { msemr_comment: comment }),
    ...(isMoved && { msemr_effectivetypedatetime: input.effectiveAtIso }),
    ...(!isSettled && statusOf(input) !== stored.status && { msemr_status: statusOf(input) }),
  };
}

function storedText(text: string | null | undefined, maxLength: number): string | null {
  const trimmed = text?.trim() || null;
  if (!trimmed || trimmed.length <= maxLength) return trimmed;
  log.warn(`ABC text exceeded ${maxLength} characters and was truncated`);
  return trimmed.slice(0, maxLength);
}

// --- The chosen options ---------------------------------------------------------------------------------

interface StoredChoice {
  readonly id: string;
  readonly optionId: string | null;
  readonly detail: string | null;
}

async function writeSelections(db: QueuedWriter, input: AbcObservationInput, now: string): Promise<void> {
  const { observationId, shown, selections } = input;
  const stored = await db.executeSql<StoredChoice>(
    `SELECT id, msemr_obscomponentcode_id AS optionId, msemr_valuestring AS detail FROM ${COMPONENT}
     WHERE msemr_observation_id = ?`,
    [observationId],
  );
  const idOf = ({ id, section, optionId }: AbcSelection): string =>
    id ?? generateIdFromValue(`${observationId}:${section?.id ?? optionId}`.toLowerCase());
  const chosenIds = new Set(selections.map(idOf));
  const shownIds = shown ? shown.selections.map(idOf) : stored.map(({ id }) => id);
  for (const id of shownIds) {
    if (!chosenIds.has(id) && stored.some((row) => row.id === id)) await deleteRow(db, COMPONENT, id);
  }
  for (const [index, selection] of selections.entries()) {
    const id = idOf(selection);
    const before = shown?.selections.find((other) => idOf(other) === id);
    if (before?.optionId === selection.optionId && (before.detail || null) === selection.detail) continue;
    const row = stored.find((other) => other.id === id);
    const fields = {
      msemr_obscomponentcode_id: selection.optionId,
      msemr_valuestring: storedText(selection.detail, ABC_DETAIL_MAX_LENGTH),
    };
    if (!row) {
      const origin = { msemr_observation_id: observationId, statuscode: 'Completed' };
      const kvt_sequence = selection.section?.place ?? index;
      await insertRow(db, COMPONENT, id, { ...origin, kvt_sequence, ...fields }, now);
    } else if (row.optionId !== fields.msemr_obscomponentcode_id || row.detail !== fields.msemr_valuestring) {
      await updateRow(db, COMPONENT, id, fields, now);
    }
  }
}
