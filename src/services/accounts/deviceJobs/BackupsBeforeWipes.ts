import { type DeviceJob, type DeviceJobResult, parseJobPayload } from './DeviceJob';

/** The accounts of one lease that are to be backed up before they are wiped: no wipe gets ahead of its backup. */
export class BackupsBeforeWipes {
  private readonly awaited: Set<string | undefined>;

  constructor(jobs: readonly DeviceJob[]) {
    this.awaited = new Set(jobs.filter(isBackupBeforeWipe).map(({ accountKey }) => accountKey));
  }

  holdBack({ kind, accountKey }: DeviceJob): boolean {
    return kind === 'wipe-profile-data' && this.awaited.has(accountKey);
  }

  /** A backup that failed for good holds nothing back any more. */
  note(job: DeviceJob, { succeeded, retryable }: DeviceJobResult): void {
    if (isBackupBeforeWipe(job) && (succeeded || retryable === false)) this.awaited.delete(job.accountKey);
  }
}

const isBackupBeforeWipe = (job: DeviceJob) =>
  job.kind === 'upload-db' && parseJobPayload(job)?.wipeAfterUpload === true;
