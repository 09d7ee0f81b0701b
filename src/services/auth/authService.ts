// The steps of signing in and out that aren't the identity provider's own: the token after an unlock, the sign-in with
// biometrics, the choice to use them, signing out of the device and changing the password.

import type { Span } from '@sentry/browser';
import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../config/constants';
import { isE2eOfflineAuth } from '../../config/e2eMode';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { getAccountKey, getConfig } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { runChildSpan } from '../../ground/reporting/tracing';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { secureStorage } from '../../ground/storage/secureStorage';
import { currentWipeGeneration } from '../accounts/records/accountMarks';
import { probeReachable } from '../http/probeReachable';
import { assertBearerMatchesSlot } from './identity/cycleSubject';
import { clearDeadSessionSignInSource } from './identity/deadSessionSignIn';
import {
  Auth0ReauthRequiredError,
  Auth0RefreshRejectedError,
  SlotIdentityMismatchError,
} from './identity/identityErrors';
import { repointSlotToOpenAccount } from './identity/repointSlotToOpenAccount';
import { emailClaimOf, expiryClaimOf } from './identity/tokenClaims';
import { databaseKeyService } from './keys/databaseKeyService';
import { fetchServerDatabaseKey } from './keys/fetchServerDatabaseKey';
import { auth0Service } from './provider/auth0Service';
import {
  type BiometricCredential,
  biometricService,
  type ClearGuard,
  clearBiometricCredential,
} from './unlock/biometricService';

const {
  AUTH_TOKEN,
  REFRESH_TOKEN,
  USER_ID,
  USER_EMAIL,
  DATABASE_KEY,
  BIOMETRIC_ENABLED,
  HAS_COMPLETED_INITIAL_SYNC,
  LAST_SYNC_TIMESTAMP,
} = STORAGE_KEYS;

const ONE_DAY_MS = 24 * 60 * 60_000;
/**
 * Serves both as the span attribute and as the name of the step that rewrites the credential.
 */
const REARM_ATTRIBUTE = 'login.rearm';

export interface AuthTokens {
  accessToken: string;
  /** Always empty here: the refresh token stays in the token cache. */
  refreshToken: string;
  /** The server's id of the person. */
  userId: string;
  /**
   * Empty when neither the stores nor, at a biometric login, the credential or the token give an
   * address.
   */
  userEmail: string;
  /** May be empty. */
  databaseKey: string;
  /** ISO 8601, as `expiresAt`. */
  issuedAt: string;
  /**
   * Taken from the token's expiry claim; equal to `issuedAt` when the token has none.
   */
  expiresAt: string;
}

/**
 * Sent to the server as it is; fields left undefined drop out of the JSON body.
 */
export interface ChangePasswordRequest {
  /** Absent when a reset token is used. */
  currentPassword?: string;
  newPassword: string;
  token?: string;
}

/**
 * Generic, so that each measured step keeps the result type of its own work.
 */
type Step = <T>(name: string, work: () => Promise<T>) => Promise<T>;

const log = logger.child('authService');

/**
 * Holds no state of its own: everything that lasts lies in the storages and in the services it
 * calls.
 */
class AuthService {
  /** The token after an unlock. Errors of the identity provider pass through. */
  async refreshToken(): Promise<AuthTokens> {
    if (isE2eOfflineAuth()) return signInOffline();
    const token = await auth0Service.getAccessToken({ forceRefresh: true, throwIfTransient: true });
    if (!token) throw new Auth0RefreshRejectedError();
    // Reached only with a new token, so a failed refresh leaves the stored one as it was.
    await secureStorage.set(AUTH_TOKEN, token);
    const [userId, userEmail] = await Promise.all([
      secureStorage.get(USER_ID),
      secureStorage.get(USER_EMAIL),
    ]);
    // The key is left empty because this path doesn't ask the server for it.
    return authTokens(token, userId ?? '', userEmail ?? '', '');
  }

  /**
   * Rejects with "BIOMETRIC_CANCELLED", "BIOMETRIC_OFFLINE_FAST" or "BIOMETRIC_NO_SESSION", which the authentication
   * store maps to screens. Each step is measured under the span.
   */
  async loginWithBiometric(span?: Span | null): Promise<AuthTokens> {
    const step: Step = (name, work) => runChildSpan(span, name, 'auth.login.step', work);
    // Set first, so a login that throws before the credential is dealt with, or while it is being
    // written, keeps this value.
    span?.setAttribute(REARM_ATTRIBUTE, 'not_reached');
    if (isE2eOfflineAuth()) return signInOffline();

    const credential = await step('login.prompt', () => biometricService.authenticate());
    if (!credential) throw new Error('BIOMETRIC_CANCELLED');
    const { wholeKey } = credential;
    // Done before the probe, so the device has its key again even when the login then fails
    // offline. False covers two cases, no key in the credential and a key that couldn't be stored;
    // the login goes on in both.
    const isKeyRestored =
      wholeKey !== null && (await step('login.key-restore', () => restoreWholeKey(wholeKey)));
    if (!(await step('login.probe', () => probeReachable()))) throw new Error('BIOMETRIC_OFFLINE_FAST');
    const token = await step('login.token-refresh', refreshStoredSession);

    // Taken before the check: a wipe that runs from here on refuses the new credential.
    const accountKey = getAccountKey();
    const wipeGeneration = currentWipeGeneration();
    // Read before this login writes the address, so it is still the one from the earlier sign-in.
    const storedEmail = (await secureStorage.get(USER_EMAIL))?.trim();
    await step('login.slot-check', async () => {
      const verdict = await repointSlotToOpenAccount(accountKey, 'loginWithBiometric');
      if (verdict.kind === 'foreign') {
        // Names the person the login was meant for: the credential's address first, then the
        // stored one, and null when both are blank.
        const target = (credential.email || storedEmail)?.trim() || null;
        throw new SlotIdentityMismatchError(accountKey, verdict.slotIdentity, verdict.canRepoint, target);
      }
      assertBearerMatchesSlot(verdict, token, accountKey);
    });
    // Stored only after the slot and the bearer have passed the check. Moving this up would leave
    // another person's token behind after a refusal.
    await secureStorage.set(AUTH_TOKEN, token);
    const { userId, databaseKey } = await step('login.key-fetch', () =>
      fetchServerDatabaseKey(getConfig().apiBaseUrl, token),
    );
    // The token's claim is the last resort, for a credential and a store that both lack an
    // address.
    const email = credential.email || storedEmail || emailClaimOf(token) || '';
    // The database was last open with the restored key. It takes over another key of the server only when it turns out
    // not to open, which the caller learns.
    const deviceKey = isKeyRestored ? wholeKey : databaseKey;
    // The three writes don't depend on one another. An empty address puts a plain empty string in
    // the list, which writes nothing and keeps the stored address.
    await step('login.persist', () =>
      Promise.all([
        secureStorage.set(USER_ID, userId),
        email && secureStorage.set(USER_EMAIL, email),
        this.persistServerDatabaseKey(deviceKey, userId),
      ]),
    );

    // What the credential should hold now, without refresh token or PIN. If its key K1 couldn't be
    // restored and the server gave K2, it gets K2; if the server gave none, K1 stays.
    const next: BiometricCredential = {
      email: email || credential.email,
      refreshToken: '',
      pin: null,
      wholeKey: deviceKey || wholeKey,
    };
    if (isSameCredential(credential, next)) {
      span?.setAttribute(REARM_ATTRIBUTE, 'skipped');
    } else {
      // Passes the account and wipe generation taken before the check, not the current ones, so a
      // switch or a wipe in between isn't overlooked.
      await step(REARM_ATTRIBUTE, () =>
        biometricService.storeCredentials(next.email, '', null, next.wholeKey, accountKey, wipeGeneration),
      );
      span?.setAttribute(REARM_ATTRIBUTE, 'written');
    }
    // Returns the server's key, not the device's. With K1 restored and K2 on the server, K1 is
    // stored and K2 returned, so the caller has K2 at hand if K1 doesn't open the database.
    return authTokens(token, userId, email, databaseKey);
  }

  /** An empty key changes nothing. */
  async persistServerDatabaseKey(databaseKey: string, _userId: string): Promise<void> {
    if (databaseKey) await secureStorage.set(DATABASE_KEY, databaseKey);
  }

  /**
   * Puts the key that is open now into the credential, so the database key has to be open
   * beforehand. The preference comes last: if storing fails, it isn't switched on.
   */
  async enableBiometric(email: string): Promise<void> {
    const openKey = await databaseKeyService.getOpenKey();
    await biometricService.storeCredentials(
      email,
      '',
      null,
      openKey,
      getAccountKey(),
      currentWipeGeneration(),
    );
    await preferencesStorage.setStringAsync(BIOMETRIC_ENABLED, 'true');
  }

  async disableBiometric(guard?: ClearGuard): Promise<void> {
    // The preference changes only when the credential was really cleared; when the guard or the
    // service declines, both stay.
    if (await biometricService.clearCredentials(guard)) {
      await preferencesStorage.setStringAsync(BIOMETRIC_ENABLED, 'false');
    }
  }

  /**
   * Reads the preference alone and doesn't look whether a credential exists.
   */
  async isBiometricEnabled(): Promise<boolean> {
    return preferencesStorage.getBoolean(BIOMETRIC_ENABLED);
  }

  /**
   * Runs step by step, so a rejection leaves the later steps undone. The biometric credential
   * isn't covered by clearing the secure storage, which is why it has a step of its own that can
   * be left out.
   */
  async logout({ keepBiometric = false }: { keepBiometric?: boolean } = {}): Promise<void> {
    clearDeadSessionSignInSource();
    await secureStorage.clearAll();
    if (!keepBiometric) await clearBiometricCredential();
    await auth0Service.clearCredentials();
    for (const key of [HAS_COMPLETED_INITIAL_SYNC, LAST_SYNC_TIMESTAMP, USER_EMAIL]) {
      await preferencesStorage.removeAsync(key);
    }
  }

  /** Works without a session: the request carries no bearer. */
  async changePassword(request: ChangePasswordRequest): Promise<void> {
    const { apiBaseUrl, resetPasswordEndpoint } = getConfig();
    // The two parts are joined without a separator, so the configuration has to supply the slash
    // between them.
    await axios.post(apiBaseUrl + resetPasswordEndpoint, request, {
      headers: { 'Content-Type': 'application/json' },
      timeout: API_REQUEST_TIMEOUT_MS,
    });
  }
}

/**
 * A failure is logged and reported as false instead of thrown, since the login can still use the
 * server's key.
 */
async function restoreWholeKey(key: string): Promise<boolean> {
  try {
    await databaseKeyService.storeWhole(key);
    return true;
  } catch (error) {
    log.warn('loginWithBiometric: could not restore whole key from biometric credential:', error);
    return false;
  }
}

async function refreshStoredSession(): Promise<string> {
  let token: string | null = null;
  try {
    token = await auth0Service.getAccessToken({ forceRefresh: true, throwIfTransient: true });
  } catch (error) {
    // Only unusable credentials are turned into a missing session. Other errors, such as a passing
    // outage, go to the caller unchanged, so it doesn't demand a new sign-in for them.
    if (!(error instanceof Auth0ReauthRequiredError)) throw error;
    log.note('loginWithBiometric: stored credentials unusable; re-login required', error);
  }
  // Meets both cases: the provider gave no token, or its error was caught above.
  if (!token) throw new Error('BIOMETRIC_NO_SESSION');
  return token;
}

/**
 * Strict on all four fields: a credential that still carries a refresh token or a PIN counts as
 * different and is written anew without them.
 */
function isSameCredential(a: BiometricCredential, b: BiometricCredential): boolean {
  return (
    a.email === b.email && a.refreshToken === b.refreshToken && a.pin === b.pin && a.wholeKey === b.wholeKey
  );
}

function authTokens(accessToken: string, userId: string, userEmail: string, databaseKey: string): AuthTokens {
  const now = Date.now();
  // The claim counts seconds and `Date` milliseconds: a claim of 1800 becomes 1,800,000. Without a
  // claim the same clock reading serves both dates.
  const expiry = expiryClaimOf(accessToken);
  return {
    accessToken,
    refreshToken: '',
    userId,
    userEmail,
    databaseKey,
    issuedAt: new Date(now).toISOString(),
    expiresAt: new Date(expiry === undefined ? now : expiry * 1000).toISOString(),
  };
}

/** The end-to-end test mode asks no identity provider; these values open nothing. */
async function signInOffline(): Promise<AuthTokens> {
  const now = Date.now();
  // A stored user id is used again, so repeated offline sign-ins keep the same person; the fixed
  // id only fills an empty store.
  const tokens: AuthTokens = {
    accessToken: 'g4d-qebvfba-lrefqq-lipfp',
    refreshToken: 'i8x-zildwvo-pjuofrl-ajfxf',
    userId: (await secureStorage.get(USER_ID)) || 'e2e-offline-user',
    userEmail: (await secureStorage.get(USER_EMAIL)) ?? '',
    databaseKey: 'g6h-ebqqrwq-hg-ljn-hjpkwyxc',
    issuedAt: new Date(now).toISOString(),
    expiresAt: new Date(now + ONE_DAY_MS).toISOString(),
  };
  // Stores the tokens and the person, as later reads expect them there. The database key is only
  // returned, not stored.
  await Promise.all([
    secureStorage.set(AUTH_TOKEN, tokens.accessToken),
    secureStorage.set(REFRESH_TOKEN, tokens.refreshToken),
    secureStorage.set(USER_ID, tokens.userId),
    secureStorage.set(USER_EMAIL, tokens.userEmail),
  ]);
  return tokens;
}

/**
 * The one shared instance. Call its methods on it: the biometric login reaches another method
 * through `this` and would fail if detached.
 */
export const authService = new AuthService();
