// Reads the errors with which a database did not open.
import type { OpenFailureMarkers } from '../../../database/base/openFailures';

export interface OpenErrorMarkers extends OpenFailureMarkers {
  brevanResetIncomplete?: boolean;
  brevanSupportCopyUnsent?: boolean;
}

/** The failure's code, or the fallback where it has none. */
export function openFailureOf(error: unknown): string | undefined;
export function openFailureOf(error: unknown, fallback: string): string;
export function openFailureOf(error: unknown, fallback?: string): string | undefined {
  return openMarkersOf(error).brevanOpenFailure ?? fallback;
}

export function openMarkersOf(error: unknown): OpenErrorMarkers {
  return typeof error === 'object' && error !== null ? error : {};
}

export const isDatabaseKeyMismatch = (message: string): boolean => message.includes('DATABASE_KEY_MISMATCH');
