// Stores where a verified visit started. With its first place the visit gets its real times; later ones only correct the place.

import { getSessionTimingFeatureFlag } from '../../../queries/environmentVariables';
import {
  type EncounterAssignment,
  rewriteSession,
  type SessionFields,
} from '../../../queries/sessions/sessions';
import { isValidatingStatus } from '../../../shared/text/optionLabels';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { isSameRun, readDate } from '../editing/sessionPeriod';
import { wholeMinutesBetween } from '../editing/sessionTimes';
import type { DevicePosition } from '../location/deviceLocationService';
import { movedStartFields } from './movedStartFields';

export interface StartPlace {
  readonly sessionId: string;
  /** Of the run whose place it is; null when that isn't known. */
  readonly startedAt: Date | null;
  readonly position: Pick<DevicePosition, 'latitude' | 'longitude'>;
  /** Throws once the connection is closing or gone on which the place was asked for. */
  readonly beforeWrite: () => void;
}

/** For a session that starts after its scheduled end and has no length. */
const DEFAULT_MINUTES = 60;

/** False when the session was canceled or submitted meanwhile: nothing was written. */
export async function storeStartPlace({
  sessionId,
  startedAt,
  position,
  beforeWrite,
}: StartPlace): Promise<boolean> {
  const isTimingOn = await getSessionTimingFeatureFlag();
  const written = await rewriteSession(sessionId, (session) => {
    beforeWrite();
    if (!session) throw new Error('startSession: assignment row missing on re-read');
    if (!isSameRun(session, startedAt)) return null;
    const hasPlace = session.startLatitude !== null || session.startLongitude !== null;
    const isMoved = hasPlace || !startedAt || isTimingOn;
    const fields: SessionFields = {
      kvt_startlatitude: position.latitude || null,
      kvt_startlongitude: position.longitude || null,
      ...(!isMoved && realTimes(session, startedAt)),
    };
    if (isValidatingStatus(session.validationStatus)) fields.kvt_validationstatus = 'Pending';
    return { fields };
  });
  return written !== null;
}

/** A verified visit lasts as long as it really lasted, also when it has ended before its place was found. */
function realTimes(session: EncounterAssignment, startedAt: Date): SessionFields | null {
  // The end has moved the start already, and keeps the scheduled one.
  if (session.scheduledPeriodStart && readDate(session.periodStart)?.getTime() === startedAt.getTime())
    return null;
  const actualEnd = readDate(session.actualPeriodEnd);
  const periodEnd = readDate(session.periodEnd);
  const moved = movedStartFields(session, startedAt, DEFAULT_MINUTES);
  // An end from before the start is that of an earlier try.
  if (!actualEnd || !periodEnd || actualEnd < startedAt) return moved;
  if (actualEnd >= periodEnd && startedAt < periodEnd) return moved;
  return {
    ...moved,
    kvt_scheduledperiodend: session.periodEnd,
    kvt_periodend: toSqlUtcDateTime(actualEnd),
    kvt_duration: wholeMinutesBetween(startedAt, actualEnd),
  };
}
