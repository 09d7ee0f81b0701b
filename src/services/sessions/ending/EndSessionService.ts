// Ends a session on this device: decides whether it is ready to submit, stamps its real end, and has the server validate
// it again. The place where a verified visit ended is captured afterwards and never delays the end.

import { guardCurrentConnectionGeneration } from '../../../database/base/connectionGeneration';
import { databaseService } from '../../../database/databaseService';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { presentTime } from '../../../ground/platform/serverClock';
import { getSessionTimingFeatureFlag } from '../../../queries/environmentVariables';
import { inTransaction } from '../../../queries/queuedWrites';
import { isEvvSession } from '../../../queries/sessions/evvSessions';
import { assignmentHas1OrMoreObservations } from '../../../queries/sessions/sessionDataState';
import {
  type EncounterAssignment,
  getAssignmentById,
  hasOtherProvider,
  rewriteSession,
  type SessionFields,
} from '../../../queries/sessions/sessions';
import {
  isValidatingOrPassed,
  isValidatingStatus,
  isValidationError,
  toAssignmentStatusName,
} from '../../../shared/text/optionLabels';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { syncService } from '../../sync/syncService';
import {
  actualEnd,
  isEarlyEnd,
  isSameLocalDay,
  movedEndFields,
  periodOf,
  readDate,
  visitStart,
} from '../editing/sessionPeriod';
import { floorToMinute } from '../editing/sessionTimes';
import { deviceLocationService } from '../location/deviceLocationService';
import { runSessionWrite } from '../runSessionWrite';
import { isClosedAssignment } from '../status/sessionStatusRules';
import { pushEndedSessionQueue } from '../submit/pushSessionQueue';
import { captureEndGeoLocationInBackground, type EndSessionCallbacks } from './captureEndLocation';

export type EndedStatus = 'ReadytoSubmit' | 'Incomplete';

/** What the clinician chose for a session that ends before its scheduled end. */
export interface EarlyEndChoice {
  readonly keepScheduledEnd?: boolean;
  readonly earlyEndAtIso?: string;
}

export interface EndSessionRequest extends EarlyEndChoice, EndSessionCallbacks {
  readonly encounterAssignmentId: string;
  readonly isDirectTreatmentSession: boolean;
  readonly hasSessionNote: boolean;
  /** When the clinician ended the session; now, unless something held the request up. */
  readonly endedAt?: Date;
}

export interface EndSessionResult {
  /** Null when the session is not on this device any more, or somebody else has it. */
  readonly assignmentId: string | null;
  readonly status: EndedStatus;
  /** The place is captured later. */
  readonly gpsEndCaptured: false;
  /** The end of the scheduled period was moved. */
  readonly timingUpdated: boolean;
  readonly validationStatus: string | null;
}

export interface EarlyEndPreview {
  readonly scheduledEndIso: string;
  readonly shortenedEndIso: string;
}

const log = logger.child('EndSessionService');

export const EndSessionService = {
  /** Direct treatment needs data, any other session its note. */
  determineStatus(
    isDirectTreatment: boolean,
    hasSessionNote: boolean,
    hasCompletedData: boolean,
  ): EndedStatus {
    return (isDirectTreatment ? hasCompletedData : hasSessionNote) ? 'ReadytoSubmit' : 'Incomplete';
  },

  async endSession(request: EndSessionRequest): Promise<EndSessionResult> {
    const { encounterAssignmentId: id, isDirectTreatmentSession, hasSessionNote } = request;
    log.info(
      `[EndSessionService] endSession: ${id}, isDT=${isDirectTreatmentSession}, hasNote=${hasSessionNote}`,
    );
    const beforeWrite = guardCurrentConnectionGeneration();
    const endedAt = floorToMinute(request.endedAt ?? presentTime());
    // Outside the write: a question to the user must not hold other writes up.
    const isPermissionRefused = await askForLocation(id);
    return runSessionWrite(() => end(request, endedAt, isPermissionRefused, beforeWrite), {
      shownAs: 'partOfDone',
    });
  },

  /** What ending now would make of the session, when that is the clinician's choice; else null. */
  async previewEarlyEnd(encounterAssignmentId: string): Promise<EarlyEndPreview | null> {
    const session = await getAssignmentById(encounterAssignmentId);
    if (!session || (await hasOtherProvider(encounterAssignmentId))) return null;
    const now = floorToMinute(presentTime());
    const period = periodOf(session);
    if (!period.end || !isSameLocalDay(now, period) || !isEarlyEnd(now, period)) return null;
    if (await getSessionTimingFeatureFlag()) return null;
    if (isGeoLocationOn() && (await isEvvSession(encounterAssignmentId)) !== false) return null;
    return { scheduledEndIso: period.end.toISOString(), shortenedEndIso: now.toISOString() };
  },
};

const isGeoLocationOn = () => featureFlagService.isEnabled('enableGeoLocation');

/** Whether the user refused. */
async function askForLocation(sessionId: string): Promise<boolean> {
  if (!isGeoLocationOn() || (await isEvvSession(sessionId)) === false) return false;
  try {
    return !(await deviceLocationService.requestPermission());
  } catch (error) {
    log.warn('[EndSessionService] pre-flight permission request failed:', error);
    return false;
  }
}

async function end(
  request: EndSessionRequest,
  endedAt: Date,
  isPermissionRefused: boolean,
  beforeWrite: () => void,
): Promise<EndSessionResult> {
  const { encounterAssignmentId: id } = request;
  let isColleagues = false;
  const ended = await rewriteSession(
    id,
    async (session) => {
      // Whoever has the session now may be in the midst of it, and ends it.
      isColleagues = await hasOtherProvider(id);
      const decision = session && !isColleagues ? await decideEnd(session, request, endedAt) : null;
      beforeWrite();
      return decision;
    },
    inTransaction,
  );
  await databaseService.clearInProgressSessionId(id);
  if (!ended) {
    if (isColleagues) log.note(`[EndSessionService] ${id} is a colleague's by now: it was only left here`);
    else log.warn(`[EndSessionService] No assignment found for id ${id}`);
    return {
      assignmentId: null,
      status: 'Incomplete',
      gpsEndCaptured: false,
      timingUpdated: false,
      validationStatus: null,
    };
  }
  // Other devices may have recorded in it since the last sync: its scores count that, too, before it is submitted.
  void pushEndedSessionQueue(id).then(() => syncService.sync('session ended'));

  const { session, fields, status, isEvv, isSameDay, isTimingOn, timingUpdated } = ended;
  log.info(`[EndSessionService] Session ended: status=${status}, timing=${timingUpdated}`);
  analyticsService.track('session_end_evaluated', {
    evvSession: isEvv,
    geolocationEnabled: isGeoLocationOn(),
    sessionTimingEnabled: isTimingOn,
    sameDay: isSameDay,
    timingUpdated,
    gpsRequired: isGeoLocationOn() && isEvv,
    finalStatus: status,
  });
  void captureEndGeoLocationInBackground({
    sessionId: id,
    endedAt,
    startedAt: readDate(session.actualPeriodStart),
    isEvv,
    isSameDay,
    isGeoLocationOn: isGeoLocationOn(),
    isPermissionRefused,
    beforeWrite,
    callbacks: request,
  });
  return {
    assignmentId: id,
    status,
    gpsEndCaptured: false,
    timingUpdated,
    validationStatus: (fields.kvt_validationstatus as string | undefined) ?? session.validationStatus,
  };
}

async function decideEnd(session: EncounterAssignment, request: EndSessionRequest, endedAt: Date) {
  const { encounterAssignmentId: id, isDirectTreatmentSession, hasSessionNote } = request;
  if (isClosedAssignment(session.statuscode)) throw new Error(`Session ${id} is closed already`);

  const hasCompletedData = isDirectTreatmentSession && (await assignmentHas1OrMoreObservations(id)) === true;
  const status = EndSessionService.determineStatus(
    isDirectTreatmentSession,
    hasSessionNote,
    hasCompletedData,
  );
  const period = periodOf(session);
  const isSameDay = isSameLocalDay(endedAt, period);
  const isEvv = (!isSameDay || isGeoLocationOn()) && (await isEvvSession(id)) !== false;
  const isTimingOn = await getSessionTimingFeatureFlag();
  const isVisit = isEvv && isGeoLocationOn() && !isTimingOn;
  const start = isVisit ? visitStart(session, endedAt) : period.start;
  // A verified visit lasts as long as it really lasted, also when its place isn't found any more.
  const isReal = isTimingOn || (isVisit && start !== null);
  const choice = isTimingOn ? {} : request;
  const newEnd = newPeriodEnd(session, choice, start, endedAt, isReal);
  const timingUpdated = newEnd !== null;
  const realEnd = actualEnd(session, endedAt);

  const fields: SessionFields = {
    statuscode: status,
    ...((isSameDay || !isEvv) && { kvt_actualperiodend: realEnd && toSqlUtcDateTime(realEnd) }),
    ...(newEnd && movedEndFields(session, start, newEnd)),
  };
  if (needsNewValidation(session, status, timingUpdated)) fields.kvt_validationstatus = 'Pending';
  return { session, fields, status, isEvv, isSameDay, isTimingOn, timingUpdated };
}

/** Null when the scheduled end stays. */
function newPeriodEnd(
  session: EncounterAssignment,
  { keepScheduledEnd, earlyEndAtIso }: EarlyEndChoice,
  start: Date | null,
  endedAt: Date,
  isReal: boolean,
): Date | null {
  const period = periodOf(session);
  const chosen = readDate(earlyEndAtIso);
  const end = chosen ? floorToMinute(chosen) : endedAt;
  // What the clinician chose may be confirmed days later.
  if (!isSameLocalDay(end, period)) return null;
  // The device's clock was set back since the start.
  if (start && end < start) return null;
  return isReal || (!keepScheduledEnd && isEarlyEnd(end, period)) ? end : null;
}

/** A verdict that the server gave before the session ended says nothing of the ended session. */
function needsNewValidation(
  session: EncounterAssignment,
  status: EndedStatus,
  isTimingUpdated: boolean,
): boolean {
  const stored = session.validationStatus;
  if (isTimingUpdated || isValidatingStatus(stored)) return true;
  if (status !== 'ReadytoSubmit') return false;
  const wasReady = toAssignmentStatusName(session.statuscode) === 'ReadytoSubmit';
  return !stored || (!wasReady && (isValidatingOrPassed(stored) || isValidationError(stored)));
}
