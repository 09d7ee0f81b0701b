/*
 * Compares a count of the cached entries from before a failed token request with one taken now,
 * and logs the explanation that fits the difference.
 */
import { logger } from '../../../ground/logger/logger';
import { type CacheCensus, cacheCensus, probeCredentialShape } from '../credentials/credentialProbes';

const log = logger.child('Auth0Service.web');

/** One line that says why the stored sign-in gave no token, because the stored entry itself can't be asked later. */
export async function explainReauth(code: string, before: CacheCensus, error: unknown): Promise<void> {
  // The caller throws its own sign-in-again error only after this returns, so a failing probe must
  // not reject in its place.
  try {
    const after = cacheCensus();
    const { shape } = await probeCredentialShape();
    log.warn(
      `getAccessToken: reauth required (${code}) — cache before [${countsOf(before)}] after [${countsOf(after)}] ${shape} — ${explanationOf(before, after)}`,
      error,
    );
  } catch {
    log.warn(`getAccessToken: reauth required (${code}) — cache probe failed`, error);
  }
}

function countsOf({ token, user, quarantined }: CacheCensus): string {
  return `token=${token} user=${user} q=${quarantined}`;
}

function explanationOf(before: CacheCensus, after: CacheCensus): string {
  // Comes first, so a change from token=1 q=0 to token=0 q=1 is reported as a quarantine, not as a
  // deletion.
  if (after.quarantined > before.quarantined) {
    return 'an entry was quarantined as unreadable during this attempt';
  }
  if (before.token > 0 && after.token === 0) {
    return 'the SDK deleted an expired refresh-token-less entry during this attempt (the refresh token was never persisted, or was lost at the last save)';
  }
  if (before.token === 0) return 'the token entry was already gone before this attempt';
  // Also reached when only some token entries went, as from token=2 to token=1.
  return 'the token entry is still present but holds no usable refresh token';
}
