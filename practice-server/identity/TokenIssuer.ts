// Issues and checks the tokens of the identity provider. Refresh tokens carry their own signature,
// so that people stay signed in when the server starts again.

import { createHash, createHmac, createPublicKey, randomUUID, timingSafeEqual } from 'node:crypto';
import { exportJWK, importPKCS8, type JWK, jwtVerify, SignJWT } from 'jose';
import type { PracticeClock } from '../store/PracticeClock';
import type { PracticeUser } from './users';

const KEY_ID = 'practice';
/**
 * Used both for the expiry inside the signed tokens and for the expires_in told to the client, so
 * that the two agree.
 */
const ACCESS_TOKEN_SECONDS = 3_600;

export interface Grant {
  user: PracticeUser;
  clientId: string;
  audience: string;
  scope: string;
  nonce?: string;
  /** The same for every token that one sign-in led to. */
  signInId: string;
}

interface PendingCode extends Grant {
  redirectUri: string;
  codeChallenge: string;
}

export interface Bearer {
  user: PracticeUser;
  signInId: string;
}

export class TokenIssuer {
  /** Error that the token endpoint answers to a refresh, or null. */
  refreshRefusal: string | null = null;
  /** Some providers name the person in the access token alone. */
  namesInAccessToken = false;
  /**
   * Held in memory, so a sign-in that is between its code and its tokens is lost when the server
   * stops.
   */
  private readonly codes = new Map<string, PendingCode>();
  /**
   * Each access token carries the number that was current when it was issued. Raising it from 0 to
   * 1 makes readAccessToken refuse every token with 0, while refresh tokens don't carry it and go
   * on working.
   */
  private accessGeneration = 0;

  constructor(
    private readonly privateKeyPem: string,
    private readonly users: readonly PracticeUser[],
    private readonly clock: PracticeClock,
    private readonly issuer: () => string,
  ) {}

  /**
   * The generation is left as it is: setting it back to 0 would make tokens count again that had
   * been expired on purpose.
   */
  reset(): void {
    this.refreshRefusal = null;
    this.namesInAccessToken = false;
    this.codes.clear();
  }

  expireAccessTokens(): void {
    this.accessGeneration += 1;
  }

  issueCode(grant: Omit<PendingCode, 'signInId'>): string {
    const code = randomUUID();
    // The id of the sign-in is made here and travels through the grant into the access and refresh
    // tokens, so it stays the same after a refresh.
    this.codes.set(code, { ...grant, signInId: randomUUID() });
    return code;
  }

  /** The grant of a code; a code works once, and only with the verifier and address it was made for. */
  redeemCode(code: string, codeVerifier: string, redirectUri: string): Grant | null {
    const pending = this.codes.get(code);
    // Deleted before anything is checked, so an attempt with a wrong verifier uses the code up
    // too.
    this.codes.delete(code);
    // The S256 method of PKCE: the hash of the verifier has to equal the challenge that came with
    // the sign-in. For an unknown code the comparison is with undefined and fails.
    const challenge = createHash('sha256').update(codeVerifier).digest('base64url');
    return pending?.codeChallenge === challenge && pending.redirectUri === redirectUri ? pending : null;
  }

  async tokensFor(grant: Grant): Promise<Record<string, unknown>> {
    const { user, clientId, audience, scope, nonce, signInId } = grant;
    const person = { email: user.email, email_verified: true, name: user.name };
    const isInAccess = this.namesInAccessToken;
    // The person's details go into the access token or into the identity token, not both.
    // Spreading false or undefined adds nothing.
    const access = { sid: signInId, generation: this.accessGeneration, scope, ...(isInAccess && person) };
    const identity = { ...(!isInAccess && person), ...(nonce && { nonce }) };
    return {
      access_token: await this.sign(user, audience, access),
      id_token: await this.sign(user, clientId, identity),
      refresh_token: this.refreshToken(grant),
      token_type: 'Bearer',
      expires_in: ACCESS_TOKEN_SECONDS,
      scope,
    };
  }

  readRefreshToken(token: string): Grant | null {
    const [content = '', signature = ''] = token.split('.');
    const expected = this.signContent(content);
    // timingSafeEqual throws on buffers of different length, so a signature that is too short or
    // missing has to be turned away first.
    if (expected.length !== signature.length) return null;
    if (!timingSafeEqual(Buffer.from(expected), Buffer.from(signature))) return null;
    // Parsed after the signature has matched, so the content is what refreshToken wrote. The token
    // names the user by sub alone, and the rest comes from the present list of users.
    const { sub, ...grant } = JSON.parse(Buffer.from(content, 'base64url').toString());
    const user = this.users.find((candidate) => candidate.sub === sub);
    return user ? { ...grant, user } : null;
  }

  /** Who an access token belongs to; null when it is foreign or has expired. */
  async readAccessToken(token: string): Promise<Bearer | null> {
    try {
      // The expiry is measured by the practice clock, the same one that sign uses. A failed check
      // throws, and the catch turns that into null.
      const { payload } = await jwtVerify(token, createPublicKey(this.privateKeyPem), {
        currentDate: new Date(this.clock.now()),
      });
      const user = this.users.find((candidate) => candidate.sub === payload.sub);
      if (!user || payload.generation !== this.accessGeneration) return null;
      return { user, signInId: String(payload.sid) };
    } catch {
      return null;
    }
  }

  async publicKeys(): Promise<{ keys: JWK[] }> {
    const key = await exportJWK(createPublicKey(this.privateKeyPem));
    // The kid is the one that sign puts into each token's header, by which a client finds the key
    // to check it with.
    return { keys: [{ ...key, kid: KEY_ID, alg: 'RS256', use: 'sig' }] };
  }

  private async sign(user: PracticeUser, audience: string, claims: Record<string, unknown>): Promise<string> {
    // The clock counts milliseconds and JWT times are whole seconds.
    const now = Math.floor(this.clock.now() / 1_000);
    return new SignJWT(claims)
      .setProtectedHeader({ alg: 'RS256', typ: 'JWT', kid: KEY_ID })
      .setSubject(user.sub)
      .setAudience(audience)
      .setIssuer(`${this.issuer()}/`)
      .setIssuedAt(now)
      .setExpirationTime(now + ACCESS_TOKEN_SECONDS)
      .sign(await importPKCS8(this.privateKeyPem, 'RS256'));
  }

  private refreshToken({ user, clientId, audience, scope, signInId }: Grant): string {
    // The nonce is left out, so an identity token that comes from a refresh has none.
    const content = JSON.stringify({ sub: user.sub, clientId, audience, scope, signInId });
    const encoded = Buffer.from(content).toString('base64url');
    return `${encoded}.${this.signContent(encoded)}`;
  }

  /**
   * The private key also serves as the secret of the HMAC. A server started with another key
   * refuses the refresh tokens issued before.
   */
  private signContent(content: string): string {
    return createHmac('sha256', this.privateKeyPem).update(content).digest('base64url');
  }
}
