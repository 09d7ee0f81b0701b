// Where and on which device a caregiver signed: kept as JSON with the signature, and sent with its record.
import { isFields, parseJsonFields } from '../../../../shared/text/parseJson';

/** How the capture of the place went. */
export type SignatureLocationStatus =
  | 'captured'
  /** The position was older than the signature. */
  | 'stale'
  | 'mock_location'
  | 'unavailable'
  | 'services_off'
  /** Also while the user is still being asked. */
  | 'permission_not_requested'
  | 'permission_denied'
  | 'unsupported_platform'
  | 'timeout';

export interface SignatureLocationCapture {
  readonly status: SignatureLocationStatus;
  readonly latitude?: number;
  readonly longitude?: number;
  readonly accuracyMeters?: number;
  /** ISO-8601 */
  readonly capturedOn?: string;
  readonly mocked?: true;
}

export interface SignatureDeviceInfo {
  readonly appVersion: string;
  readonly platform: string;
  readonly osVersion: string | null;
  readonly deviceId: string | null;
  readonly networkType: 'none' | 'wifi' | 'cellular' | 'unknown';
}

export interface SignatureCaptureContext {
  readonly location: SignatureLocationCapture;
  readonly device: SignatureDeviceInfo;
}

export function encodeCaptureContext({ location, device }: SignatureCaptureContext): string {
  return JSON.stringify({ location, device });
}

/** Null for text that is not a capture context. */
export function parseCaptureContext(text: string | null | undefined): SignatureCaptureContext | null {
  const { location, device } = parseJsonFields(text) ?? {};
  const isValid = isFields(location) && typeof location.status === 'string' && isFields(device);
  return isValid ? ({ location, device } as unknown as SignatureCaptureContext) : null;
}
