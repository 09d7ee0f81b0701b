// Adds the place where a verified visit started, after the session has started on the device. Never rejects: whatever goes
// wrong, the start that is already written stays.
import { acquireBusyHold } from '../../../database/base/busyHolds';
import { databaseService } from '../../../database/databaseService';
import type { RecordFields } from '../../../database/queue/recordedWrites';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import type { EncounterAssignment } from '../../../queries/sessions/sessions';
import { isValidatingStatus } from '../../../shared/text/optionLabels';
import { toSqlUtcDateTime } from '../../../shared/time/dates';
import { syncService } from '../../sync/syncService';
import { changePeriodInOrder, readDate } from '../editing/sessionPeriod';
import { wholeMinutesBetween } from '../editing/sessionTimes';
import type { Session } from '../list/Session';
import {
  type DevicePosition,
  deviceLocationService,
  isLocationPermissionError,
} from '../location/deviceLocationService';
import { movedStartFields } from './movedStartFields';
import type { SessionStart } from './writeSessionStart';

export interface StartLocationCallbacks {
  onStartLocationCaptured?(position: DevicePosition, options: { readonly provisional: boolean }): void;
  onStartGpsCaptureFailed?(): void;
  /** Whether the clinician has confirmed the provisional position: then it is kept. */
  isStartLocationConfirmed?(): boolean;
}

export interface StartLocationRequest extends Omit<SessionStart, 'newEnd'> {
  readonly sessionId: string;
  readonly callbacks: StartLocationCallbacks;
  /** Throws once the connection that the session was started on is closing or gone. */
  readonly beforeWrite: () => void;
  /** Told what was written. */
  onWritten(change: Partial<Session>): void;
}

/** For a session that starts after its scheduled end and has no length. */
const DEFAULT_MINUTES = 60;

const log = logger.child('SessionsStore');

/** Whether the place of the start can be captured: asks the user when the visit is to be verified. */
export async function askForStartLocation(sessionId: string): Promise<boolean> {
  if (!featureFlagService.isEnabled('enableGeoLocation')) return false;
  if ((await databaseService.isEvvSession(sessionId)) === false) return false;
  try {
    return await deviceLocationService.requestPermission();
  } catch (error) {
    log.warn('startSession pre-flight permission request failed:', error);
    return false;
  }
}

export async function captureStartLocation(request: StartLocationRequest): Promise<void> {
  const release = acquireBusyHold();
  const capture = new StartCapture(request);
  try {
    await capture.run();
  } finally {
    release();
  }
}

class StartCapture {
  private provisional: DevicePosition | null = null;
  private provisionalWrite: Promise<void> = Promise.resolve();

  constructor(private readonly request: StartLocationRequest) {}

  async run(): Promise<void> {
    const { callbacks } = this.request;
    try {
      const position = await deviceLocationService.getCurrentPosition({
        onProvisionalFix: (fix) => this.takeProvisional(fix),
      });
      // The last write is the one that stays.
      await this.provisionalWrite;
      const isProvisionalKept = this.provisional !== null && callbacks.isStartLocationConfirmed?.() === true;
      await changePeriodInOrder(() => this.writeFinal(isProvisionalKept ? null : position));
      if (isProvisionalKept) return;
      if (isKnownPlace(position)) this.reportCaptured(position, false);
      else this.reportFailed();
    } catch (error) {
      if (isLocationPermissionError(error)) {
        log.note('startSession: no start location, permission refused');
      } else {
        log.warn('startSession background EVV coordinate write failed:', error);
      }
      if (this.provisional) this.reportCaptured(this.provisional, false);
      else this.reportFailed();
    }
    await this.provisionalWrite;
  }

  private takeProvisional(fix: DevicePosition): void {
    if (!isKnownPlace(fix)) return;
    this.provisional = fix;
    this.provisionalWrite = this.writeProvisional(fix);
    this.reportCaptured(fix, true);
  }

  private async writeProvisional(fix: DevicePosition): Promise<void> {
    try {
      await this.write(coordinateFields(fix));
      this.request.onWritten(shownCoordinates(fix));
    } catch (error) {
      log.warn('startSession: provisional coordinate write failed', error);
    }
  }

  /** Without a position, only the times are written. */
  private async writeFinal(position: DevicePosition | null): Promise<void> {
    const { sessionId, startedAt, isTimingOn, onWritten } = this.request;
    const session = await databaseService.getAssignmentById(sessionId);
    if (!session) throw new Error('startSession: assignment row missing on re-read');
    const timing = isTimingOn ? null : realTimes(session, startedAt);
    const fields: RecordFields = {
      kvt_actualperiodstart: toSqlUtcDateTime(startedAt),
      ...(position && coordinateFields(position)),
      ...timing?.fields,
    };
    if (isValidatingStatus(session.validationStatus)) fields.kvt_validationstatus = 'Pending';
    await this.write(fields);
    onWritten({
      ...(timing && { startDate: startedAt.toISOString() }),
      ...(timing?.newEnd && { endDate: timing.newEnd.toISOString() }),
      ...(position && shownCoordinates(position)),
    });
    log.info('Start GPS persisted');
  }

  private async write(fields: RecordFields): Promise<void> {
    const { sessionId, beforeWrite } = this.request;
    await databaseService.updateEncounterAssignment(sessionId, fields, beforeWrite);
    syncService.pushAfterMutation();
  }

  private reportCaptured(position: DevicePosition, provisional: boolean): void {
    try {
      this.request.callbacks.onStartLocationCaptured?.(position, { provisional });
    } catch (error) {
      log.warn('startSession: onStartLocationCaptured callback failed', error);
    }
  }

  private reportFailed(): void {
    try {
      this.request.callbacks.onStartGpsCaptureFailed?.();
    } catch (error) {
      log.warn('startSession: onStartGpsCaptureFailed callback failed', error);
    }
  }
}

/** A verified visit lasts as long as it really lasted, also when it has ended before its place was found. */
function realTimes(session: EncounterAssignment, startedAt: Date) {
  const actualEnd = readDate(session.actualPeriodEnd);
  const periodEnd = readDate(session.periodEnd);
  const moved = movedStartFields(session, startedAt, DEFAULT_MINUTES);
  // An end from before the start is that of an earlier try.
  if (!actualEnd || !periodEnd || actualEnd < startedAt) return moved;
  if (actualEnd >= periodEnd && startedAt < periodEnd) return moved;
  return {
    fields: {
      ...moved.fields,
      kvt_scheduledperiodend: session.periodEnd,
      kvt_periodend: toSqlUtcDateTime(actualEnd),
      kvt_duration: wholeMinutesBetween(startedAt, actualEnd),
    },
    newEnd: actualEnd,
  };
}

/** A position of exactly 0 means that none was found. */
const isKnownPlace = ({ latitude, longitude }: DevicePosition): boolean => latitude !== 0 && longitude !== 0;

const coordinateFields = ({ latitude, longitude }: DevicePosition): RecordFields => ({
  kvt_startlatitude: latitude || null,
  kvt_startlongitude: longitude || null,
});

const shownCoordinates = ({ latitude, longitude }: DevicePosition): Partial<Session> => ({
  startLatitude: latitude || null,
  startLongitude: longitude || null,
});
