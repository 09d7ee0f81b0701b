// Sessions of the shown period that the list could not show: how many a load left out, and why.

import { featureFlagService } from '../../ground/flags/featureFlagService';
import { logger } from '../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { classifyDroppedAssignments } from '../../services/sessions/patientChain/classifyDroppedAssignments';
import {
  countPeriodAssignments,
  type PeriodParams,
  readPeriodAssignmentIds,
} from '../../services/sessions/patientChain/periodAssignments';
import { isUnrepairable } from '../../services/sessions/patientChain/repairPatientChains';
import { landedPullCount } from '../../services/sync/cycle/pullCounters';
import { isRunningStatus } from '../../services/sync/scheduler/SyncStatus';
import { syncService } from '../../services/sync/syncService';
import { sessionsMemory } from './sessionsMemory';

export interface DroppedReport {
  readonly ids: readonly string[];
  /** To be called after the attempt to bring what is missing: it tells what was to be expected. */
  writeLog(): void;
}

/** Reads which sessions were left out; null when none were, or a sync may be bringing them. */
export type ReadDropped = (() => Promise<DroppedReport>) | null;

const MAX_LOGGED_IDS = 20;

const log = logger.child('SessionsStore');

export const isNoticeOn = (): boolean => featureFlagService.isEnabled('enableUnsyncedSessionsNotice');

/** Never rejects. */
export async function findDropped(params: PeriodParams, listedIds: readonly string[]): Promise<ReadDropped> {
  try {
    const count = await countPeriodAssignments(params);
    const dropped = count - listedIds.length;
    sessionsMemory.hasLeftOut = dropped > 0;
    const status = syncService.getStatus();
    const isInFlight = isRunningStatus(status);
    if (!isInFlight) sessionsMemory.pullsSeenByLoad = landedPullCount();
    if (dropped > 0 && !isInFlight) return () => reportDropped(params, listedIds, dropped, count);
    const counts = `${listedIds.length} session(s), ${count} in-range assignment(s)`;
    log.info(`loadSessions: ${counts}, sync ${status}`, BREADCRUMB_ONLY);
  } catch {
    // The load itself goes on: it reports a database that fails.
  }
  return null;
}

async function reportDropped(
  params: PeriodParams,
  listedIds: readonly string[],
  dropped: number,
  count: number,
): Promise<DroppedReport> {
  const status = syncService.getStatus();
  const listed = new Set(listedIds);
  const ids = (await readPeriodAssignmentIds(params)).filter((id) => !listed.has(id)).sort();
  const { reasons, missingChainRowIds } = await classifyDroppedAssignments(dropped, ids);
  const isUnexplained = reasons.missingEncounter + reasons.unknown > 0;
  const writeLog = () => {
    const isLoud = isUnexplained || missingChainRowIds.some((id) => !isUnrepairable(id));
    const share = `loadSessions: ${dropped} of ${count} in-range assignment(s)`;
    const details = { dropped, droppedAssignmentIds: ids.slice(0, MAX_LOGGED_IDS).join(','), ...reasons };
    if (isLoud) {
      log.warn(
        `${share} did not survive the patient join (${listedIds.length} rendered), sync ${status}`,
        details,
      );
    } else {
      log.note(`${share} left out as expected (${listedIds.length} rendered), sync ${status}`, details);
    }
  };
  const waitsForRepair = missingChainRowIds.length > 0 && !isUnexplained;
  if (!waitsForRepair) writeLog();
  return { ids, writeLog: waitsForRepair ? writeLog : () => undefined };
}
