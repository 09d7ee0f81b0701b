// Where and on which device a caregiver signed: kept as JSON with the signature, and sent with its record.

export interface SignatureLocation {
  /** How the capture of the place went: "captured", "permission_denied", "timeout", … */
  readonly status: string;
  readonly latitude?: number;
  readonly longitude?: number;
  readonly accuracyMeters?: number;
  /** ISO-8601 */
  readonly capturedOn?: string;
  readonly mocked?: true;
}

export interface SignatureDevice {
  readonly appVersion: string;
  readonly platform: string;
  readonly osVersion: string | null;
  readonly deviceId: string | null;
  readonly networkType: string;
}

export interface CaptureContext {
  readonly location: SignatureLocation;
  readonly device: SignatureDevice;
}

export function encodeCaptureContext({ location, device }: CaptureContext): string {
  return JSON.stringify({ location, device });
}

/** Null for text that is not a capture context. */
export function parseCaptureContext(text: string | null | undefined): CaptureContext | null {
  if (!text) return null;
  try {
    const { location, device } = Object(JSON.parse(text));
    const isValid = isRecord(location) && typeof location.status === 'string' && isRecord(device);
    return isValid ? ({ location, device } as unknown as CaptureContext) : null;
  } catch {
    return null;
  }
}

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);
