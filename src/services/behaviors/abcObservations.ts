// Reads ABC observations: what happened around a behaviour. Each is an observation of the behaviour's ABC objective, with
// one component for every option that was chosen.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { isAbcObjectiveSql } from '../../queries/carePlan/objectives';
import { hasObservationStatusSql, TARGET_LIFECYCLE_STATUS_SQL } from '../../queries/clinicalSql';
import {
  type AbcReportingRow,
  type AbcSectionKind,
  abcSectionKind,
} from '../../shared/observations/abcChartData';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { type AbcRow, groupByObservation, readAbcRows } from './abcRows';
import type { AbcContent } from './saveAbcObservation';

/**
 * Each reader here builds a SQL condition on the observation alias `o`, hands it with its
 * parameters to readAbcRows, and reshapes the joined rows that come back. An observation with
 * three options arrives as three rows, one without options as a single row with null component
 * fields. The session lists and the history therefore group rows by observation and take shared
 * fields from the first, while the report keeps them flat. Placeholders in a condition and the
 * entries of its parameter array must agree in number and order.
 */
export interface AbcSessionObservation {
  readonly observationId: string;
  readonly goalId: string;
  readonly behaviorName: string;
  readonly capturedLabels: readonly string[];
  readonly startedAtIso: string | null;
  /**
   * True for every status but preliminary, so it does not by itself mean final.
   */
  readonly finished: boolean;
}

export interface AbcObservationRecord extends AbcContent {
  readonly observationId: string;
  readonly goalId: string;
  readonly behaviorName: string;
  readonly effectiveAtIso: string | null;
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
  /**
   * True for the final status alone; an observation that is neither preliminary nor final counts
   * as unfinished here.
   */
  readonly finished: boolean;
  readonly isManualEntry: boolean;
}

export async function listUnfinishedAbcObservations(sessionId: string): Promise<AbcSessionObservation[]> {
  const condition = `o.kvt_encounterservice_id = ? AND ${hasObservationStatusSql('o', 'preliminary')}`;
  return toSessionObservations(await readAbcRows(condition, [sessionId]));
}

export async function listSessionAbcObservationsForGoal(
  sessionId: string,
  goalId: string,
): Promise<AbcSessionObservation[]> {
  // No condition on the status, so finished and unfinished observations come back together and
  // `finished` tells them apart.
  const condition = 'o.kvt_encounterservice_id = ? AND o.kvt_target_id = ?';
  return toSessionObservations(await readAbcRows(condition, [sessionId, goalId]));
}

export async function getAbcObservation(observationId: string): Promise<AbcObservationRecord | null> {
  const rows = await readAbcRows('o.id = ?', [observationId]);
  const [first] = rows;
  // Null covers both an unknown id and an objective that no care plan holds. A care plan with an
  // empty title gives '' and still passes, which is why the test is against null.
  if (!first || first.behaviorName === null) return null;
  const { goalId, behaviorName, effectiveAtIso, comment, isPreliminary } = first;
  // The single row of an observation without options has no component id and is dropped, leaving
  // an empty list.
  const selections = rows.flatMap(({ componentId, optionId, detail }) =>
    componentId && optionId ? [{ id: componentId, optionId, detail }] : [],
  );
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

/**
 * The observation belongs to the ABC objective, or to one that was matched to the same behaviour: those of submitted sessions
 * can't be moved.
 */
const IS_OF_OBJECTIVE = `o.kvt_target_id IN (SELECT ? UNION
  SELECT g.id FROM msemr_careplangoal own JOIN msemr_careplangoal place ON place.msemr_careplan_id = own.msemr_careplan_id
  JOIN msemr_goal g ON g.id = place.kvtemr_goal_id
  WHERE own.kvtemr_goal_id = ? AND ${isAbcObjectiveSql('g')}
    AND ${TARGET_LIFECYCLE_STATUS_SQL} = '${RAW_LIFECYCLE_STATUS.Cancelled}')`;

/** Finished observations only. */
export async function listAbcReportRows(goalId: string): Promise<AbcReportRow[]> {
  // IS_OF_OBJECTIVE has two placeholders for the same objective, hence the goal id twice in the
  // parameters.
  const condition = `${IS_OF_OBJECTIVE} AND ${hasObservationStatusSql('o', 'final')}`;
  // A finished observation without options still yields one row, with an empty option label.
  return (await readAbcRows(condition, [goalId, goalId])).map(
    ({ goalId: _goalId, componentId, behaviorName, isPreliminary, isFinal, ...row }) => row,
  );
}

/** Newest first, unfinished ones too. */
export async function listAbcObservationHistory(goalId: string): Promise<AbcHistoryEntry[]> {
  const effectiveAt = 'o.msemr_effectivetypedatetime';
  // The comparable form ends with the second; the stored text tells the order within it.
  const order = `${sqlUtcDateTimeExpr(effectiveAt)} DESC, ${effectiveAt} DESC`;
  const rows = await readAbcRows(IS_OF_OBJECTIVE, [goalId, goalId], order);
  // Groups keep the order in which their first rows appear, so the newest-first order of the query
  // survives.
  return groupByObservation(rows).map((group) => {
    const { observationId, effectiveAtIso, performerName, comment, isFinal, isManualEntry } = group[0];
    // An option outside the template's sections has no section address to derive a kind from, so
    // it is left out; the observation itself stays, if need be with no selections.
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
    // An empty label becomes an empty array and vanishes in the flattening: 'Demand', '' and
    // 'Yelling' give two labels.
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
