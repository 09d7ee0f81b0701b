// Ends a session on this device. The screen follows at once; whatever fails, the session stays in progress only where nothing
// can be written at all.

import { databaseService } from '../../database/databaseService';
import { analyticsService } from '../../ground/analytics/analyticsService';
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { trackCommand } from '../../ground/platform/commandGate';
import { presentTime } from '../../ground/platform/serverClock';
import { hasOtherProvider, rewriteSession } from '../../queries/sessions/sessions';
import { againOnceReopened } from '../../services/observations/persistence/dataCollectionWrites';
import {
  type EndObservationsRequest,
  EndObservationsService,
} from '../../services/sessions/ending/EndObservationsService';
import {
  deriveSessionStatus,
  presentReadyToSubmitStatus,
} from '../../services/sessions/status/deriveSessionStatus';
import { postSyncNotice } from '../../services/sync/status/syncNotices';
import { notifySessionEnded } from '../../services/targets/sessionEnded';
import { toAssignmentStatusName } from '../../shared/text/optionLabels';
import type { EndSessionOptions, Session, SessionsStore } from './SessionsState';
import { changeSession, findSession, sessionsMemory } from './sessionsMemory';
import { showStoredTimes } from './showStoredTimes';

const STILL_RUNNING_TEXT =
  'Your session could not be ended, because this device did not save it. It is still running: please check your device storage and end it again.';

const log = logger.child('SessionsStore');

export function endSession(store: SessionsStore, id: string, options: EndSessionOptions = {}): Promise<void> {
  const { endsInFlight } = sessionsMemory;
  const running = endsInFlight.get(id);
  if (running) {
    log.info('endSession: already ending this session; joining that end');
    return running;
  }
  analyticsService.track('session_end_requested');
  const endedAt = presentTime();
  showEnded(store, id, endedAt);
  const generation = databaseService.connectionGeneration;
  const ending = end(store, id, options, endedAt).finally(() => {
    if (endsInFlight.get(id) === run) {
      endsInFlight.delete(id);
      sessionsMemory.unwrittenChanges.delete(id);
    }
    sessionsMemory.thresholdSnapshots.delete(id);
    notifySessionEnded(id, generation);
    analyticsService.track('session_completed');
  });
  const run = ending.then((hasEnded) => {
    if (!hasEnded) void store.getState().loadInProgressSession();
  });
  endsInFlight.set(id, run);
  // The user has seen it ended: a closing account or window waits for all its steps.
  trackCommand(run);
  return run;
}

function showEnded(store: SessionsStore, id: string, endedAt: Date): void {
  const { sessions, inProgressSession } = store.getState();
  const isListed = sessions.some((session) => session.id === id);
  if (!isListed && inProgressSession?.id === id)
    store.setState({ sessions: [...sessions, inProgressSession] });
  const change: Partial<Session> = {
    status: 'incomplete',
    actualEndTime: endedAt.toISOString(),
    assignmentStatus: 'Incomplete',
  };
  sessionsMemory.unwrittenChanges.set(id, change);
  changeSession(store, id, change);
  store.setState({ inProgressSession: null });
}

/** False when the device has refused every write: the session goes on. */
async function end(
  store: SessionsStore,
  id: string,
  { keepScheduledEnd, earlyEndAtIso, onEndGpsCaptureFailed }: EndSessionOptions,
  endedAt: Date,
): Promise<boolean> {
  let { connectionGeneration } = databaseService;
  const change = (fields: Partial<Session>) => changeSession(store, id, fields);
  try {
    const request: EndObservationsRequest = {
      encounterServiceId: id,
      endedAt,
      keepScheduledEnd,
      earlyEndAtIso,
      onEndGpsCaptureFailed,
      onActualEndTimeUpdated: () => void showStoredTimes(store, id),
      onValidationStatusReset(validationStatus) {
        const session = findSession(store, id);
        const assignmentStatus = session?.assignmentStatus ?? 'ReadytoSubmit';
        const status = deriveSessionStatus(assignmentStatus, validationStatus, session?.cancellationReason);
        change({ validationStatus, status });
      },
    };
    // The end may be written twice: with the same time then.
    const result = await againOnceReopened(getAccountKey(), () => {
      connectionGeneration = databaseService.connectionGeneration;
      return EndObservationsService.endObservations(request);
    });
    const session = findSession(store, id);
    // The session may have been sent to validation while it ended.
    const validationStatus =
      session?.validationStatus === 'Pending'
        ? 'Pending'
        : (result.validationStatus ?? session?.validationStatus);
    const status = deriveSessionStatus(result.status, validationStatus, session?.cancellationReason);
    change({
      validationStatus,
      status: presentReadyToSubmitStatus(status, validationStatus),
      assignmentStatus: result.status,
    });
    await showStoredTimes(store, id);
    // The row doesn't say why it is incomplete; its data and the note do.
    if (status === 'incomplete') void store.getState().refreshSessionStatus(id);
    return true;
  } catch (error) {
    log.warn('endSession failed:', error);
    // The account was left meanwhile: the next one may hold the same session.
    if (databaseService.connectionGeneration !== connectionGeneration) return true;
    const hasEnded = await leaveProgress(id);
    if (!hasEnded) postSyncNotice(STILL_RUNNING_TEXT);
    // The session may have been canceled or submitted meanwhile: then it is not incomplete.
    sessionsMemory.unwrittenChanges.delete(id);
    void store.getState().loadSessions();
    return hasEnded;
  }
}

/** Ends a session whose last data were not written: they can still be completed. False when not even that is stored. */
async function leaveProgress(id: string): Promise<boolean> {
  let hasLeft = false;
  try {
    await rewriteSession(id, async (session) => {
      const status = session && toAssignmentStatusName(session.statuscode);
      const isRunning = session !== null && (!status || status === 'InProgress');
      // A colleague who has it by now may be in the midst of it.
      return isRunning && !(await hasOtherProvider(id)) ? { fields: { statuscode: 'Incomplete' } } : null;
    });
    hasLeft = true;
    await databaseService.clearInProgressSessionId(id);
  } catch (error) {
    log.warn('endSession: could not take the session out of progress', error);
  }
  return hasLeft;
}
