// Stands between a sign-out or disconnect and unsynced work: it pushes what it can, and asks the user about the rest. Every
// refusal comes before anything is deleted.

import { logger } from '../../../ground/logger/logger';
import { Auth0ReauthRequiredError } from '../../auth/identity/identityErrors';
import { syncService } from '../../sync/syncService';
import { DISCARD_REFUSED_MESSAGE } from '../opening/accountMessages';
import type { ParkedCount } from '../records/parkedPendingCounts';
import { mayWrite } from '../records/whoIsHere';
import { isAuthFailure, isAuthStatusError } from '../signIn/signInFailures';
import { listParkedWork, type NamedAccount, type ParkedWork } from './cleanProofs';
import { showDroppedDataNoticesBeforeTeardown } from './droppedDataNotices';
import { hasOpenDataToLose } from './hasLocalDataToLose';
import {
  confirmSignOutWithParkedChanges,
  confirmTeardownAfterFailedPush,
  type LeavingMode,
  offlineTeardownMessage,
} from './leavingDialogs';

/**
 * Stems without a closing full stop: refuseWithoutConnection continues them with ". Try again when
 * you are online." or, through offlineTeardownMessage, with ", and this computer reports no
 * network connection."
 */
const OFFLINE_REASONS: Record<LeavingMode, string> = {
  signOut: "Can't Sign Out — You have changes that must be synced before signing out",
  disconnect: "Can't Disconnect — You have changes that must be synced before disconnecting",
};
/**
 * For a push that was begun and failed, where OFFLINE_REASONS is for one that was not tried. These
 * have no full stop either, for the same reason.
 */
const NOT_COMPLETED_REASONS: Record<LeavingMode, string> = {
  signOut: "Sign out didn't complete — your latest changes couldn't be synced",
  disconnect: "Disconnect didn't complete — your latest changes couldn't be synced",
};
/**
 * For the log alone. The buttons take their text from leaveButton in leavingDialogs, so a new
 * wording has to be changed in both places.
 */
const TEARDOWN_NAMES: Record<LeavingMode, string> = {
  signOut: 'Sign Out Anyway',
  disconnect: 'Disconnect Anyway',
};

/**
 * Without options the guard asks instead of refusing, and the question has no button for signing
 * in again.
 */
export interface GuardOptions {
  /** Receives every parked count that was read. */
  parkedRead?: Map<string, ParkedCount>;
  /** With it, the user may choose to sign in again instead. */
  requireReauthentication?: () => void;
  /** Refuses instead of asking when unsynced work would be lost or left. */
  refuseDiscard?: boolean;
}

const log = logger.child('AuthStore');

/** True: go on. False: the user stopped it. Rejects with the reason for a refusal. */
export async function guardTeardownPush(
  site: string,
  accounts: readonly NamedAccount[] = [],
  mode: LeavingMode = 'signOut',
  options: GuardOptions = {},
): Promise<boolean> {
  // An empty text means that no other account holds anything; the steps below test it as a yes or
  // no.
  const heldList = bulletList(await listParkedWork(accounts, options.parkedRead));
  await refuseWithoutConnection(site, heldList, mode);
  // Comes before the push, so sync was not paused yet and needs no resume.
  if (options.refuseDiscard && heldList) refuse(DISCARD_REFUSED_MESSAGE + othersBlock(heldList));

  // Only the others' may hold work while the open account has no database, or a support session only reads it.
  const failure = mayWrite() && (await hasOpenDataToLose()) ? await pushEverything() : null;
  // A failed push has its own question, which names the other accounts too. Without a failure only
  // a list that isn't empty is asked about: no failure and '' go on without any dialog.
  const isConfirmed = failure
    ? await decideAfterFailedPush(site, failure.error, heldList, mode, options)
    : !heldList || (await confirmSignOutWithParkedChanges(heldList));
  // The push left sync paused, and the account stays open.
  if (!isConfirmed) {
    resumeSync();
    return false;
  }
  await showDroppedDataNoticesBeforeTeardown(true, accounts, mode);
  return true;
}

/**
 * Returns quietly when nothing waits to be sent or the link works. Otherwise it throws before a
 * push is tried.
 */
async function refuseWithoutConnection(site: string, heldList: string, mode: LeavingMode): Promise<void> {
  const pending = mayWrite() ? await syncService.getPendingChangeCount() : 0;
  // An unknown count is no reason to refuse: it is taken as 0 here, and the push finds out.
  if (pending === null) {
    log.note(`${site}: pending-change count unavailable — deferring to the pre-logout push`);
  }
  const hasPending = (pending ?? 0) > 0;
  if (!hasPending && !heldList) return;
  const isOnline = syncService.getIsOnline();
  // Asked only when online, so a device that is offline always gets the plain "Try again when you
  // are online" text below.
  const linkDown = isOnline ? await syncService.linkReadsDown() : false;
  if (isOnline && !linkDown) return;
  const reason = OFFLINE_REASONS[mode];
  refuse(
    linkDown === 'down' && syncService.getIsReachable()
      ? offlineTeardownMessage(reason, hasPending, heldList)
      : `${reason}. Try again when you are online.${othersBlock(heldList)}`,
  );
}

/** Leaves sync paused. */
async function pushEverything(): Promise<{ error: unknown } | null> {
  try {
    await syncService.syncBeforeLogout();
    return null;
  } catch (error) {
    // Wrapped, so that even a thrown null or undefined counts as a failure; a bare null means that
    // the push went through.
    return { error };
  }
}

/**
 * True lets the teardown go on, false stops it, and a refusal throws. Sync is paused on entry:
 * whatever throws here must resume it first, as the caller resumes only after a false.
 */
async function decideAfterFailedPush(
  site: string,
  error: unknown,
  heldList: string,
  mode: LeavingMode,
  { requireReauthentication, refuseDiscard }: GuardOptions,
): Promise<boolean> {
  // Checked afresh, as the connection may have been lost during the push.
  const isOnline = await syncService.refreshConnectivity();
  const linkDown = isOnline ? await syncService.linkReadsDown() : false;
  const isUsable = isOnline && !linkDown;
  // The first two errors count as a sign-in problem even without a connection. What isAuthFailure
  // recognises counts only on a working link.
  const isSignInProblem =
    error instanceof Auth0ReauthRequiredError ||
    isAuthStatusError(error) ||
    (isUsable && isAuthFailure(error));

  if (isSignInProblem) {
    // Only a count of exactly 0 passes: null, an unreadable queue, goes on to the question.
    if (!heldList && (await syncService.getPendingChangeCount()) === 0) {
      log.note(`${site}: pre-logout sync failed with expired session, queue empty — continuing`);
      return true;
    }
  } else if (!isUsable) {
    // Here null only changes the wording of the refusal, which comes either way.
    const hasPending = ((await syncService.getPendingChangeCount()) ?? 0) > 0;
    const reason = NOT_COMPLETED_REASONS[mode];
    resumeSync();
    refuse(
      linkDown === 'down'
        ? offlineTeardownMessage(reason, hasPending, heldList)
        : `${reason}. Please reconnect and try again.${othersBlock(heldList)}`,
    );
  }
  // The other accounts need no mention: with refuseDiscard a list that isn't empty was already
  // refused before the push.
  if (refuseDiscard) {
    resumeSync();
    refuse(DISCARD_REFUSED_MESSAGE);
  }

  // The dialog drops the offer again when the mode is a disconnect.
  const offerReauth = isSignInProblem && requireReauthentication !== undefined;
  const decision = await confirmTeardownAfterFailedPush(heldList, mode, { offerReauth });
  if (decision === 'reauth') {
    resumeSync();
    requireReauthentication?.();
    return false;
  }
  // The caller resumes sync after this false.
  if (decision === 'cancel') return false;
  log.warn(`${site}: the user chose "${TEARDOWN_NAMES[mode]}" despite the failed push`, error);
  return true;
}

/** For an account that stays open after all: the push before a teardown leaves sync paused. */
export function resumeSync(): void {
  syncService.resume();
  syncService.startPeriodicSync();
}

/**
 * The message is meant for the user: logout puts it into the auth state as it is.
 */
function refuse(message: string): never {
  throw new Error(message);
}

/**
 * Starts with a blank line, so that it can be joined straight to a finished sentence; an empty
 * list adds nothing.
 */
function othersBlock(heldList: string): string {
  return heldList ? `\n\nOther accounts on this device are also holding changes:\n${heldList}` : '';
}

/**
 * A label "North" with a count of 1 gives "• North — 1 unsynced change".
 */
function bulletList(held: readonly ParkedWork[]): string {
  return held.map(({ label, count }) => `• ${label} — ${describeCount(count)}`).join('\n');
}

/**
 * A parked count that isn't a number still gets a line, so that a doubt is shown and not passed
 * over.
 */
function describeCount(count: ParkedWork['count']): string {
  if (typeof count !== 'number') return 'unsynced changes could not be checked';
  return `${count} unsynced ${count === 1 ? 'change' : 'changes'}`;
}
