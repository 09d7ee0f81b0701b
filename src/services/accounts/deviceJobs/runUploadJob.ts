// Sends a copy of an account's database to the blob that the server chose. The copy is whole: the log of an open
// database is folded in first, and that of a closed one travels beside it.

import { databaseService } from '../../../database/databaseService';
import { probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { drainCommands, runWithAdmissionClosed } from '../../../ground/platform/commandGate';
import { freezeAccount } from '../records/frozenAccounts';
import { newUploadAttemptId, uploadDatabaseFile } from '../supportCopies/supportDbUpload';
import { buildJobHeaders } from './buildJobHeaders';
import { type DeviceJob, type DeviceJobResult, failed, parseJobPayload } from './DeviceJob';
import { JobStopped } from './JobStopped';
import { requestUploadUrl, type SidecarPart, storageUploadFailure, type UploadTarget } from './uploadAnswers';

const DRAIN_TIMEOUT_MS = 15_000;
const SIDECAR_PARTS: readonly SidecarPart[] = ['wal', 'shm'];

/** "unfolded": closed everywhere, with changes that lie only in its log. */
type LogState = 'clean' | 'busy' | 'unfolded';

const log = logger.child('DeviceJobs');

export async function runUploadJob(job: DeviceJob): Promise<DeviceJobResult> {
  try {
    return await upload(job);
  } catch (error) {
    if (error instanceof JobStopped) return error.result;
    throw error;
  }
}

async function upload(job: DeviceJob): Promise<DeviceJobResult> {
  const accountKey = job.accountKey || getAccountKey();
  const payload = parseJobPayload(job);
  if (!payload) throw stop('upload-db payload was not valid JSON');
  const { blobName, wipeAfterUpload } = payload;
  if (typeof blobName !== 'string' || !blobName) throw stop('upload-db payload had no blobName');
  if (wipeAfterUpload === true) {
    if (!job.accountKey) throw stop('a backup before a wipe must name its account');
    await freezeForBackup(accountKey);
  }

  const headers = await buildJobHeaders();
  if (!headers) throw stopForNow('no auth/device headers available');
  if (!isDesktopDbAvailable()) throw stop('database upload is not supported in a browser tab');
  const fileName = dbFilenameForEnv(accountKey);
  if (!(await databaseFileExists(fileName))) throw stop('No database for this account');

  const logState = await foldLog(accountKey, fileName);
  if (logState === 'busy') throw pendingLogContents();
  const target = { base: getBrevanApiBaseUrl(), headers, jobId: job.jobId, accountKey, blobName };
  const parts = await sendDatabase(target, fileName, logState);
  return {
    succeeded: true,
    resultJson: JSON.stringify({ blobName, ...(parts.length > 0 && { parts }) }),
  };
}

/** After it nothing changes the account any more, in any window. */
async function freezeForBackup(accountKey: string): Promise<void> {
  const isOpen = accountKey === getAccountKey();
  await runWithAdmissionClosed(async () => {
    if (isOpen && !(await drainCommands(DRAIN_TIMEOUT_MS))) {
      throw stopForNow('saves in progress had not finished before the backup');
    }
    try {
      await freezeAccount(accountKey);
    } catch (error) {
      log.note('upload-db: could not freeze the account before its backup:', errorMessage(error));
      throw stopForNow('could not freeze the account before its backup');
    }
    if (!isOpen) return;
    await databaseService.settleQueuedWrites();
    // Writes that were queued while the first ones settled.
    await databaseService.settleQueuedWrites();
  });
}

async function databaseFileExists(fileName: string): Promise<boolean> {
  try {
    return (await probeDesktopDbFile(fileName)).exists;
  } catch (error) {
    log.note('upload-db: desktop database probe failed:', errorMessage(error));
    throw stopForNow('database probe failed; see device logs');
  }
}

async function foldLog(accountKey: string, fileName: string): Promise<LogState> {
  const isOpenHere = accountKey === getAccountKey();
  if (isOpenHere) {
    try {
      const [row] = await databaseService.executeSql<{ busy?: number }>('PRAGMA wal_checkpoint(TRUNCATE)');
      if (!row?.busy) return 'clean';
      log.warn('upload-db: WAL checkpoint could not finish; deferring the upload');
      return 'busy';
    } catch (error) {
      log.warn('upload-db: WAL checkpoint unavailable:', errorMessage(error));
    }
  }
  if (!(await sidecarExists(fileName, 'wal'))) return 'clean';
  const isInUse =
    (isOpenHere && databaseService.isReady()) ||
    (await databaseService.isAccountOpenElsewhere(accountKey).catch(() => true));
  if (!isInUse) return 'unfolded';
  log.warn('upload-db: the database is open and its -wal could not be folded now; deferring the upload');
  return 'busy';
}

/** Gives the sidecars that the server holds beside the database. */
async function sendDatabase(
  target: UploadTarget,
  fileName: string,
  logState: LogState,
): Promise<SidecarPart[]> {
  const attemptId = newUploadAttemptId();
  const parts = logState === 'unfolded' ? await sendSidecars(target, fileName, attemptId) : [];
  const answer = await requestUploadUrl(target);
  if (answer.kind === 'url') {
    await sendFile(fileName, answer.url, attemptId);
    log.info(`upload-db: database uploaded to storage as ${target.blobName}`);
  } else if (logState === 'clean') {
    // An earlier attempt sent the database: ask which sidecars it sent with it.
    for (const part of SIDECAR_PARTS) {
      if ((await requestUploadUrl(target, part)).kind === 'already-uploaded') parts.push(part);
    }
  }
  return parts;
}

async function sendSidecars(
  target: UploadTarget,
  fileName: string,
  attemptId: string,
): Promise<SidecarPart[]> {
  const sent: SidecarPart[] = [];
  for (const part of SIDECAR_PARTS) {
    if (part === 'shm' && !(await sidecarExists(fileName, part))) continue;
    const answer = await requestUploadUrl(target, part);
    if (answer.kind === 'database-uploaded') continue;
    if (answer.kind === 'refused') {
      log.note(`upload-db: the server cannot take the -${part} file (${answer.why})`);
      log.warn('upload-db: pending -wal contents cannot be folded now; deferring the upload');
      throw pendingLogContents();
    }
    if (answer.kind === 'url') {
      await sendFile(`${fileName}-${part}`, answer.url, attemptId, part);
      log.info(`upload-db: -${part} uploaded to storage beside ${target.blobName}`);
    }
    sent.push(part);
  }
  return sent;
}

async function sendFile(fileName: string, url: string, attemptId: string, part?: SidecarPart): Promise<void> {
  try {
    await uploadDatabaseFile(fileName, url, attemptId);
  } catch (error) {
    throw storageUploadFailure(error, url, part);
  }
}

async function sidecarExists(fileName: string, part: SidecarPart): Promise<boolean> {
  return probeDesktopDbFile(`${fileName}-${part}`).then(
    ({ exists }) => exists,
    () => false,
  );
}

const stop = (reason: string) => new JobStopped(failed(reason, { retryable: false }));
const stopForNow = (reason: string) => new JobStopped(failed(reason, { retryable: true }));
const pendingLogContents = () =>
  stopForNow('database has pending WAL contents; retried after the device folds them');
