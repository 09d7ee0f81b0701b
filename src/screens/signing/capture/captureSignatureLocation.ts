// Finds out where a signature is drawn, and says how far the answer can be trusted. A signature never waits for it, and
// never fails because of it.
import { Platform } from 'react-native';
import {
  type DevicePosition,
  deviceLocationService,
  isLocationPermissionError,
} from '../../../services/sessions/location/deviceLocationService';
import type {
  SignatureLocationCapture,
  SignatureLocationStatus,
} from '../../../services/sync/push/signatures/captureContext';

/**
 * Asks for the location permission's state, then for one position, and turns each outcome into a
 * status, with coordinates only when there is a usable place. Failures become statuses too, so the
 * caller needs no error handling. The caller owns this object and can read `asking` while the
 * promise is still pending.
 */
export interface LocationCapture {
  /** When the first stroke ended, in ms since the epoch. */
  readonly startedAt: number;
  /** Until the location permission is granted. */
  asking: boolean;
}

const MAX_FIX_AGE_MS = 120_000;
const POSITION_UNAVAILABLE_CODE = 2;
const TIMEOUT_CODE = 3;

/** Never rejects. */
export async function captureSignatureLocation(capture: LocationCapture): Promise<SignatureLocationCapture> {
  // A failed query counts as undetermined and so ends as 'permission_not_requested'.
  const permission = await deviceLocationService.signaturePermission().catch(() => 'undetermined' as const);
  if (permission === 'services_off') return { status: 'services_off' };
  if (permission === 'denied') return { status: 'permission_denied' };
  if (permission !== 'granted') return { status: 'permission_not_requested' };
  // Set before the position is requested, so that a caller who can't wait can tell a missing
  // permission from a slow position.
  capture.asking = false;
  try {
    const position = await deviceLocationService.getCurrentPosition({ showLocationDialog: false });
    return gradePosition(position, capture.startedAt);
  } catch (error) {
    return { status: gradeFailure(error) };
  }
}

function gradePosition(position: DevicePosition, startedAt: number): SignatureLocationCapture {
  const { latitude, longitude, accuracy, timestamp, mocked } = position;
  // Only both zeros together are refused; latitude 0 alone is a real place on the equator.
  const isPlace =
    Number.isFinite(latitude) && Number.isFinite(longitude) && !(latitude === 0 && longitude === 0);
  if (!isPlace) return { status: 'unavailable' };
  const hasTime = Number.isFinite(timestamp);
  // Measured from the stroke, not from now: a fix exactly 120,000 ms older still counts as
  // captured, one of 120,001 ms is stale.
  const isStale = hasTime && timestamp < startedAt - MAX_FIX_AGE_MS;
  // Mocked wins over stale, and both keep their coordinates.
  return {
    status: mocked ? 'mock_location' : isStale ? 'stale' : 'captured',
    latitude,
    longitude,
    ...(Number.isFinite(accuracy) && accuracy >= 0 && { accuracyMeters: accuracy }),
    ...(hasTime && { capturedOn: new Date(timestamp).toISOString() }),
    ...(mocked && { mocked }),
  };
}

function gradeFailure(error: unknown): SignatureLocationStatus {
  if (isLocationPermissionError(error)) return 'permission_denied';
  // `Object` turns null or undefined into an empty object, so reading `code` can't throw and the
  // result is 'unavailable'.
  const { code } = Object(error) as { code?: unknown };
  if (code === POSITION_UNAVAILABLE_CODE && Platform.OS === 'web') return 'unsupported_platform';
  return code === TIMEOUT_CODE ? 'timeout' : 'unavailable';
}
