// What a data point amounts to. The end of a session scores its durations and rates: until then their entries tell.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';

const { TotalDuration, AverageDuration, RatePerHour, RatePerMinute } = OBSERVATION_CODE_IDS;

const codeSql = (alias: string) => `lower(${alias}.msemr_code_id)`;

/** A value over the entries of the observation under the alias. */
export const ofEntriesSql = (alias: string, value: string): string =>
  `(SELECT ${value} FROM msemr_observationcomponent c WHERE c.msemr_observation_id = ${alias}.id)`;

/** A rate holds how many entries there are until the end of its session. */
export const isUnscoredRateSql = (
  alias: string,
): string => `${codeSql(alias)} IN ('${RatePerHour}', '${RatePerMinute}') AND ${ofEntriesSql(alias, 'count(*)')} > 0
    AND EXISTS (SELECT 1 FROM kvt_encounterassignment running WHERE running.id = ${alias}.kvt_encounterservice_id
      AND ${sqlLowerIn('running.statuscode', withOptionSetCodes(SESSION_STATUS_CODES, ['InProgress']))})`;

/** For the observation under the alias; null while it has no score. */
export function scoredQuantitySql(alias: string): string {
  const code = codeSql(alias);
  const ofEntries = (value: string) => ofEntriesSql(alias, value);
  const rate = (periodSeconds: number) =>
    ofEntries(
      `round(${periodSeconds}.0 * SUM(c.msemr_valuequantityvalue) / SUM(c.msemr_valuerationumerator), 2)`,
    );
  return `CASE WHEN ${isUnscoredRateSql(alias)}
      THEN CASE ${code} WHEN '${RatePerHour}' THEN ${rate(3_600)} ELSE ${rate(60)} END
    ELSE COALESCE(${alias}.msemr_valuetypequantityvalue, ${alias}.kvtemr_valueinteger, CASE ${code}
      WHEN '${TotalDuration}' THEN ${ofEntries('SUM(c.msemr_valuequantityvalue)')}
      WHEN '${AverageDuration}' THEN ${ofEntries('CAST(AVG(c.msemr_valuequantityvalue) AS INTEGER)')} END) END`;
}
