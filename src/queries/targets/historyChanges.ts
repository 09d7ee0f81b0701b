// The changes in a target's history: of its phase, its taught steps and its prompt level.
import { SYSTEM_CONTACT_ID } from '../../config/clinicalIds';
import { GOALTARGET_MEASURE_TA_CHAINING } from '../../config/measures';
import { LIFECYCLE_STATUS_OPTIONS } from '../../config/optionSets';
import {
  TA_CHAINING_BACKWARD,
  TA_STEP_ADD_CONCEPT_ID,
  TA_STEP_MOVE_BACK_CONCEPT_ID,
} from '../../config/taskAnalysis';
import { inAnyCaseSql } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { GOAL_STATUS_OPTIONS, goalStatusFromLifecycle } from '../../shared/targets/goalStatus';
import { sqlCaseMap } from '../../shared/text/sqlText';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { isActiveRecordSql, TARGET_STEP_COUNT_SQL, targetDetailSql } from '../clinicalSql';
import { queryParts } from '../queryParts';
import type { HistoryItem, HistoryItemType } from './historyItem';
import { type HistoryRow, historyItem, performerFields } from './historyRow';

/**
 * One row type for two kinds of entry: with `stepsTaught` null it is a change of phase, otherwise
 * a change of taught steps.
 */
interface LifecycleRow extends HistoryRow {
  lifecycleStatus: string | null;
  achievementStatusId: string | null;
  ruleId: string | null;
  stepsTaught: number | null;
  previousSteps: number | null;
  ruleChange: string | null;
  stepCount: number;
  chaining: number | null;
}

/** `withInactive` also lists changes of phase that were deactivated: the phase of an objective is told by them, too. */
export async function readLifecycle(targetId: string, withInactive = false): Promise<HistoryItem[]> {
  const changedOn = sqlUtcDateTimeExpr('gla.kvt_changedon');
  // LAG is partitioned by whether `kvt_stepstaught` is NULL, so a step entry is compared with the
  // step entry before it even when a change of phase lies between: after 2, a phase change and 3,
  // the last has 2 as `previousSteps`. The WHERE clause applies first, so entries it leaves out
  // don't count as previous. The result rows themselves are in no promised order.
  const rows = await databaseService.executeSql<LifecycleRow>(
    `SELECT gla.id, gla.kvt_changedon AS date, gla.kvt_phasechangecriteria_id AS ruleId,
       ${sqlCaseMap('gla.kvt_lifecyclestatus', LIFECYCLE_STATUS_OPTIONS)} AS lifecycleStatus,
       gla.kvt_achievementstatus_id AS achievementStatusId, gla.kvt_stepstaught AS stepsTaught,
       LAG(gla.kvt_stepstaught) OVER (PARTITION BY gla.kvt_stepstaught IS NULL ORDER BY ${changedOn}, gla.id)
         AS previousSteps,
       lower(rule.kvt_changeto_id) AS ruleChange, ${TARGET_STEP_COUNT_SQL} AS stepCount,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_TA_CHAINING)} AS chaining,
       ${performerFields('gla.kvt_changedby_id')}
     FROM kvt_goallifecycleactivity gla JOIN msemr_goal g ON g.id = gla.kvt_goal_id
     LEFT JOIN kvt_phasechangecriteria rule ON rule.id = gla.kvt_phasechangecriteria_id
     LEFT JOIN contact performer ON performer.id ${inAnyCaseSql('gla.kvt_changedby_id')}
     WHERE gla.kvt_goal_id = ? ${withInactive ? '' : `AND ${isActiveRecordSql('gla')}`}`,
    [targetId],
  );
  // Only step entries show the text of their rule. Entries without a rule drop out here, and the
  // Set below has each rule described once, however many entries share it.
  const stepRuleIds = rows.flatMap(({ stepsTaught, ruleId }) => (stepsTaught === null ? [] : (ruleId ?? [])));
  const stepRules = new Map(
    await Promise.all(
      [...new Set(stepRuleIds)].map(async (id) => [id, await queryParts.describeStepRuleById(id)] as const),
    ),
  );
  // A step entry without a rule looks up an empty key, finds nothing and so gets the default null
  // as its rule text.
  return rows.map((row) =>
    row.stepsTaught === null ? phaseChangeItem(row) : stepChangeItem(row, stepRules.get(row.ruleId ?? '')),
  );
}

function phaseChangeItem(row: LifecycleRow): HistoryItem {
  // The status follows from the lifecycle and the achievement together. Its label is looked up in
  // the options; a status without an option is shown as it is, apart from the planned one.
  const status = goalStatusFromLifecycle(row.lifecycleStatus, row.achievementStatusId);
  const option = GOAL_STATUS_OPTIONS.find(({ value }) => value === status);
  return {
    ...changeItem(row, 'phaseChange', row.ruleId),
    // A target that is only planned is a future one.
    changeLabel: option?.label ?? (status === 'future-unconfigured' || !status ? 'Future' : status),
  };
}

function stepChangeItem(row: LifecycleRow, rule: string | null = null): HistoryItem {
  const { ruleId, stepsTaught, previousSteps } = row;
  // `readLifecycle` sends only rows with a count here, so the 0 just satisfies the type.
  const taught = stepsTaught ?? 0;
  const stepAdded = isStepAdded(row);
  // The step that came or went is the last of those taught before or after. A rule takes one back, also when somebody has changed
  // by hand since how many are taught, which no entry tells.
  const isByRule = row.ruleChange === TA_STEP_MOVE_BACK_CONCEPT_ID;
  // By hand, from 4 to 2 taught, the step named is 4. By a rule that left 2 it is 3, whatever the
  // previous entry says. A previous count that is missing or 0 also gives `taught + 1`.
  const before = (!isByRule && previousSteps) || taught + 1;
  const position = stepAdded === false ? before : taught;
  // In backward chaining the steps are taught from the last one, so the position is counted from
  // the end: of 5 steps, the second taught is 5 - 2 + 1 = step 4.
  const step = row.chaining === TA_CHAINING_BACKWARD ? row.stepCount - position + 1 : position;
  return {
    ...changeItem(row, 'stepChange', ruleId),
    changeLabel: `Step ${step}${stepAdded === null ? '' : stepAdded ? ' added' : ' removed'}`,
    stepsTaught,
    stepAdded,
    ruleText: rule && `Rule met: ${rule}.`,
  };
}

/**
 * What the rule does decides before the counts are compared. Its id was lowercased in the query,
 * so the constants match only in lower case. Null means that the direction is unknown: there is no
 * earlier count, or it is the same.
 */
function isStepAdded({ stepsTaught, previousSteps, ruleChange }: LifecycleRow): boolean | null {
  if (ruleChange === TA_STEP_ADD_CONCEPT_ID) return true;
  if (ruleChange === TA_STEP_MOVE_BACK_CONCEPT_ID) return false;
  if (stepsTaught === null || previousSteps === null || stepsTaught === previousSteps) return null;
  return stepsTaught > previousSteps;
}

/**
 * A change whose prompt level or performer can't be found is still listed, with a null label in
 * the first case. No rule is passed on, so only the system contact as performer makes it
 * automatic.
 */
export async function readPromptChanges(targetId: string): Promise<HistoryItem[]> {
  const rows = await databaseService.executeSql<HistoryRow & { levelName: string | null }>(
    `SELECT change.id, change.kvt_changedon AS date, level.kvt_name AS levelName,
       ${performerFields('change.kvt_changedby_id')}
     FROM kvt_promptlifecycleactivity change
     LEFT JOIN kvt_promptlevel level ON level.id = change.kvt_promptlevel_id
     LEFT JOIN contact performer ON performer.id ${inAnyCaseSql('change.kvt_changedby_id')}
     WHERE change.kvt_target_id = ? AND ${isActiveRecordSql('change')}`,
    [targetId],
  );
  return rows.map((row) => ({ ...changeItem(row, 'promptChange'), changeLabel: row.levelName }));
}

/**
 * The common base of the three kinds of change. Callers spread it first and then set their own
 * label over the one it brings.
 */
const changeItem = (row: HistoryRow, type: HistoryItemType, ruleId: string | null = null): HistoryItem => ({
  ...historyItem(row, type),
  isAutoChange: Boolean(ruleId) || idsEqual(row.performerId, SYSTEM_CONTACT_ID),
});
