// Whose sign-in this device can delete: only the person's whose session it holds, and only with that session's token.

import { logger } from '../../../ground/logger/logger';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { emailClaimOf } from '../../../services/auth/identity/tokenClaims';
import { auth0Service } from '../../../services/auth/provider/auth0Service';

export interface DeleteAuthorization {
  /** Normalised e-mail. */
  readonly identity: string;
  readonly bearer: string;
}

const log = logger.child('DeleteAccountFlow');

export async function readDeleteAuthorization(): Promise<DeleteAuthorization | null> {
  const session = await auth0Service.getSessionCredentials();
  // The present address: accounts may be filed under an earlier one, which is perhaps somebody else's by now.
  const identity = normalizeEmail(emailClaimOf(session?.idToken) ?? session?.email);
  if (session?.accessToken && identity) return { identity, bearer: session.accessToken };
  log.warn(
    session
      ? 'readDeleteAuthorization: live session carries no email claim — cannot prove the delete target'
      : 'readDeleteAuthorization: no readable session',
  );
  return null;
}
