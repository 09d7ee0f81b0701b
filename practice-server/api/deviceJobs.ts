// Jobs that support gives to a device: sending its database, or wiping an account's data.

import type { PracticeWorld } from '../PracticeWorld';
import { bearerOf, jsonBody, type PracticeApp, Refusal } from './PracticeApi';

/**
 * Suffix for the `part` of a database: "wal" turns the name "job-1" into "job-1-wal". Without a
 * part nothing is added.
 */
const PART_SUFFIXES: Record<string, string> = { wal: '-wal', shm: '-shm' };

export function addDeviceJobRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.use('/api/v1/device-jobs/*', async (c, next) => {
    // Called for its effect alone, as the result isn't used. The missing headers below are
    // reported, but the request still goes on.
    bearerOf(c);
    for (const name of ['X-Device-Instance-Id', 'X-Brevan-Org-Id', 'X-Device-Env-Key']) {
      if (!c.req.header(name)) c.get('report')('header', `${name} is missing`);
    }
    await next();
  });

  app.get('/api/v1/device-jobs', (c) => {
    // A known account is its key, often followed by "|" and the address of its environment.
    const accounts = (c.req.query('knownAccounts') ?? '').split(',').map((account) => account.split('|')[0]);
    accounts.push(c.req.query('activeAccountKey'));
    // A job without an account key goes to whichever device asks. One with a key needs that key
    // among the known accounts or as the active one.
    const jobs = world.jobs.filter(
      (job) => job.status === 'Pending' && (!job.accountKey || accounts.includes(job.accountKey)),
    );
    return c.json({ value: jobs });
  });

  app.get('/api/v1/device-jobs/inbox', (c) => c.json({ jobs: world.jobs }));

  app.post('/api/v1/device-jobs/:job/result', async (c) => {
    const job = world.jobs.find(({ jobId }) => jobId === c.req.param('job'));
    if (!job) throw new Refusal(404, { code: 'JobNotFound' });
    const result = await jsonBody(c);
    job.results.push(result);
    // Only an explicit `retryable: false` that isn't deferred fails the job. After another
    // unsuccessful result the status stays as it was, so a pending job is offered again.
    if (result.succeeded) job.status = 'Completed';
    else if (result.retryable === false && !result.deferred) job.status = 'Failed';
    return c.body(null, 204);
  });

  app.post('/api/v1/device-jobs/:job/database/upload-url', (c) => {
    const job = world.jobs.find(({ jobId }) => jobId === c.req.param('job'));
    if (!job) throw new Refusal(404, { code: 'JobNotFound' });
    const suffix = PART_SUFFIXES[c.req.query('part') ?? ''] ?? '';
    // The payload may choose the blob's name; otherwise the job's id serves.
    const { blobName = job.jobId } = JSON.parse(job.payloadJson ?? '{}');
    const name = `${blobName}${suffix}`;
    if (world.blobs.stored.has(`databases/${name}`))
      throw new Refusal(409, { code: 'DatabaseAlreadyUploaded' });
    // Encoding keeps the name a single path segment, and the blob route needs a non-empty `sig`.
    // The upload is then stored under the key that was looked up above, which is how a second
    // request comes to the 409.
    const url = `${world.url}/blob/databases/${encodeURIComponent(name)}?sig=practice`;
    return c.json({ url, blobName: name, alreadyUploaded: false });
  });
}
