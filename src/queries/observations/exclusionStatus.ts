// Whether an observation is excluded from analysis. Its status says so now; the trail in its note text tells how it
// was at an earlier time. The status may be stored as label or as option code.

import { OBSERVATION_STATUS_CODES } from '../../config/optionSets';
import { databaseService } from '../../database/databaseService';
import {
  EXCLUDED_OBSERVATION_STATUS,
  type ExclusionEvent,
  parseExclusionEvents,
} from '../../shared/observations/observationNotes';
import { sqlLowerIn, sqlLowerNotIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { parseUtcMs } from '../../shared/time/dates';

const EXCLUDED_FORMS = withOptionSetCodes(OBSERVATION_STATUS_CODES, [EXCLUDED_OBSERVATION_STATUS]);

/** Status and note text of an observation. */
export interface ObservationState {
  status: unknown;
  valueText: unknown;
}

export interface ExclusionFilter {
  /** The expression to select as `valueText`. */
  valueTextSql: string;
  /** A condition that always stands. */
  whereSql: string;
  excluded(row: ObservationState): boolean;
}

export function isExcludedStatus(status: unknown): boolean {
  return EXCLUDED_FORMS.some((form) => String(form) === String(status).toLowerCase());
}

export const notExcludedSql = (alias: string): string =>
  sqlLowerNotIn(`COALESCE(${alias}.msemr_status, '')`, EXCLUDED_FORMS);

/** A new score never brings an excluded observation back. */
export async function preserveExcludedStatus(observationId: string, status: string): Promise<string> {
  const [stored] = await databaseService.executeSql<{ status: string | null }>(
    'SELECT msemr_status AS status FROM msemr_observation WHERE id = ?',
    [observationId],
  );
  return stored?.status && isExcludedStatus(stored.status) ? stored.status : status;
}

/** As `preserveExcludedStatus`, within an upsert. */
export const keepExcludedStatusSql = (currentColumn: string, incomingValue: string): string =>
  `CASE WHEN ${sqlLowerIn(currentColumn, EXCLUDED_FORMS)} THEN ${currentColumn} ELSE ${incomingValue} END`;

/** Without a date the database leaves out what is excluded now; with one each row is judged as it was then. */
export function exclusionFilterAsOf(alias: string, asOf?: string | null): ExclusionFilter {
  if (!asOf) return { valueTextSql: 'NULL', whereSql: notExcludedSql(alias), excluded: () => false };
  const moment = parseUtcMs(asOf);
  return {
    valueTextSql: `${alias}.kvtemr_valuetext`,
    whereSql: '1',
    excluded({ status, valueText }) {
      // The first event after that time changed what was so before it.
      const later = parseExclusionEvents(valueText)
        .events.filter((event) => parseUtcMs(event.occurredAt) > moment)
        .sort((first, second) => parseUtcMs(first.occurredAt) - parseUtcMs(second.occurredAt));
      return later[0] ? later[0].kind === 'restored' : isExcludedStatus(status);
    },
  };
}

/** What becomes of a local exclusion or restore when `after` replaces `before`: the kind that is undone, or null. */
export function exclusionTransitionBetween(
  before: ObservationState,
  after: ObservationState,
): ExclusionEvent['kind'] | null {
  const wasExcluded = isExcludedStatus(before.status);
  if (wasExcluded === isExcludedStatus(after.status)) return null;
  const newest = parseExclusionEvents(before.valueText).events.at(-1);
  if (!newest) return null;
  const isKept = parseExclusionEvents(after.valueText).events.some(
    ({ kind, occurredAt, actorName }) =>
      kind === newest.kind && occurredAt === newest.occurredAt && actorName === newest.actorName,
  );
  if (isKept) return null;
  return wasExcluded ? 'excluded' : 'restored';
}
