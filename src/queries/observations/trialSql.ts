// Trials with and without prompts. Prompting may begin or end between two trials of one target: what a trial is and says
// depends on how it was recorded, not on how the target is measured by now.
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { sqlLowerIn } from '../../shared/text/sqlText';

/** An entry without an answer is one only in an observation of prompted trials. */
export const isTrialSql = (observation: string, entry: string): string =>
  `(COALESCE(${sqlLowerIn(`${entry}.msemr_obscomponentcode_id`, [DTT_YES_ID, DTT_NO_ID])}, 0)
    OR lower(${observation}.msemr_code_id) = '${OBSERVATION_CODE_IDS.Prompt}')`;

/**
 * How many trials the observation under the alias holds. Older devices kept an observation for each trial, which didn't always
 * say that it is one.
 */
export const trialCountSql = (alias: string): string =>
  `COALESCE(${alias}.msemr_valueratiodenominatorvalue, CASE WHEN ${alias}.msemr_valuerationumeratorvalue IN (0, 1)
    AND ${sqlLowerIn(`${alias}.msemr_code_id`, [OBSERVATION_CODE_IDS.DTTGoal, OBSERVATION_CODE_IDS.Prompt])}
    AND NOT EXISTS (SELECT 1 FROM msemr_observationcomponent trial WHERE trial.msemr_observation_id = ${alias}.id)
    THEN 1 END)`;

export const isCorrectTrialSql = (entry: string): string =>
  `COALESCE(${entry}.msemr_valuequantityvalue >= 1 OR lower(${entry}.msemr_obscomponentcode_id) = '${DTT_YES_ID}', 0)`;
