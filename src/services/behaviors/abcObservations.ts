// ABC observations: what happened around a behaviour. Each is an observation of the behaviour's ABC objective, with one
// component for every option that was chosen.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { ABC_COMMENT_MAX_LENGTH, ABC_DETAIL_MAX_LENGTH } from '../../config/codeSystems';
import { logger } from '../../ground/logger/logger';
import { hasObservationStatusSql } from '../../queries/clinicalSql';
import { requirePerformerId } from '../../queries/observations/observations';
import {
  deleteRow,
  deleteRowsOf,
  insertRow,
  inTransaction,
  type QueuedWriter,
  updateRow,
} from '../../queries/queuedWrites';
import {
  type AbcReportingRow,
  type AbcSectionKind,
  abcSectionKind,
} from '../../shared/observations/abcChartData';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { type AbcRow, groupByObservation, isAbcObservationSql, readAbcRows } from './abcRows';

export interface AbcSelection {
  readonly optionId: string;
  readonly detail: string | null;
}

export interface AbcObservationInput {
  /** Saving the same id again replaces what it says. */
  readonly observationId: string;
  /** The behaviour's ABC objective. */
  readonly goalId: string;
  /** Null for a manual entry. */
  readonly encounterServiceId: string | null;
  readonly patientId: string | null;
  readonly performerId: string | null;
  readonly effectiveAtIso: string;
  readonly comment: string | null;
  readonly selections: readonly AbcSelection[];
  /** Off when it is to be finished later. */
  readonly finished: boolean;
  readonly generateIdFn: () => string;
}

export interface AbcSessionObservation {
  readonly observationId: string;
  readonly goalId: string;
  readonly behaviorName: string;
  readonly capturedLabels: readonly string[];
  readonly startedAtIso: string | null;
  readonly finished: boolean;
}

export interface AbcObservationRecord {
  readonly observationId: string;
  readonly goalId: string;
  readonly behaviorName: string;
  readonly effectiveAtIso: string | null;
  readonly comment: string | null;
  readonly selections: readonly AbcSelection[];
  readonly finished: boolean;
}

/** One for each chosen option. */
export type AbcReportRow = AbcReportingRow;

export interface AbcHistoryEntry {
  readonly observationId: string;
  readonly effectiveAtIso: string | null;
  readonly performerName: string;
  readonly comment: string | null;
  readonly selections: readonly {
    readonly kind: AbcSectionKind;
    readonly sectionTitle: string;
    readonly label: string;
    readonly detail: string | null;
  }[];
  readonly finished: boolean;
  readonly isManualEntry: boolean;
}

const OBSERVATION = 'msemr_observation';
const COMPONENT = 'msemr_observationcomponent';

const log = logger.child('AbcQueries');

// --- Writing --------------------------------------------------------------------------------------------

/** Written whole or not at all, in the caller's transaction when there is one. */
export async function saveAbcObservation(input: AbcObservationInput, db?: QueuedWriter): Promise<void> {
  if (!db) return inTransaction((tx) => saveAbcObservation(input, tx));
  const { observationId, generateIdFn } = input;
  const now = new Date().toISOString();
  await writeObservation(db, input, now);
  await deleteRowsOf(db, COMPONENT, 'msemr_observation_id', [observationId]);
  for (const [index, { optionId, detail }] of input.selections.entries()) {
    const fields = {
      msemr_observation_id: observationId,
      msemr_obscomponentcode_id: optionId,
      msemr_valuestring: storedText(detail, ABC_DETAIL_MAX_LENGTH),
      kvt_sequence: index,
      statuscode: 'Completed',
    };
    await insertRow(db, COMPONENT, generateIdFn(), fields, now);
  }
}

export function deleteAbcObservation(observationId: string): Promise<void> {
  return inTransaction(async (tx) => {
    await deleteRowsOf(tx, COMPONENT, 'msemr_observation_id', [observationId]);
    await deleteRow(tx, OBSERVATION, observationId);
  });
}

/** Gives how many there were. */
export function moveAbcObservations(fromGoalId: string, toGoalId: string): Promise<number> {
  return inTransaction(async (tx) => {
    const rows = await tx.executeSql<{ id: string }>(
      `SELECT o.id FROM ${OBSERVATION} o WHERE o.kvt_target_id = ? AND ${isAbcObservationSql('o')} ORDER BY o.id`,
      [fromGoalId],
    );
    const now = new Date().toISOString();
    for (const { id } of rows) await updateRow(tx, OBSERVATION, id, { kvt_target_id: toGoalId }, now);
    return rows.length;
  });
}

/** An observation keeps its session, learner and performer when it is saved again. */
async function writeObservation(db: QueuedWriter, input: AbcObservationInput, now: string): Promise<void> {
  const { observationId } = input;
  const performerId = requirePerformerId(input.performerId);
  const content = {
    msemr_effectivetypedatetime: input.effectiveAtIso,
    msemr_comment: storedText(input.comment, ABC_COMMENT_MAX_LENGTH),
    msemr_status: input.finished ? 'final' : 'preliminary',
  };
  if (await updateRow(db, OBSERVATION, observationId, content, now)) return;
  const origin = {
    msemr_code_id: OBSERVATION_CODE_IDS.AbcObservation,
    kvt_target_id: input.goalId,
    kvt_encounterservice_id: input.encounterServiceId,
    msemr_subjecttypepatient_id: input.patientId,
    kvt_performer_id: performerId,
  };
  await insertRow(db, OBSERVATION, observationId, { ...origin, ...content }, now);
}

function storedText(text: string | null | undefined, maxLength: number): string | null {
  const trimmed = text?.trim() || null;
  if (!trimmed || trimmed.length <= maxLength) return trimmed;
  log.warn(`ABC text exceeded ${maxLength} characters and was truncated`);
  return trimmed.slice(0, maxLength);
}

// --- Reading --------------------------------------------------------------------------------------------

export async function listUnfinishedAbcObservations(sessionId: string): Promise<AbcSessionObservation[]> {
  const condition = `o.kvt_encounterservice_id = ? AND ${hasObservationStatusSql('o', 'preliminary')}`;
  return toSessionObservations(await readAbcRows(condition, [sessionId]));
}

export async function listSessionAbcObservationsForGoal(
  sessionId: string,
  goalId: string,
): Promise<AbcSessionObservation[]> {
  const condition = 'o.kvt_encounterservice_id = ? AND o.kvt_target_id = ?';
  return toSessionObservations(await readAbcRows(condition, [sessionId, goalId]));
}

export async function getAbcObservation(observationId: string): Promise<AbcObservationRecord | null> {
  const rows = await readAbcRows('o.id = ?', [observationId]);
  const [first] = rows;
  if (!first || first.behaviorName === null) return null;
  const { goalId, behaviorName, effectiveAtIso, comment, isPreliminary } = first;
  const selections = rows.flatMap(({ optionId, detail }) => (optionId ? [{ optionId, detail }] : []));
  return {
    observationId,
    goalId,
    behaviorName,
    effectiveAtIso,
    comment,
    selections,
    finished: !isPreliminary,
  };
}

/** Finished observations only. */
export async function listAbcReportRows(goalId: string): Promise<AbcReportRow[]> {
  const condition = `o.kvt_target_id = ? AND ${hasObservationStatusSql('o', 'final')}`;
  return (await readAbcRows(condition, [goalId])).map(
    ({ goalId: _goalId, behaviorName, isPreliminary, isFinal, ...row }) => row,
  );
}

/** Newest first, unfinished ones too. */
export async function listAbcObservationHistory(goalId: string): Promise<AbcHistoryEntry[]> {
  const effectiveAt = 'o.msemr_effectivetypedatetime';
  // The comparable form ends with the second; the stored text tells the order within it.
  const order = `${sqlUtcDateTimeExpr(effectiveAt)} DESC, ${effectiveAt} DESC`;
  const rows = await readAbcRows('o.kvt_target_id = ?', [goalId], order);
  return groupByObservation(rows).map((group) => {
    const { observationId, effectiveAtIso, performerName, comment, isFinal, isManualEntry } = group[0];
    const selections = group
      .filter(({ optionLabel, sectionUrl }) => optionLabel && sectionUrl)
      .map(({ optionLabel, sectionUrl, sectionTitle, detail }) => ({
        kind: abcSectionKind(sectionUrl),
        sectionTitle,
        label: optionLabel,
        detail,
      }));
    return {
      observationId,
      effectiveAtIso,
      performerName,
      comment,
      selections,
      finished: isFinal,
      isManualEntry,
    };
  });
}

/** Observations whose objective belongs to no behaviour are left out. */
function toSessionObservations(rows: readonly AbcRow[]): AbcSessionObservation[] {
  return groupByObservation(rows).flatMap((group) => {
    const { observationId, goalId, behaviorName, effectiveAtIso, isPreliminary } = group[0];
    if (behaviorName === null) return [];
    const capturedLabels = group.flatMap(({ optionLabel }) => optionLabel || []);
    return [
      {
        observationId,
        goalId,
        behaviorName,
        capturedLabels,
        startedAtIso: effectiveAtIso,
        finished: !isPreliminary,
      },
    ];
  });
}
