// The rows of the rules that change a target's phase or its taught steps: one table holds both, and a step rule is a row
// without a phase.
import type { SqlRunner } from '../../../database/base/types';
import type { QueuedWriter, RowFields } from '../../../queries/queuedWrites';
import type { RuleCriteria } from './phaseRules';

export const PHASE_CRITERIA_TABLE = 'kvt_phasechangecriteria';

export interface PhaseCriteriaRow {
  readonly id: string;
  readonly kvt_phase_id: string | null;
  readonly kvt_changeto_id: string | null;
  readonly kvt_score: number | null;
  readonly kvt_consecutivesessions: number | null;
  readonly kvt_comparison: number | null;
  readonly kvt_basis: number | null;
  readonly kvt_minimumproviders: number | null;
  readonly kvt_scoreused: number | null;
  readonly kvt_promptreset: number | null;
}

/** Of each pair of options the second has this code; whatever else is stored means the first. */
const SECOND_OPTION = 862590001;
const FIRST_OPTION = 862590000;

export const pairCode = (isSecond: boolean): number => (isSecond ? SECOND_OPTION : FIRST_OPTION);
export const isSecondOption = (stored: unknown): boolean => Number(stored) === SECOND_OPTION;

export function criteriaOf(row: PhaseCriteriaRow): RuleCriteria {
  return {
    id: row.id,
    comparison: isSecondOption(row.kvt_comparison) ? 'below' : 'atOrAbove',
    score: Number(row.kvt_score ?? 0),
    count: Number(row.kvt_consecutivesessions ?? 0),
    basis: isSecondOption(row.kvt_basis) ? 'days' : 'sessions',
    minimumProviders: row.kvt_minimumproviders === null ? null : Number(row.kvt_minimumproviders),
  };
}

export function criteriaFields(rule: RuleCriteria): RowFields {
  return {
    kvt_score: rule.score,
    kvt_consecutivesessions: rule.count,
    kvt_comparison: pairCode(rule.comparison === 'below'),
    kvt_basis: pairCode(rule.basis === 'days'),
    kvt_minimumproviders: rule.minimumProviders,
  };
}

/** In the order in which the rules were made. */
export function readCriteriaRows(
  db: SqlRunner,
  condition: string,
  params: string[],
): Promise<PhaseCriteriaRow[]> {
  return db.executeSql<PhaseCriteriaRow>(
    `SELECT id, kvt_phase_id, kvt_changeto_id, kvt_score, kvt_consecutivesessions, kvt_comparison, kvt_basis,
       kvt_minimumproviders, kvt_scoreused, kvt_promptreset
     FROM ${PHASE_CRITERIA_TABLE} WHERE ${condition} ORDER BY CreatedAt, id`,
    params,
  );
}

/** Whether a rule that is stored already reads differently now. */
export function changesRow(row: PhaseCriteriaRow, fields: RowFields): boolean {
  return Object.entries(fields).some(([column, value]) => row[column as keyof PhaseCriteriaRow] !== value);
}

/** The row goes before its deletion is queued: a rule that is gone must not have its target evaluated. */
export async function deleteCriteriaRow(db: QueuedWriter, id: string): Promise<void> {
  await db.executeSql(`DELETE FROM ${PHASE_CRITERIA_TABLE} WHERE id = ?`, [id]);
  await db.enqueueChange(PHASE_CRITERIA_TABLE, id, 'delete');
}
