import { sqlUtcDateTimeExpr } from '../shared/dates';

/**
 * The start of the session of the observation under the alias, in comparable form, when the observation is dated within the
 * day before it; else null. Some data of a session are stored with the midnight that began its day where they were recorded:
 * further west that is still the day before.
 */
export function startAfterMidnightSql(alias: string): string {
  const start = sqlUtcDateTimeExpr('dated.kvt_periodstart');
  const storedAt = sqlUtcDateTimeExpr(`${alias}.msemr_effectivetypedatetime`);
  return `(SELECT ${start} FROM kvt_encounterassignment dated WHERE dated.id = ${alias}.kvt_encounterservice_id
    AND ${start} > ${storedAt} AND datetime(${start}, '-1 day') < ${storedAt})`;
}
