// All sessions of a practitioner in a period, also those that no list can show.

import type { SqlValue } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { OF_PRACTITIONER_SQL, PERIOD_CONDITIONS_SQL } from '../../../queries/sessions/sessionListSql';

/** The practitioner, and the bounds from `sqlDayRangeParams`. */
export type PeriodParams = readonly [practitionerId: string, ...bounds: SqlValue[]];

const FROM_SQL = `FROM kvt_encounterassignment ea WHERE 1 = 1 ${OF_PRACTITIONER_SQL} ${PERIOD_CONDITIONS_SQL}`;

export async function countPeriodAssignments(params: PeriodParams): Promise<number> {
  const [row] = await databaseService.executeSql<{ count: number }>(`SELECT COUNT(*) AS count ${FROM_SQL}`, [
    ...params,
  ]);
  return row?.count ?? 0;
}

export async function readPeriodAssignmentIds(params: PeriodParams): Promise<string[]> {
  const rows = await databaseService.executeSql<{ id: string }>(`SELECT ea.id ${FROM_SQL}`, [...params]);
  return rows.map(({ id }) => id);
}
