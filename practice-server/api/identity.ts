// The identity provider: sign-in with an authorization code and a code challenge, in a window or by
// redirect, and tokens for it or for a refresh token.

import { getCookie, setCookie } from 'hono/cookie';
import type { PracticeUser } from '../identity/users';
import type { PracticeWorld } from '../PracticeWorld';
import { type PracticeApp, type PracticeContext, Refusal } from './PracticeApi';
import { closingPage, signInPage } from './signInPage';

/** Who signed in last in this browser: a request that doesn't ask for the credentials is answered for them. */
const REMEMBERED = 'signed-in';
const DEFAULT_SCOPE = 'openid profile email offline_access';

/**
 * Runs the sign-in in two steps. The authorize route checks the query, settles who signs in and
 * answers with a code that stands for the user and the request's details. The token route trades
 * that code, or later a refresh token, for a grant and has `tokensFor` turn it into tokens. The
 * code and refresh state lives in the shared `tokens` object, not in these routes.
 */
export function addIdentityRoutes(app: PracticeApp, world: PracticeWorld): void {
  const { tokens, users } = world;

  app.get('/.well-known/openid-configuration', (c) =>
    c.json({
      issuer: `${world.url}/`,
      authorization_endpoint: `${world.url}/authorize`,
      token_endpoint: `${world.url}/oauth/token`,
      jwks_uri: `${world.url}/.well-known/jwks.json`,
      response_types_supported: ['code'],
      response_modes_supported: ['query', 'web_message'],
      code_challenge_methods_supported: ['S256'],
      id_token_signing_alg_values_supported: ['RS256'],
    }),
  );

  app.get('/.well-known/jwks.json', async (c) => c.json(await tokens.publicKeys()));

  app.get('/authorize', (c) => {
    const query = c.req.query();
    // Checked before anything else, because `answer` relies on a usable redirect address. For the
    // same reason a problem is answered as plain text, not by redirect.
    const problem = authorizationProblem(query);
    if (problem) {
      c.get('report')('body', problem);
      return c.text(problem, 400);
    }
    if (query.cancel)
      return answer(c, { error: 'access_denied', error_description: 'The sign-in was cancelled.' });
    // Refused even if the cookie remembers a user, as this comes before the cookie is read.
    if (query.prompt === 'none')
      return answer(c, { error: 'login_required', error_description: 'Sign in first.' });
    // A hint takes precedence over the remembered user. If neither matches a known user, the
    // sign-in page is shown, and `prompt=login` shows it even for a match.
    const email = query.login_hint ?? getCookie(c, REMEMBERED);
    const chosen = users.find((user) => user.email === email);
    if (!chosen || query.prompt === 'login') return c.html(signInPage(users, query));
    setCookie(c, REMEMBERED, chosen.email, { httpOnly: true });
    return answer(c, { code: codeFor(chosen, query) });
  });

  // Keeps with the code what the exchange needs later: the challenge for the verifier, the
  // redirect address and the client id that are compared again, and the scope, audience and nonce
  // for the tokens.
  function codeFor(user: PracticeUser, query: Record<string, string>): string {
    return tokens.issueCode({
      user,
      clientId: query.client_id ?? '',
      audience: query.audience ?? '',
      scope: query.scope ?? DEFAULT_SCOPE,
      nonce: query.nonce,
      redirectUri: query.redirect_uri ?? '',
      codeChallenge: query.code_challenge ?? '',
    });
  }

  app.post('/oauth/token', async (c) => {
    const form = await tokenRequest(c);
    if (form.grant_type === 'authorization_code') {
      // Missing fields become empty strings, so an incomplete form takes the same path as a wrong
      // code. The client id is compared here, on the grant that comes back.
      const grant = tokens.redeemCode(form.code ?? '', form.code_verifier ?? '', form.redirect_uri ?? '');
      if (!grant || grant.clientId !== form.client_id)
        throw tokenError('invalid_grant', 'The code is not valid.');
      return c.json(await tokens.tokensFor(grant));
    }
    if (form.grant_type === 'refresh_token') {
      // While a refusal is set, it comes before the refresh token is read, so even a valid token
      // gets this error.
      if (tokens.refreshRefusal) throw tokenError(tokens.refreshRefusal, 'The refresh was refused.');
      const grant = tokens.readRefreshToken(form.refresh_token ?? '');
      if (!grant || grant.clientId !== form.client_id) {
        throw tokenError('invalid_grant', 'The refresh token is not valid.');
      }
      return c.json(await tokens.tokensFor(grant));
    }
    c.get('report')('body', `Unknown grant type ${form.grant_type}`);
    throw tokenError('unsupported_grant_type', 'The grant type is not supported.');
  });
}

/**
 * Returns the first problem found, or null for a good request. The redirect address needs a
 * scheme, "://" and at least one more character, so an app's own scheme passes and a bare path
 * doesn't.
 */
function authorizationProblem(query: Record<string, string>): string | null {
  if (query.response_type !== 'code') return 'response_type must be "code".';
  if (query.code_challenge_method !== 'S256' || !query.code_challenge)
    return 'A S256 code challenge is required.';
  if (!query.client_id || !query.state) return 'client_id and state are required.';
  return /^[a-z][a-z0-9+.-]*:\/\/./i.test(query.redirect_uri ?? '')
    ? null
    : 'redirect_uri must be an address.';
}

/** Hands the result to the window that opened the sign-in, or sends the browser back with it. */
function answer(c: PracticeContext, result: Record<string, string>) {
  const { state = '', redirect_uri = '', response_mode } = c.req.query();
  const response = { ...result, state };
  if (response_mode === 'web_message') {
    // Cuts the address after its host, at the first slash, question mark or hash, because a window
    // message is addressed to an origin and not to a page.
    const targetOrigin = redirect_uri.replace(/^([a-z][a-z0-9+.-]*:\/\/[^/?#]*).*$/i, '$1');
    return c.html(closingPage(response, targetOrigin));
  }
  // An address that already has a query gets the result appended to it.
  const separator = redirect_uri.includes('?') ? '&' : '?';
  return c.redirect(`${redirect_uri}${separator}${new URLSearchParams(response)}`);
}

async function tokenRequest(c: PracticeContext): Promise<Record<string, string | undefined>> {
  const text = await c.req.text();
  // Without a JSON content type the body is read as a form; if a field occurs twice there, the
  // last one counts.
  if (!c.req.header('Content-Type')?.includes('json')) return Object.fromEntries(new URLSearchParams(text));
  try {
    return JSON.parse(text);
  } catch {
    throw tokenError('invalid_request', 'The body is no JSON.');
  }
}

/**
 * Statuses differ by error: `access_denied` and `invalid_grant` give 403, the others, such as
 * `invalid_request`, 400.
 */
const tokenError = (error: string, description: string) =>
  new Refusal(error === 'access_denied' || error === 'invalid_grant' ? 403 : 400, {
    error,
    error_description: description,
  });
