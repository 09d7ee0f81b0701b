import { subClaimOf } from '../identity/tokenClaims';

/** The tokens of one signed-in person. */
export interface SessionCredentials {
  accessToken: string;
  idToken?: string;
  /** Stays in the token cache of the identity provider's client; only stashes of other platforms carry it. */
  refreshToken?: string;
  email?: string;
  /** Expiry of the access token, in seconds since the epoch. */
  expiresAt?: number;
}

/** Who the credential belongs to, by the provider's own id of the person. */
export function credentialSubject(credentials: SessionCredentials): string | undefined {
  return subClaimOf(credentials.idToken) ?? subClaimOf(credentials.accessToken);
}

/** As `credentialSubject`, but first of all who the access token speaks for. */
export function bearerSubject(credentials: SessionCredentials): string | undefined {
  return subClaimOf(credentials.accessToken) ?? subClaimOf(credentials.idToken);
}
