// Adds the place where a verified visit ended, after the session has ended on the device. Never rejects: whatever goes
// wrong, the end that is already written stays.

import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { inTransaction } from '../../../queries/queuedWrites';
import { rewriteSession, type SessionFields } from '../../../queries/sessions/sessions';
import { isValidatingStatus } from '../../../shared/text/optionLabels';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { actualEnd, isSameRun } from '../editing/sessionPeriod';
import {
  deviceLocationService,
  isLocationPermissionError,
  LOCATION_PERMISSION_DENIED_MESSAGE,
} from '../location/deviceLocationService';
import { runLocationCapture } from '../location/locationCaptures';
import { pushEndedSessionQueue } from '../submit/pushSessionQueue';

/**
 * Each callback is optional and goes through `tell`, so one that throws is logged and can't hold
 * back the next one or undo the stored end.
 */
export interface EndSessionCallbacks {
  onActualEndTimeUpdated?(iso: string): void;
  onEndGpsCaptureFailed?(): void;
  onValidationStatusReset?(status: string): void;
}

/**
 * `startedAt` names the run of the session that has ended. The wait for a position can be long, so
 * `writeEnd` compares it with the stored row before it writes.
 */
export interface EndedSession {
  readonly sessionId: string;
  readonly endedAt: Date;
  /** Null for a session that was never started on a device. */
  readonly startedAt: Date | null;
  readonly isEvv: boolean;
  readonly isSameDay: boolean;
  readonly isGeoLocationOn: boolean;
  readonly isPermissionRefused: boolean;
  /** Throws once the connection that the session was ended on is closing or gone. */
  readonly beforeWrite: () => void;
  readonly callbacks: EndSessionCallbacks;
}

interface Outcome {
  readonly outcome: 'acquired' | 'failed' | 'skipped';
  readonly reason?: string;
  readonly gpsDurationMs?: number;
}

const log = logger.child('EndSessionService');

export async function captureEndGeoLocationInBackground(ended: EndedSession): Promise<void> {
  let outcome: Outcome;
  try {
    const reason = skipReason(ended);
    outcome = reason
      ? { outcome: 'skipped', reason }
      : await runLocationCapture(ended.sessionId, () => capture(ended));
  } catch (error) {
    log.warn('captureEndGeoLocationInBackground failed:', error);
    outcome = { outcome: 'failed', reason: 'unexpected_error' };
  }
  analyticsService.track('gps_captured', { action: 'session_end', ...outcome });
}

/**
 * The first reason that applies wins: with location switched off, a session that is no verified
 * visit either counts as geolocation_disabled. Null lets the capture go ahead.
 */
function skipReason({ isGeoLocationOn, isEvv, isSameDay }: EndedSession): string | null {
  if (!isGeoLocationOn) return 'geolocation_disabled';
  if (!isEvv) return 'not_evv';
  return isSameDay ? null : 'different_day';
}

async function capture(ended: EndedSession): Promise<Outcome> {
  const startedAt = Date.now();
  const coordinates = await locate(ended);
  // Taken before the write, so the duration covers the wait for a position alone, also when none
  // was found.
  const gpsDurationMs = Date.now() - startedAt;
  return writeEnd(ended, coordinates, gpsDurationMs);
}

async function writeEnd(
  ended: EndedSession,
  coordinates: SessionFields | null,
  gpsDurationMs: number,
): Promise<Outcome> {
  const { sessionId, endedAt, callbacks } = ended;
  // Tells apart the two ways of writing nothing: it stays when there is no row, and becomes
  // session_closed when a row exists but belongs to another run.
  let reason = 'assignment_missing';
  const written = await rewriteSession(
    sessionId,
    (session) => {
      // Called inside the rewrite, because the connection may have gone while the position was
      // awaited. A throw here means that no fields are handed over.
      ended.beforeWrite();
      if (session) reason = 'session_closed';
      if (!session || !isSameRun(session, ended.startedAt)) return null;
      const realEnd = actualEnd(session, endedAt);
      const fields: SessionFields = {
        kvt_actualperiodend: realEnd && toSqlUtcDateTime(realEnd),
        ...coordinates,
      };
      // Goes into the same write as the new end, and only when this field was written does the
      // caller hear of the reset.
      if (isValidatingStatus(session.validationStatus)) fields.kvt_validationstatus = 'Pending';
      return { fields };
    },
    inTransaction,
  );
  if (!written) return { outcome: 'skipped', reason };
  // Not awaited: the callbacks and the outcome don't depend on when the push is done.
  void pushEndedSessionQueue(sessionId);

  if (written.fields.kvt_validationstatus) tell(() => callbacks.onValidationStatusReset?.('Pending'));
  tell(() => callbacks.onActualEndTimeUpdated?.(endedAt.toISOString()));
  log.info(
    `End session processed for assignment ${sessionId} (GPS ${coordinates ? 'captured' : 'unavailable'})`,
  );
  // The outcome speaks of the place alone: without coordinates it is failed, although the end time
  // has been written.
  return coordinates
    ? { outcome: 'acquired', gpsDurationMs }
    : { outcome: 'failed', reason: 'gps_unavailable', gpsDurationMs };
}

async function locate({ isPermissionRefused, callbacks }: EndedSession): Promise<SessionFields | null> {
  try {
    // Thrown into the catch below, so that a refusal known beforehand asks for no position and
    // still reaches `onEndGpsCaptureFailed`.
    if (isPermissionRefused) throw new Error(LOCATION_PERMISSION_DENIED_MESSAGE);
    const { latitude, longitude } = await deviceLocationService.getCurrentPosition();
    return { kvt_endlatitude: latitude || null, kvt_endlongitude: longitude || null };
  } catch (error) {
    if (isLocationPermissionError(error)) {
      log.note('captureEndGeoLocationInBackground: no end location, permission refused');
    } else {
      log.warn('captureEndGeoLocationInBackground: GPS failed', error);
    }
    tell(() => callbacks.onEndGpsCaptureFailed?.());
    // Spreading null adds no fields, so `writeEnd` still stores the end time and leaves the
    // coordinates as they are.
    return null;
  }
}

function tell(callback: () => void): void {
  try {
    callback();
  } catch (error) {
    log.warn('a callback of the session end failed', error);
  }
}
