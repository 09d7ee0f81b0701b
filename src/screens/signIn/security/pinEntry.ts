// Choosing a new PIN: it is entered twice, and two different entries start over.
import { PIN_MISMATCH_MESSAGE } from '../../../components/fields/pinValue';
import { SecuritySetupError } from '../../../stores/auth/SecuritySetupError';

export interface PinEntry {
  /** The PIN of the first step; null in that step. */
  readonly first: string | null;
  /** The digits typed in the present step. */
  readonly value: string;
  readonly error: string | null;
}

/** The store's word for: neither the device nor the server has a key for this account's data. */
export const NO_KEY_AVAILABLE = 'NO_KEY_AVAILABLE';
const NO_KEY_FOR_PIN_MESSAGE =
  'The key to your data isn’t available right now. Please sign in again, then retry setup.';

export const EMPTY_PIN_ENTRY: PinEntry = { first: null, value: '', error: null };

export function failedPinEntry(error: string): PinEntry {
  return { ...EMPTY_PIN_ENTRY, error };
}

/** What a complete step leads to: the next entry, or the chosen PIN. */
export function submitPinEntry({ first, value }: PinEntry): { entry: PinEntry } | { chosen: string } {
  if (first === null) return { entry: { first: value, value: '', error: null } };
  return first === value ? { chosen: value } : { entry: failedPinEntry(PIN_MISMATCH_MESSAGE) };
}

/** Why a PIN was not saved, for people: the words of the keystore or the database are for the log. */
export function pinFailureText(error: unknown, otherwise: string): string {
  if (error instanceof Error && error.message === NO_KEY_AVAILABLE) return NO_KEY_FOR_PIN_MESSAGE;
  return error instanceof SecuritySetupError ? error.message : otherwise;
}
