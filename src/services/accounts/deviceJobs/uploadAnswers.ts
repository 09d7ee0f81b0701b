// What an answer of the job server or of blob storage means for an upload: whether it is worth another try, and what the
// server already holds.
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import type { JobHeaders } from './buildJobHeaders';
import { failed } from './DeviceJob';
import { fetchWithTimeout } from './fetchWithTimeout';
import { JobStopped } from './JobStopped';
import { JOB_REQUEST_TIMEOUT_MS } from './leaseJobs';

const STORAGE_RETRY_PATTERN = /AuthorizationPermissionMismatch|not valid in the specified time frame|expir/i;

/** The database's write-ahead log and its index, sent beside it when the log could not be folded in. */
export type SidecarPart = 'wal' | 'shm';

export type UploadUrlAnswer =
  | { kind: 'url'; url: string }
  | { kind: 'already-uploaded' }
  /** The server cannot take this sidecar. */
  | { kind: 'refused'; why: string }
  /** The database itself was uploaded before: its sidecars come too late. */
  | { kind: 'database-uploaded' };

export interface UploadTarget {
  base: string;
  headers: JobHeaders;
  jobId: string;
  accountKey: string;
  blobName: string;
}

const log = logger.child('DeviceJobs');

/** Stops the job when there is no usable answer. */
export async function requestUploadUrl(target: UploadTarget, part?: SidecarPart): Promise<UploadUrlAnswer> {
  const { base, headers, jobId, accountKey, blobName } = target;
  const label = part ? `-${part} upload URL request` : 'upload URL request';
  const jobUrl = `${base}/api/v1/device-jobs/${encodeURIComponent(jobId)}/database/upload-url`;
  const url = `${jobUrl}?accountKey=${encodeURIComponent(accountKey)}${part ? `&part=${part}` : ''}`;
  let response: Response;
  let answer: { url?: string; blobName?: string; alreadyUploaded?: boolean; code?: string } | null;
  try {
    response = await fetchWithTimeout(url, { method: 'POST', headers }, JOB_REQUEST_TIMEOUT_MS);
    answer = response.ok ? await response.json() : await response.json().catch(() => null);
  } catch (error) {
    log.note(`upload-db: ${label} failed:`, errorMessage(error));
    throw new JobStopped(failed(`${label} failed; see device logs`, { retryable: true }));
  }
  if (!response.ok) {
    if (part && response.status === 409 && answer?.code === 'DatabaseAlreadyUploaded') {
      return { kind: 'database-uploaded' };
    }
    if (part && (response.status === 409 || response.status === 400)) {
      return { kind: 'refused', why: `HTTP ${response.status}` };
    }
    throw uploadFailureForStatus(label, response.status);
  }
  if (part && answer?.blobName !== `${blobName}-${part}`) {
    return { kind: 'refused', why: 'answered for another blob' };
  }
  if (answer?.alreadyUploaded) {
    const what = part ? `the -${part} file` : 'this upload';
    log.info(`upload-db: server already holds ${what}; counting it as sent`);
    return { kind: 'already-uploaded' };
  }
  if (!answer?.url) throw new JobStopped(failed('upload URL response had no url', { retryable: true }));
  return { kind: 'url', url: answer.url };
}

/** A refusal for good, unless the status is a passing one or named as worth another try. */
export function uploadFailureForStatus(
  label: string,
  status: number,
  retryableStatuses: readonly number[] = [],
): JobStopped {
  const isPermanent = status >= 400 && status < 500 && ![408, 429, ...retryableStatuses].includes(status);
  const context = isPermanent ? { status } : { status, ...BREADCRUMB_ONLY };
  log.warn(`upload-db: ${label} returned HTTP ${status}`, context);
  return new JobStopped(failed(`${label} returned HTTP ${status}`, { retryable: !isPermanent }));
}

/** Why the file did not reach blob storage, from the error of its upload. */
export function storageUploadFailure(error: unknown, url: string, part?: SidecarPart): JobStopped {
  const message = errorMessage(error, '');
  if (message === 'SUPPORT_DB_NOT_FOUND') {
    return new JobStopped(
      part
        ? failed(`the -${part} file went away before its upload`, { retryable: true })
        : failed('No database for this account', { retryable: false }),
    );
  }
  const status = Number(/^Server returned (\d{3})/.exec(message)?.[1]);
  if (status) {
    const isPassing = storageRetryable(status, message) || (status === 403 && sasExpired(url));
    return uploadFailureForStatus('storage upload', status, isPassing ? [status] : []);
  }
  log.note('upload-db: desktop upload failed:', message);
  return new JobStopped(failed('storage upload failed; see device logs', { retryable: true }));
}

function storageRetryable(status: number, text: string): boolean {
  if (status === 409) return text.includes('BlobAlreadyExists');
  return status === 403 && STORAGE_RETRY_PATTERN.test(text);
}

function sasExpired(url: string): boolean {
  try {
    return Date.parse(new URL(url).searchParams.get('se') ?? '') <= Date.now();
  } catch {
    return false;
  }
}
