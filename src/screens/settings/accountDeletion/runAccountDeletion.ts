// Deletes a person's sign-in on the platform, then their accounts on this device. It goes on only while nothing is left to
// send, and removes only what provably is that person's.
import { Alert } from 'react-native';
import { acquireBusyHold } from '../../../database/base/busyHolds';
import { accountDataKeptError } from '../../../database/custody/custodyErrors';
import { DELETED_OWNERSHIP_UNPROVEN_MESSAGE } from '../../../database/custody/custodyMessages';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { ask } from '../../../ground/platform/ask';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../../services/accounts/records/accountLists';
import { parkedCountHoldsWork } from '../../../services/accounts/records/parkedPendingCounts';
import { supportSessionId } from '../../../services/accounts/records/supportSession';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { syncService } from '../../../services/sync/syncService';
import type { AccountsActions } from '../../../stores/auth/AuthState';
import { checkUnsentChanges, parkedCounts } from './checkUnsentChanges';
import { deleteAccount } from './deleteAccount';
import { locateUnlistedAccount } from './locateUnlistedAccount';
import { readDeleteAuthorization } from './readDeleteAuthorization';

/**
 * 'blocked' and 'cancelled' end before the request, and 'failed' means that the request wasn't
 * confirmed. There is no status for data that stayed after a deletion: that case rejects.
 */
export type AccountDeletionStatus = 'blocked' | 'cancelled' | 'failed' | 'deleted';

export interface AccountDeletionActions {
  readonly signOutAccount: AccountsActions['signOutAccount'];
}

export const DELETE_ACCOUNT_TITLE = 'Delete Account';
export const NOT_DELETED_MESSAGE = 'Your account was not deleted. Please try again.';

const log = logger.child('DeleteAccountFlow');

/**
 * The possessive goes in as it is: "your" gives "Deletes your Brevan sign-in and its data on this
 * device."
 */
export function deleteAccountSublabel(possessive: string): string {
  return `Deletes ${possessive} Brevan sign-in and its data on this device. Anything that can't be removed is kept, and you're told what was kept.`;
}

/** Rejects only after the platform has deleted the account, with a text that says what stayed on the device. */
export async function runAccountDeletion(
  namedIdentity: string | null | undefined,
  { signOutAccount }: AccountDeletionActions,
): Promise<{ status: AccountDeletionStatus }> {
  // Read first, since both the identity and the token come from this one session. All later steps
  // use these two, not the name from the screen.
  const authorization = await readDeleteAuthorization();
  if (!authorization) {
    return blocked('Your session has expired. Please sign in again, then retry.');
  }
  const { identity, bearer } = authorization;
  const named = normalizeEmail(namedIdentity);
  // A missing or blank name skips this check, and the deletion then goes for the session's own
  // identity. A name that differs stops it, because the token would delete somebody other than the
  // screen says.
  if (named && named !== identity) {
    log.warn('runAccountDeletion: refusing — the live session is not the identity the screen named');
    return blocked(
      supportSessionId()
        ? `This device is signed in as ${identity} for a support session.`
        : `This device is currently signed in as ${identity}, not ${named}. Open Manage Environments and tap Switch back to ${named}, then try again.`,
    );
  }
  // Comes before the question, so that nobody is asked to confirm a deletion that would be refused
  // anyway.
  const verdict = await checkUnsentChanges(identity);
  if (verdict.refusal) return blocked(verdict.refusal.message, verdict.refusal.title);
  if (!(await confirmDeletion(identity, verdict.unverified))) return { status: 'cancelled' };

  // Taken after the consent, so it isn't held while the question is open. The finally block gives
  // it back on success, on failure and when the removal rejects.
  const releaseBusyHold = acquireBusyHold();
  try {
    // The inner try covers the request alone. An error from removeFromDevice must not end as
    // 'failed', since the account is already gone on the server by then; it goes on to the caller.
    try {
      await deleteAccount(bearer);
    } catch (error) {
      Alert.alert(DELETE_ACCOUNT_TITLE, errorMessage(error, NOT_DELETED_MESSAGE));
      return { status: 'failed' };
    }
    // Uses the rows found before the question, while their counts and the open account are looked
    // at again inside.
    await removeFromDevice(identity, verdict.rows, signOutAccount);
    return { status: 'deleted' };
  } finally {
    releaseBusyHold();
  }
}

/**
 * Chooses what to sign out in this order: the person's listed account if it is open, an open
 * account that is missing from the list but provably theirs, then one of their closed accounts. If
 * there is none of these, it throws and removes nothing.
 */
async function removeFromDevice(
  identity: string,
  rows: readonly DiscoveredAccount[],
  signOutAccount: AccountsActions['signOutAccount'],
): Promise<void> {
  // Compared with the account that is open now, which may be another than when the deletion began.
  const openRow = rows.find((row) => accountKeyOfEntry(row) === getAccountKey());
  // The person could go on working while the server deleted the account, and it may take no changes any more.
  const hasParkedWork = (await parkedCounts(rows)).some(({ count }) => parkedCountHoldsWork(count));
  if (openRow) {
    // A count of null is also not 0, so an unknown count asks for sending first. With parked work
    // the open count isn't read, as the answer is settled.
    const sendFirst = hasParkedWork || (await syncService.getPendingChangeCount()) !== 0;
    await signOutAccount(openRow, { serverAccountDeleted: true, sendFirst });
    return;
  }
  const unlisted = await locateUnlistedAccount(identity);
  // This account wasn't among the checked rows, so sending first is asked for without relying on a
  // count.
  if (unlisted) {
    await signOutAccount(unlisted, { serverAccountDeleted: true, sendFirst: true });
    return;
  }
  // At this point none of the rows is the open account, so the first one serves.
  const [anyRow] = rows;
  if (!anyRow) {
    log.warn(
      "runAccountDeletion: no stored row, and the open account is not provably this identity's — nothing on this device is removed",
    );
    // Rejects instead of returning 'deleted', so that the caller learns that data stayed on the
    // device.
    throw accountDataKeptError(DELETED_OWNERSHIP_UNPROVEN_MESSAGE);
  }
  // A row without an address would count as that of the person whose account is open.
  const account = { ...anyRow, authEmail: identity };
  // Only parked work matters here, because the account that is open isn't one of the person's
  // rows.
  await signOutAccount(account, { serverAccountDeleted: true, sendFirst: hasParkedWork });
}

function confirmDeletion(identity: string, unverified: readonly string[]): Promise<boolean> {
  // Stays empty when every count was known. Otherwise it names the accounts, and the decision is
  // left to the person.
  const doubt =
    unverified.length > 0
      ? `\n\nWe could not check for unsent changes in ${unverified.join(', ')} — open each one and let it sync first if you are unsure.`
      : '';
  return ask(
    'Delete Account?',
    `This permanently deletes the Brevan sign-in for ${identity} and removes its Vima data from this device. Some unsynced work may stay on this device. Session notes you have already synced stay with your organization. This cannot be undone.${doubt}`,
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: 'Delete Account', style: 'destructive', answer: true },
    ],
  );
}

/**
 * Shows the alert and returns at once, without waiting for it to be closed.
 */
function blocked(message: string, title = DELETE_ACCOUNT_TITLE): { status: 'blocked' } {
  Alert.alert(title, message);
  return { status: 'blocked' };
}
