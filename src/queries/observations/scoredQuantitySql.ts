// What a data point amounts to. The end of a session scores its data: until then the entries tell. What stands beside them is
// what the device knew that recorded last.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { SESSION_STATUS_CODES } from '../../config/optionSets';
import { MEASURES, RATE_CODE_IDS } from '../../shared/measures/MEASURES';
import { settingsOfObservation } from '../../shared/measures/settingsOfObservation';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { isCorrectTrialSql, trialCountSql } from './trialSql';

const { Count, DTTGoal, Prompt, TaskAnalysis } = OBSERVATION_CODE_IDS;

const timedCodes = (isAverage: boolean): readonly string[] =>
  Object.values(MEASURES).flatMap(({ entry, isAverageScore, observationCodes }) =>
    entry === 'episode' && isAverageScore === isAverage ? observationCodes : [],
  );
const SUMMED_TIMES = timedCodes(false);
const AVERAGED_TIMES = timedCodes(true);
const HOURLY_RATES = RATE_CODE_IDS.filter((id) => settingsOfObservation(id).ratePeriod === 'perHour');

const codeSql = (alias: string) => `lower(${alias}.msemr_code_id)`;
const hasCodeSql = (alias: string, codes: readonly string[]) =>
  `${codeSql(alias)} IN (${codes.map((code) => `'${code}'`).join(', ')})`;

/** A value over the entries of the observation under the alias. */
export const ofEntriesSql = (alias: string, value: string): string =>
  `(SELECT ${value} FROM msemr_observationcomponent c WHERE c.msemr_observation_id = ${alias}.id)`;

/** The observation under the alias has one of the codes, and entries of a session that still runs. */
const isUnscoredSql = (
  alias: string,
  ...codes: readonly string[]
) => `${hasCodeSql(alias, codes)} AND ${ofEntriesSql(alias, 'count(*)')} > 0
    AND EXISTS (SELECT 1 FROM kvt_encounterassignment running WHERE running.id = ${alias}.kvt_encounterservice_id
      AND ${sqlLowerIn('running.statuscode', withOptionSetCodes(SESSION_STATUS_CODES, ['InProgress']))})`;

/** A rate holds how many entries there are until the end of its session. */
export const isUnscoredRateSql = (alias: string): string => isUnscoredSql(alias, ...RATE_CODE_IDS);

/** For the observation under the alias; null while it has no score. */
export function scoredQuantitySql(alias: string): string {
  const ofEntries = (value: string) => ofEntriesSql(alias, value);
  const rate = (periodSeconds: number) =>
    ofEntries(
      `round(${periodSeconds}.0 * SUM(c.msemr_valuequantityvalue) / SUM(c.msemr_valuerationumerator), 2)`,
    );
  const duration = `CASE WHEN ${hasCodeSql(alias, SUMMED_TIMES)} THEN ${ofEntries('SUM(c.msemr_valuequantityvalue)')}
    WHEN ${hasCodeSql(alias, AVERAGED_TIMES)} THEN ${ofEntries('CAST(AVG(c.msemr_valuequantityvalue) AS INTEGER)')} END`;
  return `CASE WHEN ${isUnscoredRateSql(alias)}
      THEN CASE WHEN ${hasCodeSql(alias, HOURLY_RATES)} THEN ${rate(3_600)} ELSE ${rate(60)} END
    WHEN ${isUnscoredSql(alias, Count)} THEN ${ofEntries('count(*)')}
    WHEN ${isUnscoredSql(alias, ...SUMMED_TIMES, ...AVERAGED_TIMES)} THEN ${duration}
    ELSE COALESCE(${alias}.msemr_valuetypequantityvalue, ${alias}.kvtemr_valueinteger, ${duration}) END`;
}

/**
 * How many trials were correct, and of how many, as the columns `numerator` and `denominator`; of a task analysis the steps.
 * Older devices kept each trial of one by itself, with an entry for each step and without a score.
 */
export function scoredRatioColumnsSql(alias: string): string {
  const hasOnlySteps = `${codeSql(alias)} = '${TaskAnalysis}'
    AND COALESCE(${alias}.msemr_valueratiodenominatorvalue, 0) = 0
    AND ${ofEntriesSql(alias, 'count(c.msemr_valuequantityvalue)')} > 0`;
  const column = (stored: string, ofTrials: string, ofSteps: string) =>
    `CASE WHEN ${isUnscoredSql(alias, DTTGoal, Prompt)} THEN ${ofEntriesSql(alias, ofTrials)}
      WHEN ${hasOnlySteps} THEN ${ofEntriesSql(alias, ofSteps)} ELSE ${stored} END`;
  return `${column(
    `${alias}.msemr_valuerationumeratorvalue`,
    `SUM(${isCorrectTrialSql('c')})`,
    'SUM(c.msemr_valuequantityvalue >= 1)',
  )} AS numerator,
    ${column(trialCountSql(alias), 'count(*)', 'count(c.msemr_valuequantityvalue)')} AS denominator`;
}
