// Choosing a new PIN: it is entered twice, and two different entries start over.
import { PIN_MISMATCH_MESSAGE } from '../../../components/fields/pinValue';

export interface PinEntry {
  /** The PIN of the first step; null in that step. */
  readonly first: string | null;
  /** The digits typed in the present step. */
  readonly value: string;
  readonly error: string | null;
}

export const EMPTY_PIN_ENTRY: PinEntry = { first: null, value: '', error: null };

export function failedPinEntry(error: string): PinEntry {
  return { ...EMPTY_PIN_ENTRY, error };
}

/** What a complete step leads to: the next entry, or the chosen PIN. */
export function submitPinEntry({ first, value }: PinEntry): { entry: PinEntry } | { chosen: string } {
  if (first === null) return { entry: { first: value, value: '', error: null } };
  return first === value ? { chosen: value } : { entry: failedPinEntry(PIN_MISMATCH_MESSAGE) };
}
