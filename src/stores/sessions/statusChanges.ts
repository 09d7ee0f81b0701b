// Cancels a session and undoes it. The next sync shows whether the organisation kept the change; if not, the user is told.
import { guardCurrentConnectionGeneration } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';
import { sessionLeftHereKey } from '../../database/tables/InProgressAdoption';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { logger } from '../../ground/logger/logger';
import { refusesCommand } from '../../ground/platform/commandGate';
import { presentTime } from '../../ground/platform/serverClock';
import { flowTracker } from '../../ground/reporting/flowTracker';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { deleteRow, type QueuedWriter } from '../../queries/queuedWrites';
import { isSessionRecorded, readLoneZeros } from '../../queries/sessions/sessionDataState';
import type { EncounterAssignment, SessionFields } from '../../queries/sessions/sessions';
import { trackDataCollectionWrite } from '../../services/observations/persistence/dataCollectionWrites';
import { CLINICAL_FLOW, clinicalFlowKey } from '../../services/sessions/clinicalFlow';
import { plannedPeriod, replannedFields } from '../../services/sessions/editing/sessionPeriod';
import { awaitSessionWrites } from '../../services/sessions/list/readSessionRows';
import { readStoredStatus } from '../../services/sessions/status/readStoredStatus';
import { pauseStopwatches } from '../../services/sessions/stopwatchStorage';
import { isValidatingStatus } from '../../shared/text/optionLabels';
import type { RequestedStatus, SessionsStore } from './SessionsState';
import { changeSession, findSession, sessionsMemory } from './sessionsMemory';
import { showStoredTimes } from './showStoredTimes';
import { runTrackedSessionWrite, writeStatusChange } from './trackedWrites';

const log = logger.child('SessionsStore');

export function cancelSession(store: SessionsStore, id: string, reason: string): boolean {
  if (refusesCommand()) return false;
  const beforeWrite = guardCurrentConnectionGeneration();
  sessionsMemory.thresholdSnapshots.delete(id);
  analyticsService.logEvent('session_canceled');
  if (store.getState().inProgressSession?.id === id) flowTracker.end(CLINICAL_FLOW);
  preferencesStorage.remove(clinicalFlowKey(id));
  clearRejectedStatusChange(store, id);
  const change = { status: 'canceled', assignmentStatus: 'Canceled', cancellationReason: reason } as const;
  changeSession(store, id, change);
  void pauseStopwatches(id);
  runTrackedSessionWrite('cancelSession', async () => {
    const fields = { statuscode: 'Canceled', kvt_cancellationreason: reason };
    await writeRequestedStatus(id, 'canceled', () => writeStatusChange(id, () => fields, beforeWrite));
    await databaseService.clearInProgressSessionId(id);
  });
  return true;
}

export function rescheduleSession(store: SessionsStore, id: string): void {
  if (refusesCommand()) return;
  const beforeWrite = guardCurrentConnectionGeneration();
  clearRejectedStatusChange(store, id);
  const isHeld = isValidatingStatus(findSession(store, id)?.validationStatus);
  const change = {
    status: 'scheduled',
    assignmentStatus: 'Scheduled',
    cancellationReason: undefined,
    ...(isHeld && { validationStatus: 'Pending' }),
  } as const;
  changeSession(store, id, change);
  runTrackedSessionWrite('rescheduleSession', async () => {
    // The list of targets, which is read anew now, waits for it.
    await trackDataCollectionWrite(
      writeRequestedStatus(id, 'scheduled', () => writeStatusChange(id, rescheduledFields, beforeWrite)),
    );
    // The session may run on this device again.
    await databaseService.deleteLocalVariable(sessionLeftHereKey(id));
    // The session may be starting already.
    if (!sessionsMemory.unwrittenChanges.has(id)) await showStoredTimes(store, id);
  });
}

/**
 * What was recorded keeps the times at which that was done. The zeros without which a session that was started by mistake could
 * not end are no data while it can still be held.
 */
async function rescheduledFields(session: EncounterAssignment, tx: QueuedWriter): Promise<SessionFields> {
  const { end } = plannedPeriod(session);
  if (end && end > presentTime()) {
    for (const id of await readLoneZeros(session.id)) await deleteRow(tx, 'msemr_observation', id);
  }
  const planned = (await isSessionRecorded(session.id)) ? {} : replannedFields(session);
  return { statuscode: 'Scheduled', kvt_cancellationreason: null, ...planned };
}

/** The screen has shown the change as done: a write that fails has to come to light as a refused one does. */
async function writeRequestedStatus(
  id: string,
  requested: RequestedStatus,
  write: () => Promise<void>,
): Promise<void> {
  try {
    await write();
  } finally {
    sessionsMemory.statusChangeIntents.set(id, { requested });
  }
}

/** To be called after a sync. Changes that the sync has not sent are checked after the next one. Never rejects. */
export async function checkStatusChangeIntents(store: SessionsStore): Promise<void> {
  const { statusChangeIntents: intents } = sessionsMemory;
  const made = [...intents];
  try {
    await awaitSessionWrites();
    const unsent = await databaseService.getEncounterAssignmentIdsWithPendingSync(made.map(([id]) => id));
    for (const [sessionId, intent] of made) {
      if (unsent.has(sessionId)) continue;
      const actual = (await readStoredStatus(sessionId))?.status;
      // Changed again, or another account's by now.
      if (intents.get(sessionId) !== intent) continue;
      intents.delete(sessionId);
      const { requested } = intent;
      if (!actual || (actual === 'canceled') === (requested === 'canceled')) continue;
      log.warn('status change did not take effect', { sessionId, requested, actual });
      store.setState({
        rejectedStatusChanges: { ...store.getState().rejectedStatusChanges, [sessionId]: requested },
      });
    }
  } catch (error) {
    log.note('could not check whether status changes took effect', error);
  }
}

export function clearRejectedStatusChange(store: SessionsStore, id: string): void {
  const { [id]: cleared, ...others } = store.getState().rejectedStatusChanges;
  if (cleared) store.setState({ rejectedStatusChanges: others });
}
