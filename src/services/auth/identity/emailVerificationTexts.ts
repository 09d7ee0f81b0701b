// What the person reads when the identity provider hasn't confirmed an e-mail address yet: at sign-in, in the sync
// status, and around the control that sends the link again.

export const checkEmailTitle = 'Check your email';
/**
 * Title that goes with verifyEmailMessage's wording; the sync banner below has its own, because
 * there the person is already signed in.
 */
export const verifyEmailTitle = 'Verify your email';
export const keepSyncingBannerTitle = 'Verify your email to keep syncing';
export const resendEmailLabel = 'Resend email';

/**
 * The compiler doesn't ask for a new case in resendOutcomeMessage when a value is added here: its
 * default branch would show the failure text for it.
 */
export type ResendOutcome = 'sent' | 'alreadyVerified' | 'rateLimited' | 'failed';

type Email = string | null | undefined;

const CHECK_JUNK = 'Can’t find the email? Check Junk or Spam.';
/**
 * Contains CHECK_JUNK already, so a message appends one of the two, never both.
 */
const CHECK_JUNK_OR_SUPPORT = `${CHECK_JUNK} Link expired? Brevan support can send you a new one.`;

/**
 * A sentence fragment, without capital or full stop. Null, undefined and an empty string all give
 * the wording without an address.
 */
const sentEmail = (email: Email) => (email ? `the email we sent to ${email}` : 'the email we sent you');

export function openVerificationLinkMessage(email?: Email, button = 'Sign In'): string {
  return `Open ${sentEmail(email)} and tap the link inside. Then come back here and tap ${button}.`;
}

/**
 * The second argument can be left out altogether. A missing retryButton is passed on as undefined,
 * which lets the default "Sign In" of openVerificationLinkMessage apply; an empty string would
 * not.
 */
export function verifyEmailMessage(
  email?: Email,
  { justSignedUp, retryButton }: { justSignedUp?: boolean; retryButton?: string } = {},
): string {
  const opening = justSignedUp
    ? 'You’re signed up! One last step:'
    : 'Your email address isn’t verified yet.';
  return `${opening} ${openVerificationLinkMessage(email, retryButton)} ${CHECK_JUNK_OR_SUPPORT}`;
}

export function verifiedEmailForSyncMessage(
  email?: Email,
  { resendShown }: { resendShown?: boolean } = {},
): string {
  // Where the resend control is on screen, the sentence that sends people to support for a new
  // link is left out.
  return (
    `Brevan now needs a verified email address to sync. Your work on this device is safe, and you don’t need to sign in again. Open ${sentEmail(email)}, tap the link inside, then tap Sync now. ` +
    (resendShown ? CHECK_JUNK : CHECK_JUNK_OR_SUPPORT)
  );
}

/** Nobody gets a link for a work or school sign-in. */
export function workSignInUnconfirmedMessage(email?: Email): string {
  return `Brevan now needs a verified email address to sync, and your Microsoft work or school sign-in hasn’t confirmed ${email || 'yours'} yet. Your work on this device is safe, and you don’t need to sign in again. Contact Brevan support to get it confirmed, then tap Sync now.`;
}

export function resendOutcomeMessage(outcome: ResendOutcome, email?: Email): string {
  switch (outcome) {
    case 'sent':
      return `We sent a new link to ${email || 'your inbox'}. Open it, then tap Sync now.`;
    case 'alreadyVerified':
      return 'Your email is verified. Tap Sync now.';
    case 'rateLimited':
      return 'Please wait a few minutes before asking again.';
    // Takes 'failed'.
    default:
      return 'Couldn’t send the email. Contact Brevan support for a new link.';
  }
}
