// Reads what JSON Web Tokens say about themselves. The signature isn't checked: these values choose screens and
// compare people on this device, and the servers verify the token itself. No reader ever fails.

type Claims = Record<string, unknown>;
type Token = string | null | undefined;

export interface EmailVerification {
  email?: string;
  /** True only when the provider says outright that the address isn't verified. */
  unverified: boolean;
  sub?: string;
}

export const emailClaimOf = (token: Token): string | undefined => textClaim(token, 'email');
export const subClaimOf = (token: Token): string | undefined => textClaim(token, 'sub');
/** In seconds since the epoch. */
export const issuedAtClaimOf = (token: Token): number | undefined => numberClaim(token, 'iat');
/** In seconds since the epoch. */
export const expiryClaimOf = (token: Token): number | undefined => numberClaim(token, 'exp');

export function jwtIsReadable(token: Token): boolean {
  return readClaims(token) !== null;
}

export function readEmailVerification(idToken: Token): EmailVerification {
  const email = emailClaimOf(idToken)?.trim();
  const sub = subClaimOf(idToken);
  return {
    ...(email && { email }),
    unverified: readClaims(idToken)?.email_verified === false,
    ...(sub !== undefined && { sub }),
  };
}

/** The provider's own password database; it sends these people their verification links itself. */
export function isPasswordIdentity(sub: string | null | undefined): boolean {
  return sub?.startsWith('auth0|') ?? false;
}

function textClaim(token: Token, name: string): string | undefined {
  const value = readClaims(token)?.[name];
  return typeof value === 'string' ? value : undefined;
}

function numberClaim(token: Token, name: string): number | undefined {
  const value = readClaims(token)?.[name];
  return typeof value === 'number' ? value : undefined;
}

function readClaims(token: Token): Claims | null {
  const payload = token?.split('.')[1];
  if (!payload) return null;
  try {
    const binary = atob(payload.replaceAll('-', '+').replaceAll('_', '/'));
    const bytes = Uint8Array.from(binary, (character) => character.charCodeAt(0));
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return typeof claims === 'object' && claims !== null ? (claims as Claims) : null;
  } catch {
    return null;
  }
}
