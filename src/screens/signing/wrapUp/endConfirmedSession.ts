// Ends a session whose behaviours are all accounted for, and starts the one that follows it.

import { announceForAccessibility } from '../../../components/page/announceForAccessibility';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { presentTime } from '../../../ground/platform/serverClock';
import { getAssignmentStatusForEncounter } from '../../../queries/sessions/sessions';
import type { ConfirmZeroBehaviorsParams } from '../../../routes/routes';
import { hasSessionEnded } from '../../../services/sessions/status/sessionStatusRules';
import { postSyncNotice } from '../../../services/sync/status/syncNotices';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { takeAccountGuard } from '../../../stores/sessions/accountGuard';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';

/**
 * Ends the session that is running and then, if startSessionAfter is given, starts that one. The
 * id to end is looked up first, and an empty id means that there is nothing to end. When the
 * lookup fails, the confirmed session is ended all the same. An error from endSession reaches the
 * caller and keeps the next session from starting, while a refused start is only logged and, for
 * the same user, told in a notice.
 */
const NOT_STARTED_TEXT = 'The session before has ended, but the new one did not start. Try Start again.';

const log = logger.child('ConfirmZeroBehaviorsScreen');

/** `onLocationFailure` gives, for a session, what tells the user that its end has no place. */
export async function endConfirmedSession(
  params: ConfirmZeroBehaviorsParams,
  onLocationFailure: (sessionId: string) => () => void,
): Promise<void> {
  const { encounterAssignmentId, startSessionAfter, keepScheduledEnd, earlyEndAtIso } = params;
  // Taken before anything is awaited: the next session gets the moment of the press as its start,
  // not the later one at which the ending was done.
  const pressedAt = presentTime();
  // With a session to start, whichever one is running has to end, even if it is not the confirmed
  // one. Otherwise only the confirmed session matters.
  const endingId = startSessionAfter
    ? await readRunningId(encounterAssignmentId)
    : await keepUnlessEnded(encounterAssignmentId);
  // The session to be started is running already, so there is nothing left to do. Without this
  // return the code below would end it.
  if (startSessionAfter && endingId === startSessionAfter) return;
  if (endingId) {
    // The scheduled or early end was chosen for the confirmed session. If another one is ended in
    // its place, neither option is passed on.
    const isConfirmed = endingId === encounterAssignmentId;
    announceForAccessibility('Session ended');
    await useSessionsStore.getState().endSession(endingId, {
      onEndGpsCaptureFailed: onLocationFailure(endingId),
      ...(isConfirmed && { keepScheduledEnd, earlyEndAtIso }),
    });
    // Read only after the await, since the store may have loaded another session meanwhile; that
    // one must not get this status.
    const { encounterAssignmentId: loadedId, setSessionStatus } = useDataCollectionStore.getState();
    if (isConfirmed && loadedId === endingId) setSessionStatus('incomplete');
  }
  if (startSessionAfter) await startNextSession(startSessionAfter, pressedAt);
}

async function startNextSession(sessionId: string, pressedAt: Date): Promise<void> {
  // Taken before the await, so that the notice is left out if another user has signed in by the
  // time the start is refused.
  const account = takeAccountGuard();
  const { started, failure } = await useSessionsStore.getState().startSession(sessionId, {}, pressedAt);
  if (started) return;
  const context = failure === 'database-not-ready' ? [BREADCRUMB_ONLY] : [];
  log.warn('End-and-start-new: new session start was refused; it remains scheduled', ...context);
  if (account.isSameUser()) postSyncNotice(NOT_STARTED_TEXT);
}

/** Another device may have changed which session runs. Empty when none does. */
async function readRunningId(confirmedId: string): Promise<string> {
  try {
    // The await has to stay inside the try: a bare returned promise would reject past the catch,
    // and the fallback would not be used.
    return await databaseService.getInProgressSessionId(useAuthStore.getState().userId);
  } catch (error) {
    log.warn('Confirm-zero could not read the session in progress; ending the one it confirmed', error);
    return confirmedId;
  }
}

/** Empty once the session has ended meanwhile, as on another device. */
async function keepUnlessEnded(sessionId: string): Promise<string> {
  try {
    const row = await getAssignmentStatusForEncounter(sessionId);
    return hasSessionEnded(row?.statuscode) ? '' : sessionId;
  } catch (error) {
    log.warn('Confirm-zero could not read whether the session still runs; ending it', error);
    return sessionId;
  }
}
