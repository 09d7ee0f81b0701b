// Decides which refresh token a saved token entry carries. Only a token of the same person is kept: an entry never
// inherits the refresh token of somebody else.
import { logger } from '../../../ground/logger/logger';
import { subClaimOf } from '../identity/tokenClaims';

/** The members of a token entry's body that matter here; the client stores more. */
export interface TokenBody {
  refresh_token?: string;
  access_token?: string;
  decodedToken?: { claims?: { sub?: string } };
  /** The person's subject, kept when the body itself doesn't show it any more. */
  brevan_vima_sub?: string;
}

const log = logger.child('Auth0SecureCache');

export function bodySubject(body: TokenBody | undefined): string | undefined {
  return body?.brevan_vima_sub ?? body?.decodedToken?.claims?.sub ?? subClaimOf(body?.access_token);
}

export function keepRefreshToken<Body extends TokenBody>(body: Body, previous: TokenBody | undefined): Body {
  const subject = bodySubject(body);
  const previousSubject = bodySubject(previous);
  if (body.refresh_token) {
    const isNameless = subject === undefined && previousSubject !== undefined;
    return isNameless ? { ...body, brevan_vima_sub: previousSubject } : body;
  }

  const isSamePerson = subject !== undefined && subject === previousSubject;
  if (previous?.refresh_token && isSamePerson) {
    log.warn(
      'preserved the stored refresh token across an RT-less save — token responses are arriving without refresh tokens (check tenant rotation / Allow Offline Access)',
    );
    return { ...body, refresh_token: previous.refresh_token };
  }
  log.warn(
    `token entry saved WITHOUT a refresh token — this session will require an interactive sign-in at access-token expiry${lostTokenNote(previous, subject, previousSubject)}`,
  );
  return body;
}

function lostTokenNote(previous: TokenBody | undefined, subject?: string, previousSubject?: string): string {
  if (!previous?.refresh_token) return '';
  return subject !== undefined && previousSubject !== undefined
    ? ' (a stored refresh token existed but belongs to a different identity)'
    : ' (a stored refresh token existed but identity could not be established)';
}
