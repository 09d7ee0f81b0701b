// What the account operations tell the user. Texts only; those about kept data stand with the database's custody.

export const PIN_LOCKOUT_ALERT = {
  title: 'Too many attempts',
  message: "You've entered an incorrect PIN 5 times.\n\nPlease sign in with your email and password.",
} as const;

/**
 * This text and the ones below that say nothing was deleted are true only after an outcome that
 * left the local database in place. A path that removes a copy needs another text.
 */
export const DB_PIN_NEEDS_ONLINE_MESSAGE =
  'Connect to the internet once to unlock. Nothing on this device has been deleted.';
/**
 * Says that the PIN was never checked, so it must not stand for a wrong PIN. It sends the person
 * to the password because trying the PIN again cannot renew an expired sign-in.
 */
export const DB_PIN_SIGN_IN_AGAIN_MESSAGE =
  "Your sign-in has expired, so your PIN couldn't be checked. Please sign in with your password. Nothing on this device has been deleted.";
/**
 * Tells of the same expiry without a word about a PIN, so it also reads correctly where none was
 * typed.
 */
export const SIGN_IN_EXPIRED_NOTHING_DELETED_MESSAGE =
  'Your sign-in has expired. Please sign in with your password. Nothing on this device has been deleted.';
/**
 * Asks for another try instead of a password, so it suits only a failure that may pass by itself.
 */
export const DB_PIN_CHECK_UNAVAILABLE_MESSAGE =
  "Your PIN couldn't be checked right now. Please try again. Nothing on this device has been deleted.";

export const DB_UNOPENABLE_OFFLINE_MESSAGE =
  "Couldn't open your local data. Connect to the internet and try again — nothing has been deleted.";
export const DB_OPEN_TIMEOUT_USE_PASSWORD_MESSAGE =
  "Your local data couldn't be opened last time. Please sign in with your email and password — nothing has been deleted.";
/**
 * Leaves open whether the PIN was wrong, since an open that timed out gives no verdict on the key.
 */
export const DB_PIN_OPEN_TIMEOUT_MESSAGE =
  "Couldn't open your local data with that PIN. Check it and try again — nothing has been deleted.";
/**
 * The word "still" presupposes an earlier failed try, and the way out offered is the password, no
 * longer the PIN.
 */
export const DB_OPEN_TIMEOUTS_SIGN_IN_MESSAGE =
  "Your local data still couldn't be opened with your PIN. Please sign in with your email and password — nothing has been deleted.";
export const DB_SLOTS_UNREADABLE_MESSAGE =
  "Couldn't read your local data on this device. Please try again — nothing has been deleted.";

export const ACCOUNT_NOT_SET_UP_MESSAGE =
  "Your account isn't fully set up on this server yet. Please contact your Brevan administrator.";

export const UNVERIFIABLE_IDENTITY_MESSAGE =
  'We could not confirm which account you signed in as. Please sign in again.';
export const UNREADABLE_DEVICE_MESSAGE =
  'We could not check which accounts are on this device. Please try again. If this keeps happening, contact Brevan support.';
/**
 * Says that an account was removed without naming it, so it holds whichever account of the device
 * was wiped.
 */
export const WIPED_DURING_SIGN_IN_MESSAGE =
  'Your organization removed an account from this device while you were signing in. Please sign in again.';
/**
 * Keep the warning about reinstalling when this is reworded: it tells the person that unsynced
 * work would be lost that way.
 */
export const PUT_AWAY_IDENTITY_MESSAGE =
  'This device is set up for a different account that has been put away. Signing in as that account brings it back. If you cannot reach that person, contact Brevan support — do not reinstall the app, which would erase work that has not synced yet.';

export const SIGN_OUT_SCOPE_UNREAD_MESSAGE =
  "Sign out didn't complete — Vima couldn't read the accounts on this device, so nothing has been deleted. Please try again.";
/**
 * Promises both that nothing changed and that nothing was discarded, so it holds only where the
 * refusal comes before the first change.
 */
export const DISCARD_REFUSED_MESSAGE =
  "Your unsynced changes couldn't be uploaded, so nothing was changed and nothing was discarded. Try again once they can be uploaded.";

/** Nothing secret may be stored then, a session least of all. */
export const KEYSTORE_UNREACHABLE_MESSAGE =
  'The keystore of this computer is locked or missing, so your sign-in could not be kept safe. Unlock it, then try again.';
