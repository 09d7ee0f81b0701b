// Whether the server still allows this version of the app. It fails open: only an answer that names this version, or a
// minimum above it, blocks. A verdict holds for half an hour in the environment it was made for.
import axios from 'axios';
import { APP_VERSION } from '../../config/buildInfo';
import { CONNECTIVITY_PROBE_TIMEOUT_MS } from '../../config/constants';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { getConfig, getEnvironmentName } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { secureStorage } from '../../ground/storage/secureStorage';
import { apiClient } from '../api/apiClient';
import { compareVersions, parseVersion, type Version } from './appVersions';

const VERDICT_AGE_MS = 30 * 60_000;
const MINIMUM_VERSION_PATH = '/api/variables/vima30_minimum_version';

export interface VersionGateDecision {
  readonly currentVersion: string;
  /** Empty without a minimum that can be read. */
  readonly minimumVersion: string;
  readonly isForceUpdate: boolean;
  readonly reason: 'ok' | 'blacklisted' | 'below-minimum';
}

export interface EvaluateOptions {
  /** Asks the server however fresh the last verdict is. */
  readonly force?: boolean;
  readonly nowMs?: number;
}

const log = logger.child('AppVersionGate');

let lastDecision: VersionGateDecision | null = null;
let lastCheckAt = 0;
let lastCheckFor: string | null = null;
let running: Promise<VersionGateDecision | null> | null = null;

export const AppVersionGate = {
  /** A new decision; null while the last one stands or when none could be reached. Never rejects. */
  evaluate({ force = false, nowMs = Date.now() }: EvaluateOptions = {}): Promise<VersionGateDecision | null> {
    const isFresh =
      lastCheckAt > 0 && lastCheckFor === getEnvironmentName() && nowMs - lastCheckAt < VERDICT_AGE_MS;
    if (isFresh && !force) return Promise.resolve(null);
    running ??= evaluateOnce(nowMs)
      .catch(() => null)
      .finally(() => {
        running = null;
      });
    return running;
  },

  getLastDecision: (): VersionGateDecision | null => lastDecision,
};

async function evaluateOnce(nowMs: number): Promise<VersionGateDecision | null> {
  const environment = getEnvironmentName();
  const [blocked, minimum] = await Promise.allSettled([fetchBlockedVersions(), fetchMinimumVersion()]);
  if (blocked.status === 'rejected' && minimum.status === 'rejected') return null;
  const decision = decide(
    blocked.status === 'fulfilled' ? blocked.value : [],
    minimum.status === 'fulfilled' ? minimum.value : null,
  );
  const previousReason = lastDecision?.reason;
  lastDecision = decision;
  lastCheckAt = nowMs;
  lastCheckFor = environment;
  if (decision.isForceUpdate && decision.reason !== previousReason) {
    const { reason, currentVersion, minimumVersion } = decision;
    log.warn('app version gate: blocking this build', { reason, currentVersion, minimumVersion });
  }
  return decision;
}

function decide(blockedVersions: readonly unknown[], minimum: string | null): VersionGateDecision {
  const current = parseVersion(APP_VERSION);
  const lowest = parseVersion(minimum);
  const reason = current ? reasonFor(current, blockedVersions, lowest) : 'ok';
  return {
    currentVersion: APP_VERSION,
    minimumVersion: lowest?.text ?? '',
    isForceUpdate: reason !== 'ok',
    reason,
  };
}

function reasonFor(
  current: Version,
  blockedVersions: readonly unknown[],
  minimum: Version | null,
): VersionGateDecision['reason'] {
  const isBlocked = blockedVersions.some((entry) => {
    const version = parseVersion(entry);
    return version !== null && compareVersions(version, current) === 0;
  });
  if (isBlocked) return 'blacklisted';
  return minimum && compareVersions(current, minimum) < 0 ? 'below-minimum' : 'ok';
}

/** Asked without credentials, so that it also answers a signed-out device. */
export async function fetchBlockedVersions(): Promise<readonly unknown[]> {
  const { apiBaseUrl, healthEndpoint } = getConfig();
  const { data } = await axios.get<unknown>(`${apiBaseUrl}${healthEndpoint}`, {
    timeout: CONNECTIVITY_PROBE_TIMEOUT_MS,
  });
  return Array.isArray(data) ? data : [];
}

/** Signed-out users are judged by the list of blocked versions alone. */
async function fetchMinimumVersion(): Promise<string | null> {
  const token = await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN).catch(() => null);
  if (!token) return null;
  const { data } = await apiClient.get<unknown>(MINIMUM_VERSION_PATH);
  return typeof data === 'string' ? data.trim() || null : null;
}
