// Lifts the freeze of the open account when the organisation gave the access back: the server answers the person again, and
// no job that takes the access away is due. A freeze that was called off half-way goes, too. A freeze or a wipe that happens
// meanwhile wins.
import { PULL_FEATURE_FLAGS_PATH } from '../../../ground/environment/brevanApi';
import { getAccountKey } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { readmitAccounts } from '../readmitAccounts';
import { freezeState, freezeToken, withAccountFreezeLock } from '../records/frozenAccounts';
import { supportSessionId } from '../records/supportSession';
import { JOB_ACCOUNT_HEADER, type JobHeaders } from './buildJobHeaders';
import { type DeviceJob, parseJobPayload } from './DeviceJob';
import { fetchWithTimeout } from './fetchWithTimeout';
import { hasOwedWipe, owedWipes } from './owedWipes';

const CHECK_INTERVAL_MS = 60_000;
const CHECK_TIMEOUT_MS = 10_000;
const TERMINAL_STATUSES = ['Completed', 'Failed', 'Expired', 'Skipped'];

const log = logger.child('DeviceJobs');
/**
 * Kept in memory for each account, so the first check after a start of the app is not delayed.
 */
const lastChecks = new Map<string, number>();

/** Never rejects. */
export async function checkFreezeLift(
  base: string,
  headers: JobHeaders,
  isCurrentCaller: () => boolean,
): Promise<void> {
  const accountKey = headers[JOB_ACCOUNT_HEADER] ?? '';
  // Asked again after the requests, since each of its conditions can change while they run.
  const mayLift = () =>
    accountKey === getAccountKey() &&
    isCurrentCaller() &&
    freezeState(accountKey) !== null &&
    !supportSessionId();
  // An account without an earlier check counts from 0 and passes. After a check at 100,000 ms, a
  // call at 150,000 returns and one at 160,000 goes on.
  if (!mayLift() || Date.now() - (lastChecks.get(accountKey) ?? 0) < CHECK_INTERVAL_MS) return;
  // Set before the requests, so that a failed check waits out the interval as well and a second
  // call meanwhile does not start another.
  lastChecks.set(accountKey, Date.now());
  const token = freezeToken(accountKey);
  try {
    if (await hasOwedWipe(accountKey)) return;
    if (!(await isAccessBack(base, headers))) return;
    await withAccountFreezeLock(() =>
      owedWipes.exclusively(async () => {
        // The answers may be old by the time both locks are held. A wipe that became owed, a
        // switch of accounts or a freeze with another token since then leaves the freeze in place.
        if ((await hasOwedWipe(accountKey)) || !mayLift() || freezeToken(accountKey) !== token) return;
        log.info(
          "device-jobs: Vima access is back and no revoke step is due; lifting the account's freeze",
          BREADCRUMB_ONLY,
        );
        readmitAccounts([accountKey]);
      }),
    );
  } catch (error) {
    log.info(
      "device-jobs: could not check whether a frozen account's access is back:",
      errorMessage(error),
      BREADCRUMB_ONLY,
    );
  }
}

async function isAccessBack(base: string, headers: JobHeaders): Promise<boolean> {
  const flags = await fetchWithTimeout(base + PULL_FEATURE_FLAGS_PATH, { headers }, CHECK_TIMEOUT_MS);
  if (!flags.ok) return false;
  const inbox = await fetchWithTimeout(`${base}/api/v1/device-jobs/inbox`, { headers }, CHECK_TIMEOUT_MS);
  if (!inbox.ok) return false;
  const { jobs } = (await readBody(inbox)) as { jobs?: DeviceJob[] };
  // An answer without a list of jobs proves nothing and counts as no access.
  return Array.isArray(jobs) && !jobs.some(isRevokeStepDue);
}

/** The answer's own time limit does not count for a body that trickles in. */
async function readBody(response: Response): Promise<unknown> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(
      () => reject(new Error(`the response body did not arrive within ${CHECK_TIMEOUT_MS} ms`)),
      CHECK_TIMEOUT_MS,
    );
  });
  try {
    // If the time runs out first, the rejection ends in the catch of checkFreezeLift and the
    // account stays frozen until a later check.
    return await Promise.race([response.json(), timeout]);
  } finally {
    clearTimeout(timer);
  }
}

/** Doubt counts as due. */
function isRevokeStepDue(job: DeviceJob): boolean {
  // A missing or unfamiliar status goes on to the payload. There, an upload without
  // wipeAfterUpload or a wipe without force does not hold up the lift.
  if (job.status && TERMINAL_STATUSES.includes(job.status)) return false;
  const payload = parseJobPayload(job);
  if (!payload) return true;
  return (
    (job.kind === 'upload-db' && payload.wipeAfterUpload === true) ||
    (job.kind === 'wipe-profile-data' && payload.force === true)
  );
}
