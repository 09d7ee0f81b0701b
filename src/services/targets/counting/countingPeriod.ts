// Since when a target's data count toward its rules, and how new its newest data are.

import { IN_ID_LIST, idInAnyCase, inAnyCaseSql } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { isActiveRecordSql } from '../../../queries/clinicalSql';
import { parseUtcMs, sqlUtcDateTimeExpr } from '../../../shared/time/dates';
import { readLifecycleActivities } from '../phases/lifecycleActivities';
import { loadNewestChainingChangeAt } from '../steps/taskAnalysisState';

/** A change of phase or of steps begins a new count, and so does a new way of chaining the steps. */
export async function loadCountingStart(targetId: string): Promise<{ since: string } | null> {
  const [newest] = await readLifecycleActivities(targetId);
  if (!newest?.time) return null;
  const changedOn = new Date(newest.time).toISOString();
  const chainedOn = await loadNewestChainingChangeAt(targetId);
  return { since: chainedOn && chainedOn > changedOn ? chainedOn : changedOn };
}

/** Milliseconds: the start of the last session with data, or the time of a later entry made without a session. */
export async function loadNewestDataTime(targetId: string): Promise<number | null> {
  const [newest] = await databaseService.executeSql<{ dataTime: string | null }>(
    `SELECT MAX(CASE WHEN COALESCE(obs.kvt_encounterservice_id, '') = '' THEN ${sqlUtcDateTimeExpr('obs.CreatedAt')}
       ELSE ${sqlUtcDateTimeExpr('ea.kvt_periodstart')} END) AS dataTime
     FROM msemr_observation obs
     LEFT JOIN kvt_encounterassignment ea ON ea.id ${inAnyCaseSql('obs.kvt_encounterservice_id')}
       AND ${isActiveRecordSql('ea')}
     WHERE obs.kvt_target_id ${IN_ID_LIST} AND ${isActiveRecordSql('obs')}`,
    [idInAnyCase(targetId)],
  );
  return parseUtcMs(newest?.dataTime) || null;
}
