// Writes that a session has started on this device, on the day that it is scheduled for.
import { isSameDay } from 'date-fns';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { getSessionTimingFeatureFlag } from '../../../queries/environmentVariables';
import {
  type EncounterAssignment,
  rewriteSession,
  type SessionFields,
} from '../../../queries/sessions/sessions';
import { isValidatingOrPassed, type StoredOption } from '../../../shared/text/optionLabels';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { readDate } from '../editing/sessionPeriod';
import { floorToMinute } from '../editing/sessionTimes';
import { runSessionWrite } from '../runSessionWrite';
import { hasSessionEnded } from '../status/sessionStatusRules';
import { movedStartFields } from './movedStartFields';

const log = logger.child('SessionsStore');

/**
 * Gives the minute of the start; null when the session can't start now. Rejects when the start could not be written.
 * `pressedAt`: other commands, such as a submit over a bad connection, may hold this one up for minutes. `beforeWrite` throws
 * once the connection is gone on which the user asked for the start.
 */
export function writeSessionStart(
  sessionId: string,
  pressedAt: Date,
  beforeWrite: () => void,
): Promise<Date | null> {
  const startedAt = floorToMinute(pressedAt);
  return runSessionWrite(async () => {
    const isTimingOn = await getSessionTimingFeatureFlag();
    const isStarted = await rewriteSession(sessionId, (session) => {
      beforeWrite();
      if (!session || !mayStart(session, startedAt)) return null;
      return { fields: startedFields(session, startedAt, isTimingOn) };
    });
    if (!isStarted) return null;
    await databaseService.setInProgressSessionId(sessionId);
    return startedAt;
  });
}

function mayStart({ id, statuscode, periodStart }: EncounterAssignment, startedAt: Date): boolean {
  if (hasSessionEnded(statuscode)) {
    log.note(`startSession: session ${id} was canceled or has ended meanwhile`);
    return false;
  }
  const plannedStart = readDate(periodStart);
  if (plannedStart && isSameDay(plannedStart, startedAt)) return true;
  log.warn(`startSession: skipping DB write for non-same-day session ${id}`);
  return false;
}

function startedFields(session: EncounterAssignment, startedAt: Date, isTimingOn: boolean): SessionFields {
  const moved = isTimingOn ? movedStartFields(session, startedAt, 0) : null;
  if (moved) logMovedTimes(moved);
  const fields: SessionFields = {
    statuscode: 'InProgress',
    kvt_actualperiodstart: toSqlUtcDateTime(startedAt),
    ...moved,
    ...withoutEarlierTry(session),
  };
  // A verdict from before the session says nothing of it.
  const validationStatus = (fields.kvt_validationstatus ?? session.validationStatus) as StoredOption;
  if (isValidatingOrPassed(validationStatus)) fields.kvt_validationstatus = 'Pending';
  return fields;
}

/** Its places say nothing of this start. */
function withoutEarlierTry(session: EncounterAssignment): SessionFields {
  const { startLatitude, startLongitude, endLatitude, endLongitude } = session;
  return {
    ...((startLatitude ?? startLongitude) !== null && { kvt_startlatitude: null, kvt_startlongitude: null }),
    ...((endLatitude ?? endLongitude) !== null && { kvt_endlatitude: null, kvt_endlongitude: null }),
  };
}

function logMovedTimes(fields: SessionFields): void {
  log.note('startSession: ApplyScheduleUpdate moved session timing from scheduled to actual', {
    scheduledPeriodStart: fields.kvt_scheduledperiodstart,
    scheduledPeriodEnd: fields.kvt_scheduledperiodend,
    newPeriodStart: fields.kvt_periodstart,
    newPeriodEnd: fields.kvt_periodend ?? null,
  });
}
