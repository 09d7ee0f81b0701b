// Asks the server for the jobs that it holds for this installation and the accounts on it.
import { APP_VERSION } from '../../../config/buildInfo';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getRuntimePlatform } from '../../../ground/platform/getRuntimePlatform';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { accountKeyOfEntry, entryOwnerEmail, parseAccountList } from '../records/accountLists';
import type { JobHeaders } from './buildJobHeaders';
import type { DeviceJob } from './DeviceJob';
import { fetchWithTimeout } from './fetchWithTimeout';

export const JOB_REQUEST_TIMEOUT_MS = 30_000;

const log = logger.child('DeviceJobs');

export type LeaseAnswer =
  | { kind: 'leased'; jobs: DeviceJob[] }
  | { kind: 'refused'; status: number }
  /** There was no answer. */
  | { kind: 'unreachable' };

export async function requestJobLease(
  base: string,
  headers: JobHeaders,
  freshInstallId: string | null,
): Promise<LeaseAnswer> {
  const query = Object.entries({
    activeAccountKey: getAccountKey(),
    knownAccounts: (await listKnownAccounts()).join(','),
    freshInstall: freshInstallId ? 'true' : 'false',
    freshInstallId: freshInstallId ?? '',
    platform: describePlatform(),
    appVersion: APP_VERSION,
  }).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  try {
    const url = `${base}/api/v1/device-jobs?${query.join('&')}`;
    const response = await fetchWithTimeout(url, { headers }, JOB_REQUEST_TIMEOUT_MS);
    if (!response.ok) return { kind: 'refused', status: response.status };
    const answer = (await response.json()) as { value?: DeviceJob[] };
    return { kind: 'leased', jobs: answer.value ?? [] };
  } catch (error) {
    log.info('device-jobs poll skipped (unreachable):', errorMessage(error));
    return { kind: 'unreachable' };
  }
}

/** The accounts of the signed-in person, each followed by "|" and the address of its environment. */
async function listKnownAccounts(): Promise<string[]> {
  try {
    const [stored, email] = await Promise.all([
      secureStorage.get(STORAGE_KEYS.DISCOVERED_ENVS_FULL),
      secureStorage.get(STORAGE_KEYS.USER_EMAIL),
    ]);
    const owner = (email ?? '').trim().toLowerCase();
    if (!owner) return [];
    const known = new Map<string, string>();
    for (const entry of parseAccountList(stored)) {
      const accountKey = accountKeyOfEntry(entry);
      if (entryOwnerEmail(entry) !== owner || !accountKey || known.has(accountKey)) continue;
      const address = entry.env.environmentUrl?.trim();
      known.set(accountKey, address ? `${accountKey}|${entry.env.environmentUrl}` : accountKey);
    }
    return [...known.values()];
  } catch (error) {
    log.warn('cannot list known accounts:', errorMessage(error));
    return [];
  }
}

/** The platform with the system and browser engine that the page can tell. */
function describePlatform(): string {
  const platform = getRuntimePlatform();
  try {
    const { userAgent } = navigator;
    const system = /\(([^)]*)\)/.exec(userAgent)?.[1]?.replaceAll(';', ',') ?? '';
    const engine = /(Chrome|Firefox|Version)\/[\d.]+/.exec(userAgent)?.[0].replace('/', ' ') ?? '';
    return `${platform} ${system}; ${engine}`.trim();
  } catch {
    return platform;
  }
}
