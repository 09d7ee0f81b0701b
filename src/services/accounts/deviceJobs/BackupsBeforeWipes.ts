import { type DeviceJob, type DeviceJobResult, isForcedWipe, parseJobPayload } from './DeviceJob';

/** The accounts of one lease that are to be backed up before they are wiped: only a forced wipe gets ahead of its backup. */
export class BackupsBeforeWipes {
  private readonly awaited: Set<string | undefined>;

  constructor(jobs: readonly DeviceJob[]) {
    this.awaited = new Set(jobs.filter(isBackupBeforeWipe).map(({ accountKey }) => accountKey));
  }

  holdBack(job: DeviceJob): boolean {
    return job.kind === 'wipe-profile-data' && !isForcedWipe(job) && this.awaited.has(job.accountKey);
  }

  /** A backup that failed for good holds nothing back any more. */
  note(job: DeviceJob, { succeeded, retryable }: DeviceJobResult): void {
    if (isBackupBeforeWipe(job) && (succeeded || retryable === false)) this.awaited.delete(job.accountKey);
  }
}

const isBackupBeforeWipe = (job: DeviceJob) =>
  job.kind === 'upload-db' && parseJobPayload(job)?.wipeAfterUpload === true;
