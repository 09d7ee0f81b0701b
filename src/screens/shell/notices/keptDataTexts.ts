// What the user reads about a database that could not be opened and was kept, and when the ways out of it are offered.
import {
  ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE,
  DB_UNOPENABLE_KEPT_MESSAGE,
  RESET_INCOMPLETE_MESSAGE,
} from '../../../database/custody/custodyMessages';

export const SIGN_OUT_LABEL = 'Sign out';
export const KEPT_DATA_SEND_LABEL = 'Send to support';
export const KEPT_DATA_START_OVER_LABEL = 'Start over';
export const KEPT_DATA_SENDING_TEXT = 'Sending a copy to Brevan support…';

/**
 * Apart from 'idle' and 'busy', these values are the outcomes of a send. 'busy' has one fixed
 * text, while 'idle' depends on whether a start over failed before.
 */
export type KeptDataStatus = 'idle' | 'busy' | 'sent' | 'no-database' | 'held-open' | 'failed';

/**
 * Fallback for an outcome that has no entry in the table below, which includes 'failed'.
 */
const SEND_FAILED_TEXT =
  "Couldn't send a copy to support. Please try again; if it keeps failing, contact Brevan support. Nothing has been deleted.";

const SEND_OUTCOME_TEXTS: Readonly<Record<string, string>> = {
  sent: 'A copy was sent to Brevan support. Nothing has been deleted.',
  'no-database':
    'No data from this account was found on this device to send. Nothing has been deleted. Please contact Brevan support.',
  'held-open':
    'The data on this device is still in use. Close Vima and open it again, then try again. Nothing has been deleted.',
};

/** After a start over that stopped part-way nobody can say that nothing was deleted. */
const TEXTS_AFTER_FAILED_START_OVER: Readonly<Partial<Record<KeptDataStatus, string | null>>> = {
  idle: null,
  failed:
    "Couldn't send a copy to support, so nothing more was deleted. What's left of your data is kept on this device. Please try again.",
  'held-open':
    "The data on this device is still in use. Close Vima and open it again, then try again. What's left of it is kept on this device.",
  'no-database': 'No data from this account was found on this device to send. Please contact Brevan support.',
};

/**
 * Shared by the whole module, so the message set last counts for everyone who asks, until it is
 * replaced or set to null.
 */
let lastKeptDataSignOutError: string | null = null;

export function setLastKeptDataSignOutError(message: string | null): void {
  lastKeptDataSignOutError = message;
}

/**
 * Looks for the message inside the text, so a longer error that quotes it counts too. Anything
 * that isn't a string gives false.
 */
export function isKeptDatabaseMessage(text: unknown): boolean {
  return typeof text === 'string' && text.includes(DB_UNOPENABLE_KEPT_MESSAGE);
}

/** Whether the text speaks of kept data that only a sign-out leads away from. */
export function showsKeptDataSignOut(text: unknown): boolean {
  // The fixed messages must match exactly here, unlike in isKeptDatabaseMessage. The truth check
  // on the stored error is needed because null === null would otherwise make a missing text count
  // as a match.
  return (
    text === DB_UNOPENABLE_KEPT_MESSAGE ||
    text === RESET_INCOMPLETE_MESSAGE ||
    text === ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE ||
    (Boolean(lastKeptDataSignOutError) && text === lastKeptDataSignOutError)
  );
}

/**
 * Takes any string, so an outcome this module doesn't know reads as a failed send.
 */
export function keptDataSendOutcomeText(outcome: string): string {
  return SEND_OUTCOME_TEXTS[outcome] ?? SEND_FAILED_TEXT;
}

export function keptDataStatusText(status: KeptDataStatus, hasStartOverFailed: boolean): string | null {
  if (status === 'busy') return KEPT_DATA_SENDING_TEXT;
  // The table is partial: a status without an entry gives undefined and goes on to the usual
  // texts.
  const afterFailure = hasStartOverFailed ? TEXTS_AFTER_FAILED_START_OVER[status] : undefined;
  // Compares with undefined and not by truth, because null is an answer of its own. After a failed
  // start over, 'idle' returns null and so shows no offer text, while 'failed' returns the
  // sentence about what is left.
  if (afterFailure !== undefined) return afterFailure;
  if (status === 'idle') {
    return 'You can send a copy to Brevan support so they can help recover your unsynced work.';
  }
  return keptDataSendOutcomeText(status);
}
