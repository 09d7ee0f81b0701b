// Sends support a copy of the open account's database with a report of what happened. It never fails its caller: the
// answer says whether the copy arrived and support was told.
import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS, OSTREL_DB_SCHEMA_VERSION } from '../../../config/constants';
import { dbKeyStorageKey, STORAGE_KEYS, userIdStorageKey } from '../../../config/storageKeys';
import { keptCopyReasonsFor } from '../../../database/base/keptCopyReasons';
import { isDatabaseClosedError } from '../../../database/base/openFailures';
import { getAccountKey, getConfig, getEnvironmentName } from '../../../ground/environment/environments';
import { errorMessage, toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY, type LogContext } from '../../../ground/logger/logRecord';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { listPendingChangeSummaries } from '../../../queries/pendingChangeReads';
import { refreshAccessTokenOnce } from '../../api/refreshAccessTokenOnce';
import { expiryClaimOf } from '../../auth/identity/tokenClaims';
import { httpStatusOf, isNoResponseError } from '../../http/requestErrors';
import {
  SUPPORT_DB_NOT_FOUND,
  SUPPORT_DB_STATE_CHANGED,
  uploadAccountDatabaseFiles,
  uploadActiveDatabase,
  uploadDatabaseBytes,
} from './supportDbUpload';
import {
  type FailedPush,
  type SupportCopyReport,
  supportEmailBody,
  supportEmailSubject,
} from './supportEmail';

const PENDING_UNREADABLE = 'Failed to get pending sync operations';
/**
 * Axios codes for a request that got no answer. Only these are reported as 'network'; other
 * failures without a status become 'other'.
 */
const NETWORK_ERROR_CODES = ['ERR_NETWORK', 'ECONNABORTED', 'ETIMEDOUT'];
const OPERATION_NAMES: Record<string, string> = { insert: 'Create', update: 'Update', delete: 'Delete' };

/**
 * The http form carries the status of the refused request, so a 500 reads http-500.
 */
export type NotSentReason =
  | 'no-credentials'
  | 'expired-bearer'
  | 'file-missing'
  | 'state-changed'
  | `http-${number}`
  | 'network'
  | 'other';

export interface EmailDatabaseOptions {
  /**
   * Becomes part of the blob name and the report. The value 'open-wrong-key' also changes the
   * flow: it quiets the warnings and stops at an expired token.
   */
  reason?: string;
  /** Sends every file of the account's database, not only the base. */
  complete?: boolean;
  /** The base is missing: only sidecars are sent. */
  incomplete?: boolean;
  /**
   * Replaces the read of the pending changes, so the open database isn't queried.
   */
  queueSummary?: string;
  /** Sends these bytes instead of files. */
  bytes?: Uint8Array;
  /** Told why nothing was sent. */
  onNotSent?(reason: NotSentReason): void;
}

export interface CopyKeyInfo {
  /** The copy was last opened with the key that the account had before its key last changed. */
  previousKey?: string;
}

interface SenderIdentity {
  userId: string;
  token: string;
  email: string | null;
  /**
   * Words for the report about which key fits the copy, never the key itself.
   */
  keyState: string;
  hasUsableKey: boolean;
  foreignUserId: string | null;
}

const log = logger.child('EmailDatabaseService');

class EmailDatabaseService {
  /**
   * Reads the sender, renews an expired session, uploads the copy and then mails the report.
   * Everything that throws on the way ends in the catch and becomes false plus a reason, so
   * callers must look at the answer.
   */
  async emailDatabase(
    error: Error,
    exceptions: readonly FailedPush[] = [],
    keyInfo?: CopyKeyInfo,
    options: EmailDatabaseOptions = {},
  ): Promise<boolean> {
    const quiet: LogContext[] = options.reason === 'open-wrong-key' ? [BREADCRUMB_ONLY] : [];
    // Returns false so that each exit can report and answer in one statement. An error thrown by
    // the callback is swallowed, or it would break the promise not to fail the caller.
    const notSent = (reason: NotSentReason): false => {
      try {
        options.onNotSent?.(reason);
      } catch {
        // The caller only wants to know; the answer is the same.
      }
      return false;
    };
    log.info('emailDatabase() starting');
    try {
      const sender = await readSender(keyInfo);
      if (!sender) {
        log.warn('emailDatabase aborted: userId or accessToken not available', ...quiet);
        return notSent('no-credentials');
      }
      // Only this reason gives up here. For the others the token is renewed below, so an expired
      // sign-in doesn't block them.
      if (options.reason === 'open-wrong-key' && isExpired(sender.token)) {
        log.note('emailDatabase not sent: the stored sign-in has expired, so the server would refuse it');
        return notSent('expired-bearer');
      }
      await sendCopyAndReport(await renewSession(sender), error, exceptions, options);
      return true;
    } catch (failure) {
      return notSent(reportNotSent(failure, quiet));
    }
  }
}

export const emailDatabaseService = new EmailDatabaseService();

async function sendCopyAndReport(
  sender: SenderIdentity,
  error: Error,
  failedPushes: readonly FailedPush[],
  options: EmailDatabaseOptions,
): Promise<void> {
  const now = new Date();
  // The incomplete flag counts only together with complete; alone it is ignored.
  const isIncomplete = Boolean(options.complete && options.incomplete);
  // Absent parts drop out. User u1 at 1700000000000 with 'user-send' and an incomplete copy gives
  // u1_1700000000000_user-send_incomplete.db; without reason and flag it is u1_1700000000000.db.
  const nameParts = [sender.userId, now.getTime(), options.reason, isIncomplete && 'incomplete'];
  const blobName = `${nameParts.filter(Boolean).join('_')}.db`;
  const report: SupportCopyReport = {
    ...sender,
    blobName,
    sentAt: now.toISOString(),
    reason: options.reason,
    isIncomplete,
    serverHost: hostOf(getConfig().apiBaseUrl),
    keptReasons: keptCopyReasonsFor(getAccountKey()),
    sidecarCopies: [],
    pendingOperations: await describePendingOperations(options),
    error: error.message,
    failedPushes,
  };

  // The report above already holds the pending changes, so they describe the queue from before the
  // upload. The subject and body wait until the names of the copies are known.
  const copies = await uploadCopy(sender.token, blobName, isIncomplete, options);
  log.info('emailDatabase: DB file uploaded to blob storage');
  report.sidecarCopies = copies.filter((name) => name !== blobName);
  const subject = supportEmailSubject(report);
  // Posted last, so support never hears of a copy that isn't there. If this request fails, the
  // answer is false although the files were uploaded.
  await axios.post(
    `${getConfig().apiBaseUrl}/api/database/email_database`,
    {
      DatabaseName: isIncomplete ? copies[0] : blobName,
      EmailSubject: subject,
      EmailBody: supportEmailBody(report),
    },
    {
      headers: { ...requestHeaders(sender.token), 'Content-Type': 'application/json' },
      timeout: API_REQUEST_TIMEOUT_MS,
    },
  );
  log.info(`emailDatabase: finished — ${subject}`);
}

/** Gives the names of the copies in blob storage. */
async function uploadCopy(
  token: string,
  blobName: string,
  isIncomplete: boolean,
  { bytes, complete }: EmailDatabaseOptions,
): Promise<string[]> {
  // Bytes win over complete: they are already the whole copy, and no file is read.
  if (bytes) {
    await uploadDatabaseBytes(bytes, await requestUploadUrl(token, blobName));
    return [blobName];
  }
  if (complete) {
    // Every file gets its own upload address, made from the blob name and its suffix. The base has
    // an empty suffix, so its name is the blob name itself.
    const suffixes = await uploadAccountDatabaseFiles(
      (suffix) => requestUploadUrl(token, blobName + suffix),
      isIncomplete,
    );
    return suffixes.map((suffix) => blobName + suffix);
  }
  await uploadActiveDatabase(await requestUploadUrl(token, blobName));
  return [blobName];
}

async function requestUploadUrl(token: string, blobName: string): Promise<string> {
  const { data } = await axios.get<unknown>(
    `${getConfig().apiBaseUrl}/api/database/get_sas_upload_uri?databaseName=${encodeURIComponent(blobName)}`,
    { headers: requestHeaders(token), timeout: API_REQUEST_TIMEOUT_MS },
  );
  log.info('emailDatabase: obtained SAS upload URI');
  return String(data);
}

/** Null without a user id or a session token. */
async function readSender(keyInfo: CopyKeyInfo | undefined): Promise<SenderIdentity | null> {
  const accountKey = getAccountKey();
  // When the account key is just the environment name, there is no user id of its own to read, and
  // the device-wide one is used.
  const hasOwnIdentity = accountKey !== getEnvironmentName();
  const [accountDbKey, deviceDbKey, accountUserId, deviceUserId, email, token] = await Promise.all([
    secureStorage.get(dbKeyStorageKey(accountKey)),
    secureStorage.get(STORAGE_KEYS.DATABASE_KEY),
    hasOwnIdentity ? secureStorage.get(userIdStorageKey(accountKey)) : null,
    secureStorage.get(STORAGE_KEYS.USER_ID),
    secureStorage.get(STORAGE_KEYS.USER_EMAIL),
    secureStorage.get(STORAGE_KEYS.AUTH_TOKEN),
  ]);
  // An id of blanks only counts as missing.
  const ownUserId = accountUserId?.trim() || null;
  const storedUserId = deviceUserId?.trim() || null;
  const userId = ownUserId ?? storedUserId;
  if (!userId || !token) return null;

  // Set only when both ids exist and differ: with u1 for the account and u2 for the device it is
  // u2, and the stored key is taken to be u2's.
  const foreignUserId = ownUserId && storedUserId && ownUserId !== storedUserId ? storedUserId : null;
  const sender = { userId, token, email, foreignUserId };
  // Checked first, because a known previous key describes the copy whatever ids and keys are
  // stored now.
  if (keyInfo?.previousKey) {
    return {
      ...sender,
      keyState: "the account's previous key, from before it last changed",
      hasUsableKey: true,
    };
  }
  // Comes before the check for stored keys, so a key issued to another user isn't reported as
  // usable.
  if (foreignUserId) {
    const keyState = `(not on this device — the stored key was issued to ${foreignUserId}, not to this account ${userId})`;
    return { ...sender, keyState, hasUsableKey: false };
  }
  if (accountDbKey || deviceDbKey) {
    return { ...sender, keyState: "the account's current key", hasUsableKey: true };
  }
  return { ...sender, keyState: '(unknown)', hasUsableKey: false };
}

/** Nothing else may renew it: while a database can't be opened, nothing syncs. */
async function renewSession(sender: SenderIdentity): Promise<SenderIdentity> {
  if (!isExpired(sender.token)) return sender;
  const token = await refreshAccessTokenOnce().catch(() => null);
  // If the renewal fails, the old token is used and the server decides.
  return token ? { ...sender, token } : sender;
}

async function describePendingOperations({ queueSummary, bytes }: EmailDatabaseOptions): Promise<string[]> {
  // A given summary comes first, even when bytes are sent. Bytes alone skip the query, since the
  // open database's queue would say nothing about them.
  if (queueSummary) return [queueSummary];
  if (bytes) return ['In the copy: it is not the open database'];
  try {
    const changes = await listPendingChangeSummaries();
    return changes.map(
      ({ operation, tableName, recordId }) =>
        `${OPERATION_NAMES[operation] ?? operation} - ${tableName} (${recordId})`,
    );
  } catch (error) {
    // A closed database is an expected state for these sends, so it leaves only a breadcrumb. The
    // report is still sent, with a line saying the queue couldn't be read.
    const context = isDatabaseClosedError(error) ? [BREADCRUMB_ONLY] : [];
    log.warn('failed to get pending sync operations:', errorMessage(error), ...context);
    return [PENDING_UNREADABLE];
  }
}

/**
 * Turns a failure into the reason for the caller and decides how loudly it is logged. The two file
 * conditions are recognised by their message and return before any HTTP status is looked at.
 */
function reportNotSent(failure: unknown, quiet: readonly LogContext[]): NotSentReason {
  const message = errorMessage(failure, '');
  if (message === SUPPORT_DB_NOT_FOUND) {
    log.warn('emailDatabase: DB file not found at expected path, skipping upload', ...quiet);
    return 'file-missing';
  }
  if (message === SUPPORT_DB_STATE_CHANGED) {
    log.note('emailDatabase: a database file appeared after the check, skipping upload');
    return 'state-changed';
  }
  const status = httpStatusOf(failure);
  const isNetworkFailure =
    isNoResponseError(failure) && NETWORK_ERROR_CODES.includes((failure as { code?: string }).code ?? '');
  // Refused sign-ins and network trouble are logged as breadcrumbs whatever the reason for the
  // send was.
  const isExpected = status === 401 || status === 403 || isNetworkFailure;
  const context = isExpected ? [BREADCRUMB_ONLY] : quiet;
  log.warn('emailDatabase: upload/send failed', toLoggableError(failure), ...context);
  if (status !== undefined) return `http-${status}`;
  return isNetworkFailure ? 'network' : 'other';
}

/**
 * The claim is in seconds and the clock in milliseconds, hence the factor. A token without the
 * claim counts as still valid, and one that expires at this very moment as expired.
 */
function isExpired(token: string): boolean {
  const expiresAt = expiryClaimOf(token);
  return expiresAt !== undefined && expiresAt * 1000 <= Date.now();
}

function hostOf(url: string): string {
  try {
    // Text that doesn't parse as a URL is shown whole, so the report still names the server.
    return new URL(url).host;
  } catch {
    return url;
  }
}

const requestHeaders = (token: string) => ({
  Authorization: `Bearer ${token}`,
  DbSchemaVersion: OSTREL_DB_SCHEMA_VERSION,
});
