import { practiceUsers } from '../../practice-server/identity/users';
import { subClaimOf } from '../../src/services/auth/identity/tokenClaims';

const USERS = practiceUsers('practice.example');

/** E-mail address of the person for whom an access token speaks; it names them by their subject only. */
export function holderOfToken(token: string | null | undefined): string | undefined {
  const subject = subClaimOf(token);
  return USERS.find(({ sub }) => sub === subject)?.email;
}
