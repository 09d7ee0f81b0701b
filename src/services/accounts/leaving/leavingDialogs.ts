// What a sign-out or disconnect asks before unsynced changes would be left or lost, and the texts around it. A list of
// accounts comes as text, one account a line.

import { ask, type Choice } from '../../../ground/platform/ask';
import { DROPPED_CLINICAL_DATA_MESSAGE } from '../../sync/status/droppedClinicalData';

/**
 * Picks the wording and the button text; most of the dialogs take a sign-out when none is given.
 */
export type LeavingMode = 'signOut' | 'disconnect';
/**
 * 'reauth' can come back only when the dialog offered that button.
 */
export type LeavingDecision = 'cancel' | 'reauth' | 'teardown';

/**
 * Null, undefined and an empty text all mean that there is nobody to name, as the dialogs only
 * test whether there is text.
 */
type AccountLines = string | null | undefined;

export const NOTHING_CHANGED_SUFFIX = 'Nothing on this device was changed.';
export const NEAR_DUPLICATE_ACCOUNT_MESSAGE = `An account with an almost identical email address is already on this device, so this one cannot be added here. ${NOTHING_CHANGED_SUFFIX} Please contact Brevan support.`;

/**
 * The tests answer dialogs by these texts, and guardTeardownPush repeats them for its log.
 */
const leaveButton = (mode: LeavingMode) => (mode === 'disconnect' ? 'Disconnect Anyway' : 'Sign Out Anyway');

/**
 * Shared by all dialogs here and read when each one opens. logout sets it when the app is locked
 * and clears it once the sign-out has ended, also after a failure.
 */
let isLeavingAtLock = false;

/** A sign-out that was begun on the lock asks its questions there. */
export function setLeavingAtLock(isAtLock: boolean): void {
  isLeavingAtLock = isAtLock;
}

/**
 * Every question here goes through this, so that none begun on the lock is asked without
 * `overLock`. It resolves to the `answer` of the chosen button.
 */
const askLeaving = <Answer>(title: string, message: string, choices: readonly Choice<Answer>[]) =>
  ask(title, message, choices, { overLock: isLeavingAtLock });

/**
 * Asks about the open account's changes, and names the other accounts when there are any. The
 * caller acts on the decision; nothing is changed here.
 */
export function confirmTeardownAfterFailedPush(
  otherAccounts?: AccountLines,
  mode: LeavingMode = 'signOut',
  { offerReauth = false }: { offerReauth?: boolean } = {},
): Promise<LeavingDecision> {
  // A disconnect never offers to sign in again, whatever the caller passes. The extra paragraph
  // and the extra button both hang on this one value, so they appear together.
  const offersReauth = offerReauth && mode === 'signOut';
  const paragraphs = [
    mode === 'signOut'
      ? 'Your local changes could not be synced to the server. If you sign out now, a copy of these changes goes to Brevan support first; if it cannot be sent, they stay on this device.'
      : 'Your local changes could not be synced to the server. If you disconnect now, these changes will be lost.',
  ];
  // These accounts are in no danger, and the text says so: their data stays.
  if (otherAccounts) {
    paragraphs.push(
      `Other accounts on this device also have changes that were never synced. Their data stays on this device and syncs the next time you open each account:\n${otherAccounts}`,
    );
  }
  if (offersReauth) {
    paragraphs.push(
      'Signing in again keeps your changes on this device so they can sync once you are back in.',
    );
  }
  return askLeaving<LeavingDecision>("Can't Sync Changes", paragraphs.join('\n\n'), [
    { text: 'Cancel', style: 'cancel', answer: 'cancel' },
    ...(offersReauth ? [{ text: 'Sign In Again', answer: 'reauth' as const }] : []),
    { text: leaveButton(mode), style: 'destructive', answer: 'teardown' },
  ]);
}

/**
 * For when the open account has no failed push and only others hold changes. The list must not be
 * empty, or the text would have a gap after its colon. True means go on.
 */
export function confirmSignOutWithParkedChanges(otherAccounts: string): Promise<boolean> {
  return askLeaving(
    'Unsynced Changes on Other Accounts',
    `Signing out deletes the downloaded data on this device, except for these accounts, which have changes that have not reached the server yet:\n${otherAccounts}\n\nA copy of their data can't be sent to Brevan support first, so it stays on this device and syncs the next time you sign in to each account. To leave nothing on this device, cancel, switch to each account and let it sync first.`,
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: leaveButton('signOut'), style: 'destructive', answer: true },
    ],
  );
}

/**
 * A count of 1 gives "1 session note is", 3 gives "3 session notes are". The sign-out doesn't ask
 * at 0.
 */
export function confirmDropUnfinishedNotes(count: number): Promise<boolean> {
  const notes = count === 1 ? '1 session note is' : `${count} session notes are`;
  return askLeaving(
    'Unfinished Session Notes',
    `${notes} not finished yet. Signing out deletes what was typed, except in accounts whose data stays on this device.`,
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: leaveButton('signOut'), style: 'destructive', answer: true },
    ],
  );
}

/**
 * Confirming removes nothing of this account: it leaves, and its data stays until it is opened
 * again. The verb follows the count: "1 change in North has", "2 changes in North have".
 */
export function confirmKeepUnsyncedAccount(
  label: string,
  count: number,
  mode: LeavingMode = 'signOut',
): Promise<boolean> {
  const changes = count === 1 ? '1 change' : `${count} changes`;
  const leaving = mode === 'disconnect' ? 'disconnecting' : 'signing out';
  return askLeaving(
    'Unsynced Changes',
    `${changes} in ${label} ${count === 1 ? 'has' : 'have'} not reached the server yet. A copy of that data can't be sent to Brevan support first, so ${leaving} keeps it on this device, and it syncs the next time you open ${label}.\n\nTo remove it from this device, cancel, switch to ${label} and let it sync first.`,
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: leaveButton(mode), style: 'destructive', answer: true },
    ],
  );
}

/**
 * A notice with a single button: there is nothing to decide, and the promise only tells that it
 * was closed. A caller may put its own first paragraph in place of the default message.
 */
export function showSessionDataNotAccepted(
  accounts?: AccountLines,
  mode: LeavingMode = 'signOut',
  message: string = DROPPED_CLINICAL_DATA_MESSAGE,
): Promise<void> {
  const leaving = mode === 'disconnect' ? 'Disconnecting' : 'Signing out';
  const paragraphs = [
    message,
    ...(accounts ? [`This applies to:\n${accounts}`] : []),
    `${leaving} removes this notice from this device along with that account's data. Data that stays on this device keeps its notice.`,
  ];
  return askLeaving('Session Data Not Accepted', paragraphs.join('\n\n'), [
    { text: 'OK', answer: undefined },
  ]);
}

/**
 * True for "Continue". The text promises that unsynced work is kept, so whoever acts on the answer
 * has to keep it.
 */
export function confirmSignInAsDifferentUser(): Promise<boolean> {
  return askLeaving(
    'Sign in as a different user?',
    'Your other accounts will be signed out and removed from this list. Anything on them that has not synced is kept on this device and comes back when you sign in to them again.',
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: 'Continue', style: 'destructive', answer: true },
    ],
  );
}

/** Why nobody can leave while the device has no connection, and what helps. */
export function offlineTeardownMessage(
  reason: string,
  hasPendingChanges: boolean,
  otherAccounts?: AccountLines,
): string {
  // Goes on in the middle of the sentence, so `reason` must come without a full stop.
  let message = `${reason}, and this computer reports no network connection.`;
  // Each cause brings its own advice, and with both the two stand one after the other.
  if (hasPendingChanges) message += ' Use Sync now in Settings, then try again.';
  if (otherAccounts) {
    message += `\n\nOther accounts on this device are also holding changes:\n${otherAccounts}\n\nOpen each one so it can sync, then try again.`;
  }
  // The general advice is added only when no other was given: with no pending changes and no
  // accounts the text ends "reports no network connection. Try again in a moment."
  return hasPendingChanges || otherAccounts ? message : `${message} Try again in a moment.`;
}
