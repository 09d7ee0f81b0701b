// Reads ABC observations row by row: one row for each chosen option, with everything that lists, reports and the entry
// screen take from it.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { inAnyCaseSql } from '../../database/base/idList';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { hasObservationStatusSql, isActiveOrNewSql } from '../../queries/clinicalSql';
import { sqlQuote } from '../../shared/text/sqlText';
import { sqlUtcDateTimeExpr, toIsoDate } from '../../shared/time/dates';
import { dateOfDayEntry } from '../../shared/time/localCalendarDay';
import { isAbcSectionSql, OPTION_LABEL_SQL, sectionTitleSql } from './abcTemplate';

export interface AbcRow {
  readonly observationId: string;
  readonly goalId: string;
  /** Null when no care plan holds the objective. */
  readonly behaviorName: string | null;
  readonly effectiveAtIso: string | null;
  readonly performerName: string;
  readonly comment: string | null;
  readonly isManualEntry: boolean;
  readonly isPreliminary: boolean;
  readonly isFinal: boolean;
  /** Null for an observation without options. */
  readonly componentId: string | null;
  readonly optionId: string | null;
  readonly optionLabel: string;
  readonly detail: string | null;
  readonly sectionId: string | null;
  readonly sectionUrl: string | null;
  readonly sectionTitle: string;
}

type StoredRow = Omit<AbcRow, 'isManualEntry' | 'isPreliminary' | 'isFinal'> & {
  readonly isManualEntry: number;
  readonly isPreliminary: number;
  readonly isFinal: number;
};

/** The observation under the alias is an ABC observation, and not one that the organisation has deactivated. */
export const isAbcObservationSql = (alias: string): string =>
  `lower(${alias}.msemr_code_id) = ${sqlQuote(OBSERVATION_CODE_IDS.AbcObservation)} AND ${isActiveOrNewSql(alias)}`;

/** The condition is about the observation `o`. The options of one observation stand together, in their order. */
export async function readAbcRows(
  condition: string,
  params: SqlValue[],
  order = sqlUtcDateTimeExpr('o.msemr_effectivetypedatetime'),
): Promise<AbcRow[]> {
  const rows = await databaseService.executeSql<StoredRow>(
    `SELECT o.id AS observationId, o.kvt_target_id AS goalId, o.msemr_effectivetypedatetime AS effectiveAtIso,
       (SELECT COALESCE(cp.msemr_title, '') FROM msemr_careplangoal cpg
        JOIN msemr_careplan cp ON cp.id = cpg.msemr_careplan_id
        WHERE cpg.kvtemr_goal_id = o.kvt_target_id ORDER BY cp.id LIMIT 1) AS behaviorName,
       COALESCE(performer.fullname, '') AS performerName, o.msemr_comment AS comment,
       COALESCE(o.kvt_encounterservice_id, '') = '' AS isManualEntry,
       ${hasObservationStatusSql('o', 'preliminary')} AS isPreliminary,
       ${hasObservationStatusSql('o', 'final')} AS isFinal,
       component.id AS componentId, component.msemr_obscomponentcode_id AS optionId, ${OPTION_LABEL_SQL} AS optionLabel,
       component.msemr_valuestring AS detail, cs.id AS sectionId, cs.kvtemr_url AS sectionUrl,
       ${sectionTitleSql('cs')} AS sectionTitle
     FROM msemr_observation o
     LEFT JOIN contact performer ON performer.id ${inAnyCaseSql('o.kvt_performer_id')}
     LEFT JOIN msemr_observationcomponent component ON component.msemr_observation_id = o.id
     LEFT JOIN msemr_codeableconcept option ON option.id = component.msemr_obscomponentcode_id
     LEFT JOIN kvtemr_codesystemconcept csc ON csc.id = (
       SELECT concept.id FROM kvtemr_codesystemconcept concept
       JOIN kvtemr_codesystem section ON section.id = concept.kvtemr_codesystem_id
       WHERE concept.kvt_codeableconcept_id = option.id
       ORDER BY ${isAbcSectionSql('section')} DESC, concept.id LIMIT 1)
     LEFT JOIN kvtemr_codesystem cs ON cs.id = csc.kvtemr_codesystem_id AND ${isAbcSectionSql('cs')}
     WHERE ${isAbcObservationSql('o')} AND ${condition}
     ORDER BY ${order}, o.id, component.kvt_sequence, component.id`,
    params,
  );
  return rows.map((row) => ({
    ...row,
    effectiveAtIso: abcObservedAt(row.effectiveAtIso, Boolean(row.isManualEntry)),
    isManualEntry: Boolean(row.isManualEntry),
    isPreliminary: Boolean(row.isPreliminary),
    isFinal: Boolean(row.isFinal),
  }));
}

/** A manual entry belongs to a day. */
export function abcObservedAt(stored: string | null, isManualEntry: boolean): string | null {
  const date = isManualEntry ? dateOfDayEntry(stored) : stored;
  return date && toIsoDate(date);
}

/** The rows of each observation, in the order of the first of them. */
export function groupByObservation(rows: readonly AbcRow[]): [first: AbcRow, ...others: AbcRow[]][] {
  const groups = new Map<string, [AbcRow, ...AbcRow[]]>();
  for (const row of rows) {
    const group = groups.get(row.observationId);
    if (group) group.push(row);
    else groups.set(row.observationId, [row]);
  }
  return [...groups.values()];
}
