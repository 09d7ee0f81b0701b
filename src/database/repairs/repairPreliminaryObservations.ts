// Observations of finished sessions that an earlier version left preliminary although enough trials were recorded:
// they get their score and become final. One that can't be repaired stays as it is and holds nothing else back.

import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { promptFadingConfiguredSql } from '../../config/measures';
import { OBSERVATION_COMPONENT_STATUS_CODES, SESSION_STATUS_CODES } from '../../config/optionSets';
import { TA_NA_ID, TA_YES_ID } from '../../config/taskAnalysis';
import { logger } from '../../ground/logger/logger';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { hasColumns, selectRows } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import { enqueueRepairedObservationUpdate } from '../queue/enqueueRepairedObservationUpdate';
import { createSubmittedSessionObservationCheck } from './observationRepairs';

interface Candidate {
  id: string;
  targetId: string;
  codeId: string;
}

/**
 * Total and correct become the denominator and numerator of the stored ratio. For discrete trials
 * and prompting, trials equals total; for task analysis with recorded steps, total counts steps
 * while trials counts components.
 */
interface Score {
  total: number;
  correct: number;
  /** What the target's minimum is compared with. */
  trials: number;
}

/**
 * Compared with CreatedAt as text, so the bare day sorts before each time on it: "2026-03-22
 * 08:00:00" is included and "2026-03-21 23:59:59" is not.
 */
export const PRELIMINARY_REPAIR_SINCE = '2026-03-22';
const REPAIR_TAG = 'pcm18';
const REPAIRABLE_SESSION_STATUSES = withOptionSetCodes(SESSION_STATUS_CODES, [
  'Incomplete',
  'ReadytoSubmit',
  'Submitted',
]);
/**
 * Names the alias c, so it only works in a query that gives the component table that alias.
 */
const IS_COMPLETED = sqlLowerIn(
  'c.statuscode',
  withOptionSetCodes(OBSERVATION_COMPONENT_STATUS_CODES, ['Completed']),
);

const log = logger.child('PreliminaryObservationRepair');

/** Gives the number of observations repaired. */
export async function repairPreliminaryObservations(connection: ResultSetConnection): Promise<number> {
  const needed = ['kvt_target_id', 'msemr_code_id', 'msemr_status', 'kvt_encounterservice_id', 'CreatedAt'];
  if (!(await hasColumns(connection, 'msemr_observation', needed))) return 0;
  // The inner join leaves out observations whose session isn't stored, since their session's
  // status can't be checked.
  const candidates = await selectRows<Candidate>(
    connection,
    `SELECT o.id AS id, o.kvt_target_id AS targetId, o.msemr_code_id AS codeId
     FROM msemr_observation o JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE LOWER(o.msemr_status) = 'preliminary' AND o.kvt_target_id IS NOT NULL
       AND o.msemr_code_id IN (?, ?, ?) AND o.CreatedAt >= ?
       AND ${sqlLowerIn('ea.statuscode', REPAIRABLE_SESSION_STATUSES)}`,
    [
      OBSERVATION_CODE_IDS.DTTGoal,
      OBSERVATION_CODE_IDS.Prompt,
      OBSERVATION_CODE_IDS.TaskAnalysis,
      PRELIMINARY_REPAIR_SINCE,
    ],
  );
  const isSubmitted = await createSubmittedSessionObservationCheck(connection);
  let repaired = 0;
  for (const candidate of candidates) {
    // The try stands inside the loop, so that an error in one observation is logged and the next
    // one still gets its turn.
    try {
      const score = await reachedScore(connection, candidate);
      if (!score) continue;
      // Queued first: a run that ends between the two finds the observation still preliminary.
      if (!(await isSubmitted(candidate.id))) {
        // Observations of submitted sessions skip this: they get their score and final status on
        // the device, but no change is queued for them.
        await enqueueRepairedObservationUpdate(connection, candidate.id, REPAIR_TAG);
      }
      // Score and status are set in one statement. Once the status is "final" the row no longer
      // matches the candidate query, so a repeated run doesn't touch it again.
      await connection.executeSql(
        `UPDATE msemr_observation SET msemr_valuerationumeratorvalue = ?, msemr_valueratiodenominatorvalue = ?,
           msemr_status = 'final' WHERE id = ?`,
        [score.correct, score.total, candidate.id],
      );
      repaired += 1;
    } catch (error) {
      log.warn(`repair failed for observation ${candidate.id}:`, error);
    }
  }
  return repaired;
}

/** Null when the observation has too few trials, or a target that asks for none of this. */
async function reachedScore(connection: ResultSetConnection, candidate: Candidate): Promise<Score | null> {
  const [target] = await selectRows<{ minimum: number | null }>(
    connection,
    'SELECT kvt_minimumtrials AS minimum FROM msemr_goal WHERE id = ?',
    [candidate.targetId],
  );
  // Without the stored target its minimum is unknown, so the observation stays preliminary.
  if (!target) return null;
  const score = await scoreOf(connection, candidate);
  // A missing minimum counts as 0, but a total of 0 is still refused, so no ratio with a zero
  // denominator is stored. With three yes and two no answers the total is 5: a minimum of 5 is
  // reached, one of 6 is not.
  if (!score || score.total === 0 || score.trials < Number(target.minimum ?? 0)) return null;
  return score;
}

async function scoreOf(
  connection: ResultSetConnection,
  { id, targetId, codeId }: Candidate,
): Promise<Score | null> {
  if (codeId === OBSERVATION_CODE_IDS.DTTGoal) {
    // Components with a code other than yes or no count neither as trials nor as errors.
    return componentScore(connection, id, {
      counted: `c.msemr_obscomponentcode_id IN ('${DTT_YES_ID}', '${DTT_NO_ID}')`,
      correct: `c.msemr_obscomponentcode_id = '${DTT_YES_ID}'`,
    });
  }
  if (codeId === OBSERVATION_CODE_IDS.Prompt) {
    const configured = await selectRows(
      connection,
      `SELECT 1 FROM kvtemr_goaltarget gt WHERE gt.kvtemr_goalid_id = ? AND ${promptFadingConfiguredSql('gt')} LIMIT 1`,
      [targetId],
    );
    if (configured.length === 0) return null;
    // Prompting may have begun in the middle of the session.
    const correct = `c.msemr_valuequantityvalue >= 1 OR c.msemr_obscomponentcode_id = '${DTT_YES_ID}'`;
    // Counts each component. Values of 1 and 0 and a plain yes answer without a value give 2
    // correct of 3: the yes counts through its code, and a comparison that ends in null is skipped
    // by SUM.
    return componentScore(connection, id, { counted: '1', correct });
  }
  // Falls back to whole components only when no step is recorded at all. If steps exist but no
  // trial is completed, stepScore gives a total of 0 rather than null, and reachedScore then
  // refuses it.
  return (
    (await stepScore(connection, id)) ??
    componentScore(connection, id, {
      counted: 'c.msemr_valuequantityvalue IS NOT NULL',
      correct: 'c.msemr_valuequantityvalue >= 1',
    })
  );
}

/**
 * Both conditions are pasted into the SQL as they stand and must use the alias c. The counted one
 * follows an AND, so an OR in it would need its own parentheses. SUM over no rows is null, hence
 * the COALESCE.
 */
async function componentScore(
  connection: ResultSetConnection,
  observationId: string,
  { counted, correct }: { counted: string; correct: string },
): Promise<Score> {
  const [row] = await selectRows<{ total: number; correct: number }>(
    connection,
    `SELECT COALESCE(SUM(${correct}), 0) AS correct, count(*) AS total
     FROM msemr_observationcomponent c WHERE c.msemr_observation_id = ? AND ${counted}`,
    [observationId],
  );
  const total = row?.total ?? 0;
  return { total, correct: row?.correct ?? 0, trials: total };
}

/** Null when no component holds answers to single steps. Only completed trials count. */
async function stepScore(connection: ResultSetConnection, observationId: string): Promise<Score | null> {
  const steps = `FROM msemr_observationcomponent c
     JOIN kvt_goaltargetobservation step ON step.kvt_observationcomponent_id = c.id
     WHERE c.msemr_observation_id = ?`;
  // Asks for steps of components in any status; the filter on completed trials comes only in the
  // query below.
  const recorded = await selectRows(connection, `SELECT 1 ${steps} LIMIT 1`, [observationId]);
  if (recorded.length === 0) return null;
  // An unanswered step counts in the total but not as correct; one answered with TA_NA_ID counts
  // in neither. Completed trials with the answers yes and none, and yes and not applicable, give 2
  // correct of 3 in 2 trials. The join yields a row per step, so trials needs DISTINCT. The
  // parameters follow the order of the placeholders, with the observation last.
  const [row] = await selectRows<Score>(
    connection,
    `SELECT COALESCE(SUM(COALESCE(step.kvt_valuecodeableconcept_id, '') <> ?), 0) AS total,
       COALESCE(SUM(step.kvt_valuecodeableconcept_id = ?), 0) AS correct,
       count(DISTINCT c.id) AS trials
     ${steps} AND ${IS_COMPLETED}`,
    [TA_NA_ID, TA_YES_ID, observationId],
  );
  return row ?? null;
}
