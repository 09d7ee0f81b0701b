// What the identity provider's client is asked for. A request that a clear of the session overtakes ends in vain.
import type { Auth0Client, PopupConfigOptions } from '@auth0/auth0-spa-js';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { storedRefreshTokens } from '../credentials/credentialProbes';
import type { SessionCredentials } from '../credentials/SessionCredentials';
import { filedAddressOf } from '../identity/filedAddress';
import { AccessTokenUnavailableError, Auth0TransientError } from '../identity/identityErrors';
import { expiryClaimOf, subClaimOf } from '../identity/tokenClaims';
import { type ClearSnapshot, guardedOperation } from './clearFence';

const POPUP_TIMEOUT_SECONDS = 300;

const EXPLAINED_FAILURES: readonly [words: RegExp, explanation: string][] = [
  [
    /unable to open a popup/i,
    'Sign-in window could not open. Please restart the app and try again — if it keeps happening, contact support.',
  ],
  [/^timeout$/i, 'The sign-in took longer than five minutes. Please try again.'],
  // A token that was issued just now is out of date, or not valid yet.
  [/\((exp|nbf)\) claim/i, 'The clock of this device is wrong. Set it, then sign in again.'],
  // The provider has answered this sign-in before, and the answer was lost.
  [/^invalid_grant$/, 'The connection was interrupted while you signed in. Please sign in again.'],
  // No answer, or the page of a network in its place.
  [
    /^Failed to fetch$|^signal is aborted|^Timeout when executing|\bJSON\b/,
    'Unable to reach the server. Please check your internet connection and try again.',
  ],
];

export interface ProviderSignInOptions {
  loginHint?: string;
  signUp?: boolean;
  /** False signs in aside: nothing is stored, and the credential slot keeps its holder. */
  persist?: boolean;
}

/** The provider may still know somebody, who isn't there any more: it always asks for the credentials. */
export function authorizationParams({ loginHint, signUp }: ProviderSignInOptions) {
  return {
    prompt: 'login' as const,
    ...(loginHint && !signUp && { login_hint: loginHint }),
    ...(signUp && { screen_hint: 'signup' }),
  };
}

export async function signInWithPopup(
  client: Auth0Client,
  options: ProviderSignInOptions,
  snapshot: ClearSnapshot,
) {
  const parameters = { authorizationParams: authorizationParams(options) };
  // The client adds the window that it opens.
  const config: PopupConfigOptions = { timeoutInSeconds: POPUP_TIMEOUT_SECONDS };
  // A press on the application's window has hidden it.
  const showAgain = () => config.popup?.focus();
  const end = new AbortController();
  await guardedOperation(snapshot, async () => {
    window.addEventListener('click', showAgain, { capture: true, signal: end.signal });
    try {
      await client.loginWithPopup(parameters, config);
    } catch (error) {
      // Nobody listens to its window any more: whoever goes on there would sign in to nothing.
      (error as { popup?: Pick<Window, 'close'> }).popup?.close();
      throw error;
    } finally {
      end.abort();
    }
  });
}

/** The refresh token that the provider refused, and its answer. Sent again and again it would pass for a stolen one. */
let refused: { token: string; answer: unknown } | null = null;

export async function obtainToken(client: Auth0Client, snapshot: ClearSnapshot, cacheMode: 'on' | 'off') {
  const request = (mode: 'on' | 'off' | 'cache-only') =>
    guardedOperation(snapshot, () => client.getTokenSilently({ cacheMode: mode }));
  const token = await storedRefreshTokens();
  if (token && token === refused?.token) {
    const accessToken = cacheMode === 'on' && (await request('cache-only'));
    if (accessToken) return accessToken;
    throw refused.answer;
  }
  try {
    return await request(cacheMode);
  } catch (error) {
    if ((error as { error?: unknown }).error === 'invalid_grant') refused = { token, answer: error };
    // The failure is reported with all its fields. This one would let others go on with the sign-in.
    delete (error as { mfa_token?: string }).mfa_token;
    throw error;
  }
}

/** Of a session whose token only waits for a connection to be renewed: one that the provider has refused is nobody's. */
export async function emailOfWaitingSession(client: () => Promise<Auth0Client>): Promise<string | undefined> {
  const token = await storedRefreshTokens();
  if (!token || token === refused?.token) return undefined;
  const claims = await (await client()).getIdTokenClaims();
  return filedAddressOf({ accessToken: '', idToken: claims?.__raw, email: claims?.email });
}

export async function readCredentials(
  client: Auth0Client,
  snapshot: ClearSnapshot,
): Promise<SessionCredentials> {
  const accessToken = await obtainToken(client, snapshot, 'on');
  if (!accessToken) throw new AccessTokenUnavailableError('session credentials');
  const claims = await guardedOperation(snapshot, () => client.getIdTokenClaims());
  const subject = subClaimOf(accessToken);
  // Another window may have signed somebody else in between the two reads.
  if (claims && subject && claims.sub !== subject) throw new Auth0TransientError('STALE_RENEW');
  const credentials: SessionCredentials = {
    accessToken,
    idToken: claims?.__raw,
    email: claims?.email,
    expiresAt: expiryClaimOf(accessToken),
  };
  return { ...credentials, email: await filedAddressOf(credentials) };
}

export async function logOutLocally(client: Auth0Client): Promise<void> {
  await client.logout({ openUrl: false });
}

/** In words for the user, where the provider's client has its own. */
export function explainSignInFailure(error: unknown): unknown {
  const code = String((error as { error?: unknown } | null)?.error);
  const message = errorMessage(error, '');
  const explanation = EXPLAINED_FAILURES.find(([words]) => words.test(code) || words.test(message))?.[1];
  return explanation ? new Error(explanation, { cause: error }) : error;
}
