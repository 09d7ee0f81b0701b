/*
 * Asks for permission to locate a session's start, then finds the position, stores it and tells
 * the caller. A provisional fix may arrive while the final position is awaited; it is stored and
 * reported at once. The final position then replaces it, unless the clinician has confirmed the
 * provisional one. Errors during the capture are logged and end in a callback, while a session
 * that no longer accepts the write ends it without a further one.
 */
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { isEvvSession } from '../../../queries/sessions/evvSessions';
import {
  type DevicePosition,
  deviceLocationService,
  isLocationPermissionError,
} from '../location/deviceLocationService';
import { runLocationCapture } from '../location/locationCaptures';
import { storeStartPlace } from './storeStartPlace';

export interface StartLocationCallbacks {
  onStartLocationCaptured?(position: DevicePosition, options: { readonly provisional: boolean }): void;
  onStartGpsCaptureFailed?(): void;
  /** Whether the clinician has confirmed the provisional position: then it is kept. */
  isStartLocationConfirmed?(): boolean;
}

export interface StartLocationRequest {
  readonly sessionId: string;
  readonly startedAt: Date;
  readonly callbacks: StartLocationCallbacks;
  /** Throws once the connection that the session was started on is closing or gone. */
  readonly beforeWrite: () => void;
  /** The stored session has changed. */
  onWritten(): void;
}

const log = logger.child('SessionsStore');

/** Whether the place of the start can be captured: asks the user when the visit is to be verified. */
export async function askForStartLocation(sessionId: string): Promise<boolean> {
  if (!featureFlagService.isEnabled('enableGeoLocation')) return false;
  // Only a definite `false` stops here; any other answer goes on to the permission request.
  if ((await isEvvSession(sessionId)) === false) return false;
  try {
    return await deviceLocationService.requestPermission();
  } catch (error) {
    log.warn('startSession pre-flight permission request failed:', error);
    return false;
  }
}

export const captureStartLocation = (request: StartLocationRequest): Promise<void> =>
  runLocationCapture(request.sessionId, () => new StartCapture(request).run());

class StartCapture {
  private provisional: DevicePosition | null = null;
  /**
   * Already resolved, so that `run` can await it even when no provisional fix came.
   */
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
      // Asked only now, so a confirmation given while the final position was being sought still
      // counts. Without a provisional fix this is null and the final position is written.
      const confirmed = callbacks.isStartLocationConfirmed?.() ? this.provisional : null;
      const isWritten = await this.write(confirmed ?? position);
      // A confirmed position was already reported when it arrived.
      if (confirmed || !isWritten) return;
      if (isKnownPlace(position)) this.reportCaptured(position, false);
      else this.reportFailed();
    } catch (error) {
      if (isLocationPermissionError(error)) {
        log.note('startSession: no start location, permission refused');
      } else {
        log.warn('startSession background EVV coordinate write failed:', error);
      }
      // When the search fails after a provisional fix, that fix is reported again, now as the
      // final one.
      if (this.provisional) this.reportCaptured(this.provisional, false);
      else this.reportFailed();
    }
    // After an error the provisional write may still be under way; the capture must not end before
    // it.
    await this.provisionalWrite;
  }

  private takeProvisional(fix: DevicePosition): void {
    if (!isKnownPlace(fix)) return;
    this.provisional = fix;
    this.provisionalWrite = this.writeProvisional(fix);
    this.reportCaptured(fix, true);
  }

  /**
   * Catches its own errors, so awaiting this write can't keep the final position from being
   * stored.
   */
  private async writeProvisional(fix: DevicePosition): Promise<void> {
    try {
      await this.write(fix);
    } catch (error) {
      log.warn('startSession: provisional coordinate write failed', error);
    }
  }

  private async write(position: DevicePosition): Promise<boolean> {
    const { sessionId, startedAt, beforeWrite, onWritten } = this.request;
    const isWritten = await storeStartPlace({ sessionId, startedAt, position, beforeWrite });
    if (isWritten) onWritten();
    return isWritten;
  }

  /**
   * An error in the caller's callback stops here. Otherwise `run` would take it for a failed
   * capture and report a second time.
   */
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

/** A position of exactly 0 means that none was found. */
const isKnownPlace = ({ latitude, longitude }: DevicePosition): boolean => latitude !== 0 && longitude !== 0;
