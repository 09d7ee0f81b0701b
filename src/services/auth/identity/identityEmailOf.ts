import type { SessionCredentials } from '../credentials/SessionCredentials';
import { emailClaimOf } from './tokenClaims';

/** Who signed in, as the provider writes the address; empty when it names nobody. */
export function identityEmailOf(accessToken: string, credentials?: SessionCredentials | null): string {
  return (credentials?.email || emailClaimOf(accessToken) || '').trim();
}
