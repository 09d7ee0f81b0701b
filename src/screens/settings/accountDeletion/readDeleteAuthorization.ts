// Whose sign-in this device can delete: only the person's whose session it holds, and only with that session's token.

import { logger } from '../../../ground/logger/logger';
import { normalizeEmail } from '../../../services/auth/identity/normalizeEmail';
import { auth0Service } from '../../../services/auth/provider/auth0Service';

export interface DeleteAuthorization {
  /** Normalised e-mail. */
  readonly identity: string;
  readonly bearer: string;
}

const log = logger.child('DeleteAccountFlow');

export async function readDeleteAuthorization(): Promise<DeleteAuthorization | null> {
  const session = await auth0Service.getSessionCredentials();
  const identity = normalizeEmail(session?.email);
  if (session?.accessToken && identity) return { identity, bearer: session.accessToken };
  log.warn(
    session
      ? 'readDeleteAuthorization: live session carries no email claim — cannot prove the delete target'
      : 'readDeleteAuthorization: no readable session',
  );
  return null;
}
