// The one door to the identity provider. There is one credential slot: the tokens of whoever signed in last. Every
// failure says what to do: try later with the session kept, sign in again, or there simply is no session.

import { logger } from '../../../ground/logger/logger';
import { isDesktopWindow } from '../../../ground/platform/isDesktopWindow';
import { keystoreBridge } from '../../../ground/storage/KeychainShim';
import { noteProven } from '../../accounts/records/whoIsHere';
import {
  type CachedTokenSubject,
  cacheCensus,
  holdsUsableSession,
  listCachedTokenSubjects,
  probeCredentialShape,
  removeCachedTokenEntry,
} from '../credentials/credentialProbes';
import { hasQuarantinedCredentials, purgeQuarantinedCredentials } from '../credentials/credentialQuarantine';
import type { SessionCredentials } from '../credentials/SessionCredentials';
import { identityEmailOf } from '../identity/identityEmailOf';
import { Auth0ReauthRequiredError, Auth0TransientError } from '../identity/identityErrors';
import { keystoreUnavailableCount } from './auth0SecureCache';
import { clearSnapshot, isStale, runStrictClear } from './clearFence';
import { explainReauth } from './explainReauth';
import { createClient, ProviderClients } from './ProviderClients';
import {
  authorizationParams,
  emailOfWaitingSession,
  explainSignInFailure,
  logOutLocally,
  obtainToken,
  type ProviderSignInOptions,
  readCredentials,
  signInWithPopup,
} from './providerRequests';
import { startSignInProbe } from './signInProbe';

/** Only a new sign-in helps. */
const REAUTH_CODES: readonly unknown[] = [
  'login_required',
  'consent_required',
  'interaction_required',
  'mfa_required',
  'invalid_grant',
  'missing_refresh_token',
];

/** A retry can't help. */
const TERMINAL_CODES: readonly unknown[] = [
  ...REAUTH_CODES,
  'unauthorized',
  'unauthorized_client',
  'access_denied',
  'invalid_client',
];

export interface AccessTokenOptions {
  /** Asks the provider even when a stored token still counts. */
  forceRefresh?: boolean;
  /** Rejects where the default answer is null: see the error classes. */
  throwIfTransient?: boolean;
}

const log = logger.child('Auth0Service.web');

class Auth0Service {
  /** Other clients renew a session that gets old; this one has nothing to renew. */
  readonly renewAgingSession?: (reason: string) => Promise<void>;

  private readonly clients = new ProviderClients();

  /** In the desktop window a popup; a plain browser leaves the page, and the promise never settles. */
  async login(options: ProviderSignInOptions = {}): Promise<SessionCredentials> {
    if (options.persist === false) return this.loginAside(options);
    const isPopup = isDesktopWindow();
    const probe = startSignInProbe(isPopup);
    try {
      if (!isPopup) {
        const client = await this.clients.current();
        log.info('browser host — using full-page redirect login');
        await client.loginWithRedirect({ authorizationParams: authorizationParams(options) });
        probe.end('navigating away for redirect login');
        return new Promise(() => undefined);
      }
      const { client, snapshot } = await this.clients.openNext();
      await signInWithPopup(client, options, snapshot);
      log.info('loginWithPopup completed');
      log.note('[login-probe] popup leg OK — building credentials');
      const credentials = await readCredentials(client, snapshot);
      probe.end('login OK');
      noteProven(identityEmailOf(credentials.accessToken, credentials));
      return credentials;
    } catch (error) {
      const failure = explainSignInFailure(error);
      probe.end('login FAILED', failure);
      throw failure;
    }
  }

  /** Null without a usable session. Rejects as stale whenever a clear overtakes it. */
  async getAccessToken(options: AccessTokenOptions = {}): Promise<string | null> {
    const missesBefore = keystoreUnavailableCount();
    const isKeystoreMissed = () => keystoreUnavailableCount() > missesBefore;
    const census = cacheCensus();
    const snapshot = clearSnapshot();
    try {
      const client = await this.clients.current();
      if (await client.isAuthenticated()) {
        const cacheMode = options.forceRefresh ? 'off' : 'on';
        return (await obtainToken(client, snapshot, cacheMode)) ?? null;
      }
      // A keystore that was away while the session was read says nothing about the session, even if it is back now.
      if (options.throwIfTransient && (isKeystoreMissed() || !(await isKeystoreAvailable()))) {
        throw new Auth0TransientError('KEYSTORE_UNAVAILABLE');
      }
      if (!isKeystoreMissed()) noteNoSession('noCredentialsStored');
      return null;
    } catch (error) {
      if (error instanceof Auth0TransientError) throw error;
      // The failure is about a session that is gone; another one may have begun.
      if (isStale(snapshot)) throw new Auth0TransientError('STALE_RENEW', error);
      if (options.throwIfTransient) await throwUnlessSignedOut(error, isKeystoreMissed(), census);
      noteNoSession('sessionRejected', error);
      return null;
    }
  }

  /** The slot's holder, or null. Never rejects. */
  async getSessionCredentials(): Promise<SessionCredentials | null> {
    try {
      const snapshot = clearSnapshot();
      const client = await this.clients.current();
      return (await client.isAuthenticated()) ? await readCredentials(client, snapshot) : null;
    } catch (error) {
      log.note('getSessionCredentials: could not read the current session', error);
      return null;
    }
  }

  /** Whose session is stored, also while no token of it can be had for want of a connection. Never rejects. */
  async getHolderEmail(): Promise<string | null> {
    const credentials = await this.getSessionCredentials();
    if (credentials) return credentials.email ?? null;
    return (await emailOfWaitingSession(() => this.clients.current()).catch(() => undefined)) ?? null;
  }

  /** Whether a session is stored that can go on without asking anybody. Never rejects. */
  async hasValidCredentials(): Promise<boolean> {
    try {
      // The start asks this, and need not wait for the client to load. A plain browser may be back from a sign-in.
      if (isDesktopWindow() && (await holdsUsableSession())) return true;
      const client = await this.clients.current();
      if (!(await client.isAuthenticated())) return false;
      const { hasRefreshToken, shape } = await probeCredentialShape();
      if (hasRefreshToken !== false) return true;
      log.warn(
        `hasValidCredentials: cached session holds no refresh token — ${shape} — reporting it here, where the entry still exists, and treating the session as unusable rather than attempting a silent restore that cannot succeed`,
      );
      return false;
    } catch {
      return false;
    }
  }

  /** As `hasValidCredentials`, but rejects when it can't tell. */
  async credentialsUsableStrict(): Promise<boolean> {
    const { hasRefreshToken, shape } = await probeCredentialShape();
    if (hasRefreshToken === null && shape !== 'token=absent') {
      throw new Error('the stored Auth0 session could not be read');
    }
    if (/token=(?:unreadable|probe-error)/.test(shape)) {
      throw new Error('a stored Auth0 cache entry could not be read');
    }
    if (hasRefreshToken) return true;
    const client = await this.clients.current();
    if (!(await client.isAuthenticated())) return false;
    return Boolean(await client.getTokenSilently({ cacheMode: 'cache-only' }));
  }

  /** Clears the session so that no window can bring it back. */
  async clearCredentialsStrict(): Promise<void> {
    const client = await this.clients.current();
    await runStrictClear(() => logOutLocally(client));
  }

  /** Waits for nothing: a refresh that still runs ends in vain, with the client that started it. */
  async clearCredentials(): Promise<void> {
    try {
      await logOutLocally(await this.clients.retire());
    } finally {
      purgeQuarantinedCredentials();
    }
    log.info('cleared Auth0 credentials (local logout)');
  }

  hasQuarantinedCredentials(): boolean {
    return hasQuarantinedCredentials();
  }

  purgeQuarantinedCredentials(): number {
    return purgeQuarantinedCredentials();
  }

  listCachedTokenSubjects(): Promise<CachedTokenSubject[]> {
    return listCachedTokenSubjects();
  }

  removeCachedTokenEntry(key: string, raw: string): Promise<boolean> {
    return removeCachedTokenEntry(key, raw);
  }

  /** This client can't put another person's credential into the slot. */
  async injectCredentials(_credentials: SessionCredentials): Promise<boolean> {
    log.note(
      'injectCredentials: no re-pointable credential slot on this platform — the caller must not open an account on the assumption that the identity changed',
    );
    return false;
  }

  canRepointCredentialSlot(): boolean {
    return false;
  }

  isSessionRefusedByAuth0(): boolean {
    return false;
  }

  /** For callers outside this program. */
  isWebAuthInFlight(): boolean {
    return false;
  }

  private async loginAside(options: ProviderSignInOptions): Promise<SessionCredentials> {
    try {
      const { InMemoryCache } = await import('@auth0/auth0-spa-js');
      const client = await createClient(new InMemoryCache().enclosedCache);
      const snapshot = clearSnapshot();
      await signInWithPopup(client, options, snapshot);
      const credentials = await readCredentials(client, snapshot);
      noteProven(identityEmailOf(credentials.accessToken, credentials));
      return credentials;
    } catch (error) {
      throw explainSignInFailure(error);
    }
  }
}

// --- Failures -----------------------------------------------------------------------------------

/** Tells the caller whether a retry or a new sign-in helps; returns when there simply is no session. */
async function throwUnlessSignedOut(
  error: unknown,
  isKeystoreMissed: boolean,
  census: ReturnType<typeof cacheCensus>,
): Promise<void> {
  if (isKeystoreMissed) throw new Auth0TransientError('KEYSTORE_UNAVAILABLE', error);
  const code = codeOf(error);
  if (!TERMINAL_CODES.includes(code)) throw new Auth0TransientError(code ?? 'NETWORK', error);
  if (code === undefined || !REAUTH_CODES.includes(code)) return;
  await explainReauth(code, census, error);
  throw new Auth0ReauthRequiredError(code, error);
}

function codeOf(error: unknown): string | undefined {
  const code = (error as { error?: unknown } | null)?.error;
  return typeof code === 'string' && code ? code : undefined;
}

/** A plain browser has no keystore that could be away. */
async function isKeystoreAvailable(): Promise<boolean> {
  try {
    return (await keystoreBridge()?.isAvailable?.()) !== false;
  } catch {
    return false;
  }
}

function noteNoSession(credentialState: 'noCredentialsStored' | 'sessionRejected', error?: unknown): void {
  log.note('getAccessToken: no usable session', ...(error ? [error] : []), { credentialState });
}

export const auth0Service = new Auth0Service();
