// What the user reads when data was kept on the device: every text says that nothing was deleted or that what
// is left is kept. Texts only; imports nothing.

export const DB_UNOPENABLE_KEPT_MESSAGE =
  "Couldn't open your local data. Please try again — nothing has been deleted.";
/**
 * UnsyncedWorkKeptError carries this text when it is built with resetIncomplete, and the one above
 * in every other case. It must not claim that nothing was deleted, because part of the data may be
 * gone.
 */
export const RESET_INCOMPLETE_MESSAGE =
  "Your local data couldn't be fully reset. What's left of it is kept on this device. Please try again or contact support.";
/**
 * Two facts are kept apart here: the user's own data cannot be stored yet, and the other account's
 * data is still there.
 */
export const ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE =
  "Another account's unsynced data is kept in this browser, so your data can't be stored here yet. That account's data has not been deleted. Please contact support.";

/**
 * The sign-out itself succeeded, so the text says that first and only then what was left behind.
 */
export const SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE =
  "You're signed out, but this account's data on this device couldn't be fully removed. What's left of it is kept on this device. Please contact support.";
/**
 * The same outcome without a sign-out; the next text differs from it only in offering another try.
 */
export const REMOVAL_INCOMPLETE_MESSAGE =
  "This account's data on this device couldn't be fully removed. What's left of it is kept on this device. Please contact support.";
export const REMOVAL_INCOMPLETE_RETRY_MESSAGE =
  "This account's data on this device couldn't be fully removed. What's left of it is kept on this device. Please try again or contact support.";

/**
 * Unsynced work goes to the server at the next sign-in, so this text does not send the user to
 * support.
 */
export const SIGNED_OUT_COPY_NOT_SENT_MESSAGE =
  "You're signed out. A copy of this account's data couldn't be sent to Brevan support first, so it stayed on this device. Any unsynced work in it will be sent to the server the next time you sign in to this account.";
/**
 * "Couldn't be confirmed" leaves open that the copy did arrive, unlike the text above, which says
 * that it was not sent.
 */
export const SIGNED_OUT_OLD_COPY_UNCONFIRMED_MESSAGE =
  "You're signed out. A copy of old data on this device couldn't be confirmed at Brevan support, so it stayed on this device. It will be sent the next time you sign in to this account.";
/**
 * Sending the copy does not remove the old data, and the user is told both.
 */
export const SIGNED_OUT_OLD_COPY_SENT_MESSAGE =
  "You're signed out. A copy of old data on this device was sent to Brevan support, and the old data stayed on this device.";
/**
 * "May hold" also covers a database whose unsynced work could not be counted.
 */
export const SIGNED_OUT_UNSYNCED_KEPT_MESSAGE =
  "You're signed out. Data on this device that may hold changes that haven't synced is kept on this device. Please contact support.";
/**
 * Here the user can still act: opening the account and letting it sync may clear what blocks the
 * removal.
 */
export const UNSYNCED_DATA_KEPT_MESSAGE =
  "Data on this device that may hold changes that haven't synced is kept on this device. Open that account and let it sync, then try again, or contact support.";

/**
 * Only the accounts that could not be read are said to be kept; the text makes no promise about
 * the others. The same wording returns below without the sign-out, and again after an account
 * deletion.
 */
export const SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE =
  "You're signed out. Vima couldn't read the list of accounts saved on this device, so the data of the accounts it couldn't read is kept on this device. Please contact support to recover it.";
export const ACCOUNT_LIST_UNREADABLE_MESSAGE =
  "Vima couldn't read the list of accounts saved on this device, so the data of the accounts it couldn't read is kept on this device. Please contact support to recover it.";

export const ACCOUNT_DELETED_LIST_UNREADABLE_MESSAGE =
  "Your account was deleted. Vima couldn't read the list of accounts saved on this device, so the data of the accounts it couldn't read is kept on this device. Please contact support to recover it.";
/**
 * The account is gone even though its local data is not, so the text offers support and no second
 * try.
 */
export const ACCOUNT_DELETED_REMOVAL_INCOMPLETE_MESSAGE =
  "Your account was deleted, but its data on this device couldn't be fully removed. What's left of it is kept on this device. Please contact support.";
/**
 * Unlike the signed-out texts on copies, this one promises no later sending, as a deleted account
 * has no next sign-in.
 */
export const ACCOUNT_DELETED_COPY_UNCONFIRMED_MESSAGE =
  "Your account was deleted. A copy of its data on this device couldn't be confirmed at Brevan support first, so it stayed on this device. Please contact support.";
/**
 * The one text that says the device is still signed in: with ownership unproven, nothing at all
 * was removed.
 */
export const DELETED_OWNERSHIP_UNPROVEN_MESSAGE =
  "Your account was deleted, but Vima couldn't tell which data on this device belongs to it, so nothing was removed from this device and this device is still signed in. Please contact support.";
