// Finds out whether a refused pull only waits for the user to verify the account's e-mail address. Whatever can't be
// told leaves the server's own verdict.

import axios from 'axios';
import { accountKeyFor } from '../../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../../config/storageKeys';
import { AUTH_PERMISSIONS_PATH, getBrevanApiBaseUrl } from '../../../../ground/environment/brevanApi';
import { getAccountKey } from '../../../../ground/environment/environments';
import { logger } from '../../../../ground/logger/logger';
import { secureStorage } from '../../../../ground/storage/secureStorage';
import { parseAccountList } from '../../../accounts/records/accountLists';
import { supportSessionId } from '../../../accounts/records/supportSession';
import type { SessionCredentials } from '../../../auth/credentials/SessionCredentials';
import { normalizeEmail } from '../../../auth/identity/normalizeEmail';
import { isPasswordIdentity, readEmailVerification } from '../../../auth/identity/tokenClaims';
import { auth0Service } from '../../../auth/provider/auth0Service';
import { withDeadline } from '../../../auth/provider/withDeadline';
import type { PullRefusalKind } from '../../cycle/pullRefusal';

/**
 * When the server's verdict is passed on, email is null and linkSent is true, even for
 * emailUnverified. Only a confirmed wait for verification carries an address.
 */
export interface PullRefusal {
  refusal: PullRefusalKind;
  /** The address to show. */
  email: string | null;
  /** The identity provider has sent a verification link. */
  linkSent: boolean;
}

/**
 * One budget for all steps together, not for each: what the credentials take is missing from the
 * storage read and the request.
 */
const CLASSIFY_MS = 10_000;

const log = logger.child('PullRefusal');

/**
 * Narrows the verdict step by step, cheapest checks first, and returns the server's as soon as one
 * fails: the active account, then the recorded owner, then the token and the permissions request.
 */
export async function classifyPullRefusal(
  serverKind: PullRefusalKind,
  accountKey: string,
  signal: AbortSignal,
  credentials?: SessionCredentials | null,
): Promise<PullRefusal> {
  const serverVerdict: PullRefusal = { refusal: serverKind, email: null, linkSent: true };
  if (supportSessionId() || serverKind === 'accessRevoked') return serverVerdict;
  try {
    const deadline = Date.now() + CLASSIFY_MS;
    // Credentials handed in spare the session lookup; null and undefined both lead to it.
    const slot = credentials ?? (await withDeadline(auth0Service.getSessionCredentials(), deadline, signal));
    const { email, unverified, sub } = readEmailVerification(slot?.idToken);
    // The active account may have changed during the wait, and the token would then say nothing
    // about the one that was refused.
    if (!email || getAccountKey() !== accountKey) return serverVerdict;
    // The token must belong to the account's recorded owner, or somebody else's unverified address
    // would be shown for it.
    if ((await recordedAccountEmail(accountKey, deadline, signal)) !== normalizeEmail(email)) {
      return serverVerdict;
    }
    // The server's own emailUnverified suffices, whatever the token claims. Otherwise the token
    // must say unverified and the server must confirm it, since a token can be older than the
    // verification.
    const isUnverified =
      serverKind === 'emailUnverified' ||
      (unverified &&
        Boolean(slot?.accessToken) &&
        (await isEmailVerificationPending(slot?.accessToken ?? '', deadline, signal)));
    if (!isUnverified) return serverVerdict;
    // Without a subject claim a link is assumed to have been sent. With one, only a password
    // identity counts: a subject of waad|1 gives false.
    return { refusal: 'emailUnverified', email, linkSent: !sub || isPasswordIdentity(sub) };
  } catch (error) {
    // An abort during a step ends here too, so the caller must check its signal itself.
    log.note('could not tell which pull refusal this was — reporting the server verdict', error);
    return serverVerdict;
  }
}

async function isEmailVerificationPending(
  accessToken: string,
  deadline: number,
  signal: AbortSignal,
): Promise<boolean> {
  const baseUrl = getBrevanApiBaseUrl();
  if (!baseUrl) return false;
  try {
    // The timeout is what remains of the shared budget, but at least 1 ms, because axios takes 0
    // as no timeout at all.
    const { data } = await axios.get<{ pendingReason?: unknown } | null>(baseUrl + AUTH_PERMISSIONS_PATH, {
      headers: { Authorization: `Bearer ${accessToken}` },
      timeout: Math.max(1, deadline - Date.now()),
      signal,
    });
    return data?.pendingReason === 'email_verification';
  } catch (error) {
    // Once the time is up a failure simply counts as not pending. An earlier one is rethrown, so
    // that the caller logs it; the server's verdict stands either way.
    if (Date.now() >= deadline) return false;
    throw error;
  }
}

/** The address under which the device holds the account; null unless exactly one entry names one. */
async function recordedAccountEmail(
  accountKey: string,
  deadline: number,
  signal: AbortSignal,
): Promise<string | null> {
  const stored = await withDeadline(secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL), deadline, signal);
  // Two entries with the same key leave the owner undecided, so others is not empty and the result
  // is null. No match leaves entry undefined, which also ends as null.
  const [entry, ...others] = parseAccountList(stored).filter(
    ({ env, authEmail }) => accountKeyFor(env, authEmail) === accountKey,
  );
  return others.length === 0 ? normalizeEmail(entry?.authEmail) || null : null;
}
