// A sign-in that waits until the person has verified an e-mail address: how it is recognised, and what it says.

import { errorReporter } from '../../../ground/reporting/errorReporter';
import { NO_VERIFIED_EMAIL_MESSAGE, NoVerifiedEmailError } from '../../auth/discovery/envDiscoveryService';
import {
  openVerificationLinkMessage,
  verifyEmailMessage as unverifiedEmailMessage,
} from '../../auth/identity/emailVerificationTexts';
import { isPasswordIdentity, readEmailVerification } from '../../auth/identity/tokenClaims';
import type { VerifyEmailTarget } from '../accountStores';
import { maskAuthWords } from './signInFailures';

const VERIFY_EMAIL_WORDS =
  /verify\s+(your\s+)?email|email\s+(address\s+)?(is\s+)?not\s+verified|confirm\s+(your\s+)?(email|account)/i;

type Token = string | null | undefined;

export class VerifyEmailError extends Error {
  override readonly name = 'VerifyEmailError';

  constructor(readonly verifyEmailFor: VerifyEmailTarget) {
    super(verifyEmailMessage({ ...verifyEmailFor, email: null }));
  }
}

/** Errors that were reported; held weakly. */
const reported = new WeakSet<Error>();

const maskedEmail = ({ email }: VerifyEmailTarget) => (email ? maskAuthWords(email) : null);

export function verifyEmailMessage(target: VerifyEmailTarget, retryButton?: string): string {
  return unverifiedEmailMessage(maskedEmail(target), { justSignedUp: target.justSignedUp, retryButton });
}

export function verifyEmailInstruction(target: VerifyEmailTarget): string {
  return openVerificationLinkMessage(maskedEmail(target));
}

/** Whether the text is what a sign-in said about this target. */
export function isVerifyEmailMessage(
  text: string | null | undefined,
  target: VerifyEmailTarget | null | undefined,
): boolean {
  return Boolean(text && target && text.startsWith(verifyEmailMessage(target)));
}

/** For a sign-in that may open no environment. */
export function noEnvironmentMessage(
  idToken: Token,
  justSignedUp: boolean,
  retryButton?: string,
): { message: string; verifyEmailFor: VerifyEmailTarget | null } {
  const verifyEmailFor = unverifiedIdentityOf(idToken, justSignedUp);
  return {
    message: verifyEmailFor
      ? verifyEmailMessage(verifyEmailFor, retryButton)
      : 'No Brevan environment is associated with this account. Please contact your administrator.',
    verifyEmailFor,
  };
}

export function isNoVerifiedEmailError(error: unknown): boolean {
  return (
    error instanceof NoVerifiedEmailError ||
    (error instanceof Error && error.message === NO_VERIFIED_EMAIL_MESSAGE)
  );
}

/** Whose address has to be verified before a sign-in that failed so can succeed; null when that isn't the cause. */
export function verifyEmailTargetOf(
  error: unknown,
  idToken: Token,
  justSignedUp: boolean,
): VerifyEmailTarget | null {
  if (error instanceof VerifyEmailError) return error.verifyEmailFor;
  if (isNoVerifiedEmailError(error)) return unverifiedIdentityOf(idToken, justSignedUp);
  const { error_description: description, message } = (error ?? {}) as Record<string, unknown>;
  const saysSo = [description, message].some((text) => VERIFY_EMAIL_WORDS.test(String(text)));
  return saysSo ? { email: null, justSignedUp } : null;
}

/** Reports such an error once, with the kind of identity that caused it. */
export function reportNoVerifiedEmail(error: unknown, callSite: string, idToken: Token): void {
  if (!(error instanceof Error) || !isNoVerifiedEmailError(error) || reported.has(error)) return;
  reported.add(error);
  errorReporter.captureLog('info', 'auth.no_verified_email', {
    call_site: callSite,
    identity_provider: readEmailVerification(idToken).sub?.split('|')[0] || 'unknown',
  });
}

/** Only the provider's own password identities wait for a link; other providers confirm addresses themselves. */
function unverifiedIdentityOf(idToken: Token, justSignedUp: boolean): VerifyEmailTarget | null {
  const { email, unverified, sub } = readEmailVerification(idToken);
  return unverified && isPasswordIdentity(sub) ? { email: email ?? null, justSignedUp } : null;
}
