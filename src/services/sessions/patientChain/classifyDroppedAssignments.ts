// Why sessions of a period are missing from the list that was read for it.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { CHAIN_FROM_SQL, IS_SERIES_TEMPLATE_SQL, MISSING_CHAIN_ROW_SQL } from './patientChain';

export interface DroppedReasons {
  seriesTemplate: number;
  noPatientChain: number;
  missingEncounter: number;
  missingChainRow: number;
  /** Arrived since the list was read. */
  joinsNow: number;
  /**
   * Starts as the shortfall of ids against `dropped`, and grows by each id that got no reason from
   * the database.
   */
  unknown: number;
}

export interface DroppedAssignments {
  readonly reasons: DroppedReasons;
  /**
   * In the order of the ids passed in, and as many as `reasons.missingChainRow` counts.
   */
  readonly missingChainRowIds: string[];
}

/**
 * The first match wins, so the order counts. An empty encounter id is ruled out first, so that
 * `e.id IS NULL` can only mean an encounter that isn't here. `joinsNow` comes before
 * `missingChainRow` because one branch may lack a row while the other still leads to the contact.
 */
const REASON_SQL = `CASE
  WHEN COALESCE(ea.kvt_encounter_id, '') = '' THEN 'noPatientChain'
  WHEN e.id IS NULL THEN 'missingEncounter'
  WHEN ${IS_SERIES_TEMPLATE_SQL} THEN 'seriesTemplate'
  WHEN c.id IS NOT NULL THEN 'joinsNow'
  WHEN ${MISSING_CHAIN_ROW_SQL} THEN 'missingChainRow'
  ELSE 'noPatientChain' END`;

const log = logger.child('SessionsStore');

/** `dropped` may be more than the ids that could be found. */
export async function classifyDroppedAssignments(
  dropped: number,
  sessionIds: readonly string[],
): Promise<DroppedAssignments> {
  // With 5 dropped and 3 ids, `unknown` starts at 2; with more ids than dropped it starts at 0,
  // never below.
  const reasons: DroppedReasons = {
    seriesTemplate: 0,
    noPatientChain: 0,
    missingEncounter: 0,
    missingChainRow: 0,
    joinsNow: 0,
    unknown: Math.max(0, dropped - sessionIds.length),
  };
  const reasonOf = await readReasons(sessionIds);
  // After a failed query the map is empty, so every id counts as `unknown`.
  for (const id of sessionIds) reasons[reasonOf.get(id) ?? 'unknown'] += 1;
  return {
    reasons,
    missingChainRowIds: sessionIds.filter((id) => reasonOf.get(id) === 'missingChainRow'),
  };
}

/**
 * Doesn't reject when the query fails: the reasons only explain a gap.
 */
async function readReasons(sessionIds: readonly string[]): Promise<Map<string, keyof DroppedReasons>> {
  if (sessionIds.length === 0) return new Map();
  try {
    const rows = await databaseService.executeSql<{ id: string; reason: keyof DroppedReasons }>(
      `SELECT ea.id, ${REASON_SQL} AS reason ${CHAIN_FROM_SQL} WHERE ea.id ${IN_ID_LIST}`,
      [idList(sessionIds)],
    );
    return new Map(rows.map(({ id, reason }) => [id, reason]));
  } catch (error) {
    log.note('could not tell why sessions are missing from the list', error);
    return new Map();
  }
}
