// Polls for work that the organisation has for this installation, runs it in order and reports each result. No failure of a
// poll reaches its caller: what was not reported comes again, and the ledger then answers it.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { singleFlight } from '../../../shared/calls/singleFlight';
import { steadyNow } from '../../../shared/time/steadyClock';
import { syncService } from '../../sync/syncService';
import { runLifecycleStep } from '../accountLifecycle';
import { clearFreshInstall, getFreshInstallEventId } from '../records/deviceIdentity';
import { BackupsBeforeWipes } from './BackupsBeforeWipes';
import { buildJobHeaders, type JobHeaders } from './buildJobHeaders';
import { checkFreezeLift } from './checkFreezeLift';
import { rememberCompletedJobs } from './completedJobs';
import { type DeviceJob, type DeviceJobResult, deferred, failed, isForcedWipe, SUCCEEDED } from './DeviceJob';
import { fetchWithTimeout } from './fetchWithTimeout';
import { labelUntaggedLocalState } from './labelUntaggedLocalState';
import { JOB_REQUEST_TIMEOUT_MS, requestJobLease } from './leaseJobs';
import { holdFinishingWhileOwed, isFinishingHeld, recordOwedWipe } from './owedWipes';
import { runUploadJob } from './runUploadJob';
import { runWipeJob } from './runWipeJob';
import { finishOwedWipes, namesAnIdentity } from './settleOwedWipe';
import { sendOwedWipeReports } from './wipeReports';

/** The server doesn't serve this installation or account. */
const REFUSED_STATUSES = [403, 404, 410];
/** Where the app is never closed, nobody signs in for weeks: an order to wipe a lost machine would not reach it. */
const REFUSAL_MS = 24 * 60 * 60_000;

/**
 * Not a success, so the wipe stays out of the ledger and can run when it is delivered again.
 */
const WAITING_FOR_BACKUP = deferred("Waiting for the account's backup");

export type PollReason = 'full-login' | 'env-switch' | 'lock-screen';

const log = logger.child('DeviceJobs');

class DeviceJobsService {
  /** As `steadyNow` tells it. */
  private refusedUntil = 0;
  /** Changes with every sign-in or switch: an answer from before it no longer refuses anything. */
  private callerGeneration = 0;

  /**
   * Overlapping calls share one run, so two triggers don't lease and run the same jobs side by
   * side.
   */
  readonly poll = singleFlight(() => this.pollOnce());

  /**
   * Returns at once: a poll ends without waiting for the check, and a failed check leaves the
   * freeze in place.
   */
  readonly liftStaleFreeze = (base: string, headers: JobHeaders, generation: number): void => {
    this.checkStaleFreeze(base, headers, generation).catch((error: unknown) =>
      log.info(
        'device-jobs: the stale-freeze check failed; the freeze stays:',
        errorMessage(error),
        BREADCRUMB_ONLY,
      ),
    );
  };

  /**
   * The generation is compared when `checkFreezeLift` asks, not when it starts, so a switch in
   * between is noticed.
   */
  private readonly checkStaleFreeze = singleFlight((base: string, headers: JobHeaders, generation: number) =>
    checkFreezeLift(base, headers, () => generation === this.callerGeneration),
  );

  /**
   * The new generation matters for a request already under way. If it left at generation 3 and a
   * switch makes it 4, a 403 that arrives afterwards is only logged and doesn't silence the new
   * sign-in.
   */
  clearRefusal(): void {
    this.refusedUntil = 0;
    this.callerGeneration += 1;
  }

  /**
   * Owed wipes and the labelling of local state come before the refusal check, so they go on where
   * the server refuses this installation or no base URL is set. The generation is taken before the
   * first request.
   */
  async pollOnce(): Promise<void> {
    if (!isFinishingHeld()) {
      await finishOwedWipes();
      await holdFinishingWhileOwed();
    }
    await labelUntaggedLocalState();
    const base = getBrevanApiBaseUrl();
    if (!base || steadyNow() < this.refusedUntil) return;
    const generation = this.callerGeneration;
    // Reports left over from earlier wipes are tried first; a failure must not keep new jobs from
    // being leased.
    await sendOwedWipeReports().catch(() => undefined);
    await preferencesStorage.init();
    const freshInstallId = await getFreshInstallEventId();
    const headers = await buildJobHeaders();
    if (!headers) return;
    const jobs = await this.leaseJobs(base, headers, freshInstallId, generation);
    if (!jobs) return;
    // Cleared only after a lease was answered. An unreachable or refusing server leaves the flag,
    // and the next poll sends the id again.
    if (freshInstallId) {
      await clearFreshInstall().catch((error: unknown) =>
        log.warn('could not clear fresh-install flag:', error),
      );
    }
    if (jobs.length > 0) await this.runJobs(base, headers, jobs);
    this.liftStaleFreeze(base, headers, generation);
  }

  /** Null when nothing was leased. */
  async leaseJobs(
    base: string,
    headers: JobHeaders,
    freshInstallId: string | null,
    generation: number,
  ): Promise<DeviceJob[] | null> {
    const answer = await requestJobLease(base, headers, freshInstallId);
    if (answer.kind === 'leased') return answer.jobs;
    if (answer.kind === 'unreachable') return null;
    const { status } = answer;
    // A 410 of the current generation stops polling for 24 hours. A 500, or a 410 from before a
    // switch, is only logged, and the next poll asks again.
    if (REFUSED_STATUSES.includes(status) && generation === this.callerGeneration) {
      this.refusedUntil = steadyNow() + REFUSAL_MS;
      log.note(
        `device-jobs poll returned HTTP ${status}; not polling again until the next login or environment switch, or for a day`,
        { status },
      );
    } else {
      log.note(`device-jobs poll returned HTTP ${status}`, { status });
    }
    return null;
  }

  /** Never rejects. */
  async report(base: string, headers: JobHeaders, jobId: string, result: DeviceJobResult): Promise<void> {
    // A lost report costs no second run: a job that succeeded is in the ledger and is answered
    // from there when it comes back.
    try {
      const url = `${base}/api/v1/device-jobs/${encodeURIComponent(jobId)}/result`;
      const request = { method: 'POST', headers, body: JSON.stringify(result) };
      const { ok, status } = await fetchWithTimeout(url, request, JOB_REQUEST_TIMEOUT_MS);
      if (ok) return;
      log.note(`report for job ${jobId} returned HTTP ${status}; it will be redelivered`, { status });
    } catch (error) {
      log.note(`could not report job ${jobId}; it will be redelivered:`, error);
    }
  }

  private async runJobs(base: string, headers: JobHeaders, jobs: readonly DeviceJob[]): Promise<void> {
    log.info(`device-jobs: ${jobs.length} job(s) leased`);
    const stored = preferencesStorage.getObject<unknown>(STORAGE_KEYS.DEVICE_JOBS_COMPLETED);
    // Anything stored that isn't a list counts as an empty ledger.
    const completed = new Set<unknown>(Array.isArray(stored) ? stored : []);
    const open = jobs.filter(({ jobId }) => !completed.has(jobId));
    const backups = new BackupsBeforeWipes(open);
    // All forced wipes are recorded before the first job runs. If the app stops during the first
    // of three jobs, a forced wipe in third place is owed already.
    for (const job of open) await recordLeasedForcedWipe(job);

    const newlyCompleted: string[] = [];
    // Goes through all leased jobs, not only the open ones: a finished job still needs its answer
    // and gets `SUCCEEDED` without running.
    for (const job of jobs) {
      let result = SUCCEEDED;
      if (!completed.has(job.jobId)) {
        result = backups.holdBack(job) ? WAITING_FOR_BACKUP : await runJob(job);
        // Each result is noted in order, so that `holdBack` can judge a later wipe by how its
        // backup went.
        backups.note(job, result);
        if (result.succeeded) {
          // Added inside the loop too, so a job that appears twice in one lease runs once.
          completed.add(job.jobId);
          newlyCompleted.push(job.jobId);
        }
      }
      // The key named by the result wins over the job's; with neither, the field is left out.
      const accountKey = result.accountKey ?? job.accountKey;
      await this.report(base, headers, job.jobId, { ...result, ...(accountKey && { accountKey }) });
    }
    await rememberCompletedJobs(newlyCompleted).catch((error: unknown) =>
      log.warn('could not persist completed-job ledger:', error),
    );
  }
}

export const deviceJobsService = new DeviceJobsService();

/** Starts a poll and waits for nothing. */
export function triggerDeviceJobsPoll(reason: PollReason): void {
  // Comes before the pause check, so a sign-in during a pause still lifts the refusal for the next
  // poll.
  if (reason !== 'lock-screen') deviceJobsService.clearRefusal();
  if (syncService.paused) return;
  log.info(`device-jobs poll trigger: ${reason}`);
  deviceJobsService.poll().catch(() => undefined);
}

async function runJob(job: DeviceJob): Promise<DeviceJobResult> {
  const { kind, jobId } = job;
  // An error becomes a retryable failure of this one job, and the jobs after it still run.
  const result = await dispatch(job).catch((error: unknown) =>
    failed(errorMessage(error), { retryable: true }),
  );
  if (result.succeeded) {
    log.info(`job ${kind} ${jobId} succeeded`);
    return result;
  }
  // A failure that doesn't say counts as retryable. Only a final one is logged as a full warning;
  // the others leave a breadcrumb.
  const { retryable = true, failureReason = 'no reason given' } = result;
  log.warn(
    `job ${kind} ${jobId} failed (retryable=${retryable}): ${failureReason}`,
    ...(retryable ? [BREADCRUMB_ONLY] : []),
  );
  return result;
}

async function dispatch(job: DeviceJob): Promise<DeviceJobResult> {
  switch (job.kind) {
    case 'upload-db':
      return runUploadJob(job);
    case 'wipe-profile-data':
      return runLifecycleStep(() => runWipeJob(job), 'wipe');
    default:
      return failed(`unsupported job kind '${job.kind}'`, { retryable: false });
  }
}

/** Owed from now on: an app that stops before the job runs finishes it all the same. */
async function recordLeasedForcedWipe(job: DeviceJob): Promise<void> {
  const { accountKey, jobId } = job;
  // A plain wipe is left out because it may still have to wait for unsynced changes or a backup.
  if (!accountKey || !namesAnIdentity(accountKey) || !isForcedWipe(job)) return;
  try {
    await recordOwedWipe({ accountKey, jobId, forced: true });
  } catch (error) {
    // Not being able to record it doesn't stop the poll; the job still gets its turn.
    log.warn('device-jobs: could not record a leased forced wipe as owed:', errorMessage(error));
  }
}
