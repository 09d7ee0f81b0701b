// Where the device is, for visit verification and signatures. A refused permission can be told from a position that
// wasn't found, and no capture stays open longer than its time limit.

import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { appSuspensionTracker } from '../../../ground/platform/appSuspensionTracker';
import { singleFlight } from '../../../shared/calls/singleFlight';
import { type WebPosition, type WebPositionError, webGeolocation } from '../../../shims/web/Geolocation';

export const LOCATION_PERMISSION_DENIED_MESSAGE = 'Location permission not granted';

export interface DevicePosition {
  readonly latitude: number;
  readonly longitude: number;
  /** Metres */
  readonly accuracy: number;
  /** What found the position. */
  readonly source: string;
  /** Milliseconds since the epoch */
  readonly timestamp: number;
  readonly mocked: boolean;
}

export type LocationPermission = 'granted' | 'denied' | 'undetermined' | 'services_off';

export interface PositionRequest {
  /** Lets a device whose location services are off offer to turn them on; a desktop never asks. */
  readonly showLocationDialog?: boolean;
  /** Called with a coarse position when that is there before the precise one. */
  readonly onProvisionalFix?: (position: DevicePosition) => void;
}

const PERMISSION_DENIED_CODE = 1;
const TIMEOUT_CODE = 3;
const FIX_TIMEOUT_MS = 15_000;
const CAPTURE_TIMEOUT_MS = 45_000;

const log = logger.child('deviceLocationService');

class LocationError extends Error {
  override readonly name = 'LocationError';

  constructor(
    message: string,
    /** 1 permission denied, 2 position unavailable, 3 time-out */
    readonly code: number,
  ) {
    super(message);
  }
}

export function isLocationPermissionError(error: unknown): boolean {
  if (typeof error !== 'object' || error === null) return false;
  const { code, message } = error as { code?: unknown; message?: unknown };
  return code === PERMISSION_DENIED_CODE || message === LOCATION_PERMISSION_DENIED_MESSAGE;
}

/** Callers that come while the user is being asked share the question. */
const askForPermission = singleFlight(
  (): Promise<LocationPermission> => webGeolocation.requestAuthorization('whenInUse'),
);

export const deviceLocationService = {
  async requestPermission(): Promise<boolean> {
    return (await askForPermission()) === 'granted';
  },

  signaturePermission(): Promise<LocationPermission> {
    return askForPermission();
  },

  async getCurrentPosition({ onProvisionalFix }: PositionRequest = {}): Promise<DevicePosition> {
    if (!(await this.requestPermission())) throw refusedPermission();
    let isSettled = false;
    if (onProvisionalFix) {
      requestFix({ enableHighAccuracy: false }).then(
        (position) => {
          if (!isSettled) onProvisionalFix(position);
        },
        (error) => log.debug('no provisional position', error, BREADCRUMB_ONLY),
      );
    }
    try {
      return await withinCaptureTime(requestFix({ enableHighAccuracy: true }));
    } finally {
      isSettled = true;
    }
  },
};

function requestFix(accuracy: Pick<PositionOptions, 'enableHighAccuracy'>): Promise<DevicePosition> {
  const askedAt = Date.now();
  return new Promise((resolve, reject) => {
    webGeolocation.getCurrentPosition(
      (position) => {
        // No timer runs while the machine sleeps, and it may wake up somewhere else.
        if (Date.now() - askedAt > CAPTURE_TIMEOUT_MS) reject(missedFix(askedAt));
        else resolve(toDevicePosition(position));
      },
      (error) => reject(toLocationError(error)),
      { ...accuracy, timeout: FIX_TIMEOUT_MS, maximumAge: 0 },
    );
  });
}

/** The platform's own limit doesn't run while it asks the user. */
async function withinCaptureTime(fix: Promise<DevicePosition>): Promise<DevicePosition> {
  const startedAt = Date.now();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<never>((_resolve, reject) => {
    timer = setTimeout(() => reject(missedFix(startedAt)), CAPTURE_TIMEOUT_MS);
  });
  try {
    return await Promise.race([fix, limit]);
  } finally {
    clearTimeout(timer);
  }
}

function missedFix(askedAt: number): LocationError {
  const reason = appSuspensionTracker.wasSuspendedSince(askedAt)
    ? 'the app was backgrounded before a fix arrived'
    : `no fix within ${CAPTURE_TIMEOUT_MS}ms`;
  return new LocationError(`Failed to get location: ${reason}`, TIMEOUT_CODE);
}

function toDevicePosition({ coords, provider, timestamp, mocked }: WebPosition): DevicePosition {
  const { latitude, longitude, accuracy } = coords;
  return { latitude, longitude, accuracy, source: provider, timestamp, mocked };
}

/** A browser asks the user, and so tells of a refusal, only when a position is wanted. */
function toLocationError({ code, message }: WebPositionError): LocationError {
  if (code === PERMISSION_DENIED_CODE) return refusedPermission();
  return new LocationError(`Failed to get location: ${message}`, code);
}

const refusedPermission = () => new LocationError(LOCATION_PERMISSION_DENIED_MESSAGE, PERMISSION_DENIED_CODE);
