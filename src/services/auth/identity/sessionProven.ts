// Remembers for each account when the identity provider last stood by its session. The time never moves back.
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { SessionCredentials } from '../credentials/SessionCredentials';
import { issuedAtClaimOf } from './tokenClaims';

const preferenceKey = (accountKey: string) => `session_proven_at_${accountKey}`;

/** In milliseconds since the epoch; 0 when it was never proven. */
export function provenAt(accountKey: string): number {
  const time = Number(preferencesStorage.getString(preferenceKey(accountKey)));
  return Number.isFinite(time) && time > 0 ? time : 0;
}

export function recordSessionProven(accountKey: string, credentials: SessionCredentials): void {
  const issuedAt = issuedAtClaimOf(credentials.accessToken) ?? issuedAtClaimOf(credentials.idToken);
  if (issuedAt === undefined) return;
  const time = Math.min(issuedAt * 1000, Date.now());
  if (time > provenAt(accountKey)) preferencesStorage.setString(preferenceKey(accountKey), String(time));
}

export function forgetSessionProven(accountKey: string): void {
  preferencesStorage.remove(preferenceKey(accountKey));
}
