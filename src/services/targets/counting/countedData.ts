// Which collected data count toward a target's rules: data of ended sessions, and entries made without a session. Reads
// them with one query and gathers the rows of each session, or of each manual entry.
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import { IN_ID_LIST, idInAnyCase, inAnyCaseSql } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { hasObservationStatusSql, isActiveRecordSql } from '../../../queries/clinicalSql';
import { exclusionFilterAsOf } from '../../../queries/observations/exclusionStatus';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { sqlLowerIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { parseUtcMs, sqlNormalizedDateTimeExpr, sqlUtcDateTimeExpr } from '../../../shared/time/dates';
import { dayOfEntry, localCalendarDay } from '../../../shared/time/localCalendarDay';
import { phaseChangeHistoryId } from '../phases/evaluatePhaseRules';
import { readLifecycleActivities } from '../phases/lifecycleActivities';

/** Data of every ended session, or only of those that are not submitted yet. */
export type CountedSessions = 'ended' | 'unsubmitted';

export interface CountedDataOptions {
  /** ISO-8601 times. */
  readonly since: string;
  readonly until?: string | null;
  readonly counted?: CountedSessions;
  /** Ids, in lower case, of manual entries that an earlier change has used up. */
  readonly spent?: ReadonlySet<string> | null;
  /** Leave out what is excluded now, not what was excluded at `until`. */
  readonly liveExclusion?: boolean;
}

/** What tells the order in which data were recorded. */
export interface RecordedEntry {
  readonly day: string;
  readonly isManual: boolean;
  /** Milliseconds. */
  readonly start: number;
  readonly created: number;
}

/** The data of one session, or one manual entry. */
export interface CountedEntry<Row> extends RecordedEntry {
  readonly id: string;
  readonly rows: readonly Row[];
}

export interface CountedData<Row> {
  readonly entries: readonly CountedEntry<Row>[];
  /** How many trials a session needs to be scored, at least one. */
  readonly minimumTrials: number;
}

interface DataQuery {
  readonly codes: readonly string[];
  readonly columns: string;
  /** Joined to the observation `obs`. */
  readonly joins: string;
  readonly condition?: string;
}

interface DataRow {
  readonly sessionId: string | null;
  readonly observationId: string;
  /** Of a session the planned start: it gives the day and the order, as in charts. */
  readonly startedAt: string | null;
  /** Of a session: on which side of a change it lies. */
  readonly countsFrom: string | null;
  readonly createdAt: string | null;
  readonly zone: number | null;
  readonly minimumTrials: number | null;
  readonly status: unknown;
  readonly valueText: unknown;
}

const DAY_MS = 86_400_000;

const PLANNED_START = sqlUtcDateTimeExpr('ea.kvt_periodstart');

/**
 * The planned start. A session that was over by then counts from its end: otherwise it would lie after the change that it
 * caused, and cause the next one too.
 */
const COUNTS_FROM = `MIN(${PLANNED_START},
  COALESCE(NULLIF(${sqlNormalizedDateTimeExpr('ea.kvt_actualperiodend')}, ''), ${PLANNED_START}))`;

// --- Conditions -----------------------------------------------------------------------------------------

export function countedSessionStatusSql(alias: string, counted: CountedSessions = 'ended'): string {
  const labels = ['Incomplete', 'ReadytoSubmit', ...(counted === 'ended' ? ['Submitted'] : [])];
  return sqlLowerIn(`${alias}.statuscode`, withOptionSetCodes(SESSION_STATUS_CODES, labels));
}

export const endedUnsubmittedSessionSql = (alias: string): string =>
  countedSessionStatusSql(alias, 'unsubmitted');

export const notPreliminarySql = (alias: string): string =>
  `NOT ${hasObservationStatusSql(alias, 'preliminary')}`;

// --- Manual entries -------------------------------------------------------------------------------------

/** An entry made after a change counts even when it is dated up to a day before it. */
export function isManualEntryInWindow(
  time: number,
  created: number,
  since: number,
  until: number = Number.POSITIVE_INFINITY,
): boolean {
  return time > since - DAY_MS && time <= until && created >= since && created <= until;
}

/** For callers outside this program. */
export const manualEntryDay = dayOfEntry;

/** Without the manual entries for a day that were made after data of a later day had been recorded. */
export function dropBackdatedManualEntries<Entry extends RecordedEntry>(entries: readonly Entry[]): Entry[] {
  const recordedAt = ({ isManual, created, start }: Entry) => (isManual ? created : start);
  return entries.filter(
    (entry) =>
      !entry.isManual || !entries.some((other) => other.day > entry.day && recordedAt(other) < entry.created),
  );
}

// --- Reading --------------------------------------------------------------------------------------------

export async function readCountedData<Row>(
  targetId: string,
  { since, until, counted, spent, liveExclusion }: CountedDataOptions,
  { codes, columns, joins, condition = '1' }: DataQuery,
): Promise<CountedData<Row>> {
  const exclusion = exclusionFilterAsOf('obs', liveExclusion ? null : until);
  const rows = await databaseService.executeSql<DataRow & Row>(
    `SELECT ea.id AS sessionId, obs.id AS observationId, ${sqlUtcDateTimeExpr('obs.CreatedAt')} AS createdAt,
       CASE WHEN ea.id IS NULL THEN ${sqlUtcDateTimeExpr('obs.msemr_effectivetypedatetime')}
         ELSE ${PLANNED_START} END AS startedAt, ${COUNTS_FROM} AS countsFrom,
       e.kvt_utcoffset AS zone, g.kvt_minimumtrials AS minimumTrials,
       obs.msemr_status AS status, ${exclusion.valueTextSql} AS valueText, ${columns}
     FROM msemr_observation obs
     LEFT JOIN msemr_goal g ON g.id = obs.kvt_target_id
     LEFT JOIN kvt_encounterassignment ea ON ea.id ${inAnyCaseSql('obs.kvt_encounterservice_id')}
     LEFT JOIN msemr_encounter e ON e.id = ea.kvt_encounter_id
     ${joins}
     WHERE obs.kvt_target_id ${IN_ID_LIST} AND ${sqlLowerIn('obs.msemr_code_id', codes)}
       AND ${isActiveRecordSql('obs')} AND ${exclusion.whereSql} AND ${condition}
       AND (COALESCE(obs.kvt_encounterservice_id, '') = '' OR (
         ${isActiveRecordSql('ea')} AND ${countedSessionStatusSql('ea', counted)}
         AND ea.kvt_periodstart IS NOT NULL AND ${notPreliminarySql('obs')}))
     ORDER BY obs.id`,
    [idInAnyCase(targetId)],
  );

  const from = parseUtcMs(since);
  const to = until ? parseUtcMs(until) : Number.POSITIVE_INFINITY;
  const beforeItsChange = await readChangesBySession(targetId);
  const isInWindow = (row: DataRow, start: number, created: number): boolean => {
    if (!row.sessionId) {
      return isManualEntryInWindow(start, created, from, to) && !spent?.has(row.observationId.toLowerCase());
    }
    const countsFrom = Math.min(parseUtcMs(row.countsFrom), beforeItsChange(row.sessionId));
    return countsFrom >= from && countsFrom <= to;
  };

  const learnerZone = rows.find(({ zone }) => zone)?.zone;
  const entries = new Map<string, CountedEntry<Row> & { rows: Row[] }>();
  for (const row of rows) {
    const start = parseUtcMs(row.startedAt);
    const created = parseUtcMs(row.createdAt);
    if (!start || !isInWindow(row, start, created) || exclusion.excluded(row)) continue;
    const id = row.sessionId ?? row.observationId;
    const entry = entries.get(id);
    if (entry) {
      entry.rows.push(row);
      continue;
    }
    const isManual = !row.sessionId;
    const day = isManual ? dayOfEntry(start) : sessionDay(start, row.zone || learnerZone);
    entries.set(id, { id, day, isManual, start, created, rows: [row] });
  }
  return { entries: [...entries.values()], minimumTrials: Math.max(1, rows[0]?.minimumTrials ?? 0) };
}

/**
 * The last moment before the automatic change that a session caused. The session was used up by it, also when its start is
 * corrected to a later time afterwards.
 */
async function readChangesBySession(targetId: string): Promise<(sessionId: string) => number> {
  const changes = (await readLifecycleActivities(targetId)).filter(({ ruleId, time }) => ruleId && time);
  const moments = new Map<string, number>();
  return (sessionId) => {
    const known = moments.get(sessionId);
    if (known !== undefined) return known;
    const caused = changes.find(({ id, ruleId }) =>
      idsEqual(id, phaseChangeHistoryId(targetId, ruleId ?? '', sessionId)),
    );
    const moment = caused?.time ? caused.time - 1 : Number.POSITIVE_INFINITY;
    moments.set(sessionId, moment);
    return moment;
  };
}

/**
 * The server tells the zone of a session that was planned on this device only later: until then that of the target's other
 * sessions counts, or the device's.
 */
const sessionDay = (start: number, zone: number | null | undefined): string =>
  zone ? localCalendarDay(start, zone) : formatDateKey(new Date(start));

export function performersOf(rows: readonly { readonly performerId: string | null }[]): string[] {
  return [...new Set(rows.flatMap(({ performerId }) => performerId?.toLowerCase() || []))];
}

export const oldestFirst = (first: RecordedEntry, second: RecordedEntry): number =>
  first.start - second.start;
