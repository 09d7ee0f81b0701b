// Tells the server of finished wipes. Only the person whose account it was can report one, so that a report may be owed
// until that person is signed in again, or until nobody on this device is that person.
import { getBrevanApiBaseUrl } from '../../../ground/environment/brevanApi';
import { getAccountKey } from '../../../ground/environment/environments';
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { accountKeyOfEntry, entryOwnerEmail } from '../records/accountLists';
import { getInstallationId } from '../records/deviceIdentity';
import { buildJobHeaders, type JobHeaders } from './buildJobHeaders';
import { fetchWithTimeout } from './fetchWithTimeout';
import { JOB_REQUEST_TIMEOUT_MS } from './leaseJobs';
import { listedAccountsStrict } from './listedAccounts';
import { type OwedWipeRecord, owedWipes } from './owedWipes';

/**
 * Where and as whom a report is sent. It is built ahead of the wipe, because signing the account
 * out takes away the session that the headers depend on.
 */
export interface ReportContext {
  base: string;
  headers: JobHeaders;
}

const log = logger.child('DeviceJobs');

/** Null unless the open account's owner is that person. */
export async function wipeReportContext(who: string | undefined): Promise<ReportContext | null> {
  const listed = await listedAccountsStrict();
  const open = listed.find((entry) => accountKeyOfEntry(entry) === getAccountKey());
  const owner = open ? entryOwnerEmail(open) : '';
  // Only hashes are compared, since the wipe record holds no e-mail address. No open account, an
  // entry without an owner, or a record without `who` all give null.
  if (!who || !owner || hashedIdentity(owner) !== who) return null;
  const base = getBrevanApiBaseUrl();
  // Without a base address no headers are built, so the one check below covers both.
  const headers = base ? await buildJobHeaders() : null;
  return headers ? { base, headers } : null;
}

/** True when the server knows of every job. */
export async function reportWipedJobs(
  context: ReportContext | null,
  accountKey: string,
  jobIds: readonly string[],
): Promise<boolean> {
  // Not an error: the report simply stays owed until the right person has their account open.
  if (!context) return false;
  for (const jobId of jobIds) {
    // A wipe without a job id has nothing to report, and counts as reported.
    if (!jobId) continue;
    const url = `${context.base}/api/v1/device-jobs/${encodeURIComponent(jobId)}/result`;
    const body = JSON.stringify({ succeeded: true, accountKey });
    try {
      const request = { method: 'POST', headers: context.headers, body };
      // The first failure ends the run. With three jobs and a 500 for the second, the first is
      // reported, the third isn't tried, and the answer is false; a retry with the same list posts
      // the first again.
      if (!(await fetchWithTimeout(url, request, JOB_REQUEST_TIMEOUT_MS)).ok) return false;
    } catch {
      return false;
    }
    log.info(`device-jobs: reported wiped job ${jobId} done`);
  }
  return true;
}

/**
 * Goes through the reports still owed and drops those that are sent or that nobody here can send
 * any more. Unlike `reportMixedSlotOnce` it can reject, for instance when the accounts can't be
 * listed; the records then stay as they are.
 */
export async function sendOwedWipeReports(): Promise<void> {
  const owed = (await owedWipes.read()).filter((record) => record.reportOwed);
  if (owed.length === 0) return;
  const people = new Set(
    (await listedAccountsStrict()).map((entry) => hashedIdentity(entryOwnerEmail(entry))),
  );
  for (const record of owed) {
    const { who, accountKey, jobId } = record;
    // The order matters: a record without a person, or whose person has no account here, is
    // settled without a request. If the person is listed but another person's account is open, the
    // context is null, the report returns false and the record stays.
    const isSettled =
      !who || !people.has(who) || (await reportWipedJobs(await wipeReportContext(who), accountKey, [jobId]));
    if (isSettled) await removeReportRecord(record);
  }
}

/**
 * Filters the list as it is at the time of the change, not the one read before the requests. A
 * record of the same account and job that owes no report is left alone.
 */
function removeReportRecord({ accountKey, jobId }: OwedWipeRecord): Promise<unknown> {
  return owedWipes.change((records) =>
    records.filter(
      (record) => !(record.reportOwed && record.accountKey === accountKey && record.jobId === jobId),
    ),
  );
}

/** Never rejects. */
export async function reportMixedSlotOnce(accountKey: string, jobId: string): Promise<void> {
  try {
    let isFirst = false;
    await owedWipes.change((records) => {
      const own = records.filter((record) => record.accountKey === accountKey);
      // Looked up in the same change that sets the mark, and before the mark is set; a separate
      // read could let two callers both count as first.
      isFirst = !own.some((record) => record.mixedSlotReported);
      // Marks all records of the account, so a later job for it doesn't warn again.
      return records.map((record) =>
        record.accountKey === accountKey ? { ...record, mixedSlotReported: true as const } : record,
      );
    });
    if (!isFirst) return;
    log.warn('remote wipe: a shared browser slot with a mixed owners record is kept; the wipe stays owed', {
      reason: 'mixed-shared-slot',
      jobId,
      installationId: await getInstallationId().catch(() => 'unknown'),
    });
  } catch (error) {
    log.note('device-jobs: could not record the mixed-shared-slot report', errorMessage(error));
  }
}
