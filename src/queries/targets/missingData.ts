// A device only has the data of the last months, and fewer while they are still being downloaded. Of a target that was
// measured before then nobody can say here that it has no data: it counts as having some. Otherwise it could be removed, or
// measured in another way, with all that was recorded on it.
import { LIFECYCLE_STATUS_OPTIONS } from '../../config/optionSets';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { sqlLowerIn, withOptionSetCodes } from '../../shared/text/sqlText';
import { sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../shared/time/dates';
import { isActiveRecordSql } from '../clinicalSql';
import { queryParts } from '../queryParts';

export interface TargetDataState {
  readonly hasData: boolean;
  /** Recorded while the target was taught. */
  readonly hasActiveData: boolean;
}

const TAUGHT = withOptionSetCodes(LIFECYCLE_STATUS_OPTIONS, ['Active', 'Completed']);
const MEASURED = [...TAUGHT, ...withOptionSetCodes(LIFECYCLE_STATUS_OPTIONS, ['Accepted'])];

/** The phases of a target are here however old they are. */
export async function mayMissData(
  targetId: string,
  db: SqlRunner = databaseService,
): Promise<TargetDataState> {
  const [found] = await db.executeSql<{ measured: number | null; taught: number | null }>(
    `SELECT MAX(${sqlLowerIn('phase.kvt_lifecyclestatus', MEASURED)}) AS measured,
       MAX(${sqlLowerIn('phase.kvt_lifecyclestatus', TAUGHT)}) AS taught
     FROM kvt_goallifecycleactivity phase
     WHERE phase.kvt_goal_id = ? AND ${isActiveRecordSql('phase')}
       AND ${sqlUtcDateTimeExpr('COALESCE(phase.kvt_changedon, phase.CreatedAt)')} < ?`,
    [targetId, toSqlUtcDateTime(queryParts.recordedDataStart())],
  );
  return { hasData: found?.measured === 1, hasActiveData: found?.taught === 1 };
}
