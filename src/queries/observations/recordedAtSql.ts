// When the data of an observation were recorded. Some data of a session are stored with the midnight that began its day
// where they were recorded: further west that is still the day before, so they count from the start of their session.
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';

/** For the observation under the alias, as it is stored. */
export const recordedAtSql = (alias: string): string =>
  `COALESCE(${startAfterMidnightSql(alias)}, ${alias}.msemr_effectivetypedatetime)`;

/** As `recordedAtSql`, in comparable form. */
export const recordedAtUtcSql = (alias: string): string =>
  `COALESCE(${startAfterMidnightSql(alias)}, ${sqlUtcDateTimeExpr(`${alias}.msemr_effectivetypedatetime`)})`;

/** Null unless the observation is dated within the day before its session, which has 25 hours when the clocks go back. */
function startAfterMidnightSql(alias: string): string {
  const start = sqlUtcDateTimeExpr('dated.kvt_periodstart');
  const storedAt = sqlUtcDateTimeExpr(`${alias}.msemr_effectivetypedatetime`);
  return `(SELECT ${start} FROM kvt_encounterassignment dated WHERE dated.id = ${alias}.kvt_encounterservice_id
    AND ${start} > ${storedAt} AND datetime(${start}, '-25 hours') < ${storedAt})`;
}
