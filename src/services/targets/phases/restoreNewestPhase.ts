// Two people change the phase of one target before their devices have synced: everywhere the newer change counts, but the
// target's own row keeps the one that reached the server first, and others read that row. The device that made the newer
// change writes the row anew.

import { LIFECYCLE_STATUS_OPTIONS } from '../../../config/optionSets';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { LATEST_LIFECYCLE_JOIN_SQL } from '../../../queries/clinicalSql';
import { changeAndSend, updateRow } from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { goalStatusFromLifecycle } from '../../../shared/targets/goalStatus';
import { optionLabel } from '../../../shared/text/optionLabels';
import { sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../../shared/time/dates';
import { readPhaseChanges } from './lifecycleActivities';

/** A change that took longer to reach the server than this is left to the office. */
const WATCHED_MS = 14 * 86_400_000;

interface StoredPhase {
  readonly status: string | number | null;
  readonly achievementStatusId: string | null;
}

const log = logger.child('restoreNewestPhase');
/** The server may refuse the row; asking again after each sync would never end. */
const triedActivityIds = new Set<string>();

export async function restoreNewestPhases(): Promise<void> {
  const userId = signedInUserId();
  if (!userId) return;
  const since = toSqlUtcDateTime(new Date(Date.now() - WATCHED_MS));
  const own = await databaseService.executeSql<StoredPhase & { targetId: string }>(
    `SELECT g.id AS targetId, g.kvtemr_lifecyclestatus AS status,
       g.kvtemr_achievementstatus_id AS achievementStatusId
     FROM kvt_goallifecycleactivity own JOIN msemr_goal g ON g.id = own.kvt_goal_id ${LATEST_LIFECYCLE_JOIN_SQL}
     WHERE own.kvt_changedby_id ${IN_ID_LIST} AND ${sqlUtcDateTimeExpr('own.kvt_changedon')} > ?
       AND gla_latest.id = own.id`,
    [idInAnyCase(userId), since],
  );
  for (const { targetId, ...row } of own) {
    const [newest, previous] = await readPhaseChanges(targetId);
    if (!newest || !previous || triedActivityIds.has(newest.id)) continue;
    // Any other phase was put there by somebody who knew the newer change.
    if (phaseOf(row) === phaseOf(newest) || phaseOf(row) !== phaseOf(previous)) continue;
    triedActivityIds.add(newest.id);
    log.info('writing the phase of a target anew', { targetId });
    await changeAndSend((tx) =>
      updateRow(tx, 'msemr_goal', targetId, {
        kvtemr_lifecyclestatus: newest.status,
        kvtemr_achievementstatus_id: newest.achievementStatusId,
      }),
    );
  }
}

const phaseOf = ({ status, achievementStatusId }: StoredPhase): string =>
  goalStatusFromLifecycle(optionLabel(status, LIFECYCLE_STATUS_OPTIONS), achievementStatusId);
