/*
 * Runs the device jobs service against a simulated device: jobs are queued on a test server, a
 * poll runs them, and the checks read the reported results, the host's database files and the
 * account list. The cases share one installed device and reach it through `signIn`, `server`,
 * `host` and `window`. `openAccountOf` signs a person in and already polls once, so a case adds
 * its jobs after calling it. Failures are made by answering uploads badly, by server rules, or by
 * a host that refuses to delete files.
 */
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { addDays } from 'date-fns';
import { describe, expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../../tests/support/accountWindow';

/**
 * The cases use the clinician with a single account and the traveler with two, north and south,
 * wherever something must survive beside the wiped account.
 */
const CLINICIAN = 'clinician@practice.example';
const TRAVELER = 'traveler@practice.example';
const REMOVED_ACCESS =
  'Your organization has removed your Vima access. Sign in again to check whether it has been restored.';

const { signIn, server, host, window } = await installAccountDevice(openAccountWindow);

/**
 * Opens the first of the person's accounts and returns the keys of all of them. The poll at the
 * end gets the start-up work out of the way, so that the next poll shows only what the case itself
 * queued.
 */
const openAccountOf = async (email: string) => {
  signIn.as = email;
  const accountKeys = await window.addAccountsOf(email);
  await window.open(accountKeys[0]);
  await window.deviceJobsService.poll();
  return accountKeys;
};
/**
 * Without a payload, `payloadJson` stays undefined instead of becoming a JSON text.
 */
const addJob = (kind: string, accountKey?: string, payload?: object) =>
  server.control.addJob({ kind, accountKey, payloadJson: payload && JSON.stringify(payload) });
/**
 * All reports of the job in the order they came in, so comparing the whole list also checks how
 * often it was reported. An unknown job gives an empty list.
 */
const resultsOf = (job: { jobId: string }) =>
  server.control.jobs().find(({ jobId }) => jobId === job.jobId)?.results ?? [];
const poll = () => window.deviceJobsService.poll();
/**
 * Leaves one unsynced change behind, which makes a plain wipe wait.
 */
const queueChange = () => window.databaseService.enqueueChange('msemr_goal', 'a-goal', 'delete');
const changeGoals = () => window.databaseService.executeSql('UPDATE msemr_goal SET statecode = 0');
/**
 * Takes the place of a finished upload: the queue is emptied directly in the database.
 */
const emptyQueue = () => window.databaseService.executeSql('DELETE FROM __pending_changes');

describe('polling', () => {
  it('acknowledges a job that it has finished before without running it again', async () => {
    const [own] = await openAccountOf(CLINICIAN);
    const job = addJob('upload-db', own, { blobName: 'copy.db' });
    await poll();
    // Makes the server hand out the same job a second time.
    job.status = 'Pending';
    await poll();
    // The second report has no `resultJson`, because it comes from the ledger and not from a run;
    // the single upload URL below confirms it.
    expect(resultsOf(job)).toEqual([
      { succeeded: true, resultJson: '{"blobName":"copy.db"}', accountKey: own },
      { succeeded: true, accountKey: own },
    ]);
    expect(host.uploads.urls).toHaveLength(1);
    expect(server.control.problems()).toEqual([]);
  });

  it('stops when the server does not serve the installation, until the next sign-in, switch or day', async () => {
    await openAccountOf(CLINICIAN);
    const { triggerDeviceJobsPoll } = await import('./deviceJobsService');
    const leases = () => server.control.requests(0, '/api/v1/device-jobs').length;
    const match = { path: '/api/v1/device-jobs' };
    // The page of a filter is not the server's word.
    const headers = { 'Content-Type': 'text/html' };
    // The first poll gets a 403 with an HTML body and must not go quiet; the second gets a 410 and
    // must. That is why `refused` is one more than `blocked`.
    server.control.addRule({ match, times: 1, do: { status: 403, headers, body: '<html>' } });
    server.control.addRule({ match: { ...match, nth: 2 }, times: 1, do: { status: 410 } });
    await poll();
    const blocked = leases();
    await poll();
    const refused = leases();
    expect(refused).toBe(blocked + 1);
    // A lock screen keeps the refusal, so the lease count stands still. An environment switch
    // lifts it. The trigger starts a poll of its own and the call after it joins that one, which
    // is why the count grows by one and not by two.
    triggerDeviceJobsPoll('lock-screen');
    await poll();
    expect(leases()).toBe(refused);
    triggerDeviceJobsPoll('env-switch');
    await poll();
    expect(leases()).toBe(refused + 1);
    // Two polls but one request: the 404 to the first silences the second.
    server.control.addRule({ match, times: 1, do: { status: 404 } });
    await poll();
    await poll();
    expect(leases()).toBe(refused + 2);
    // Only `Date` is faked, so real timers and promises go on working while the day passes.
    vi.useFakeTimers({ toFake: ['Date'], now: addDays(new Date(), 1) });
    await poll();
    vi.useRealTimers();
    expect(leases()).toBe(refused + 3);
  });

  it('answers what it does not know for good', async () => {
    const [own] = await openAccountOf(CLINICIAN);
    const job = addJob('format-disk', own);
    await poll();
    // `retryable: false` tells the server that delivering this job again would not help.
    expect(resultsOf(job)).toEqual([
      expect.objectContaining({ failureReason: "unsupported job kind 'format-disk'", retryable: false }),
    ]);
  });
});

it('gives older note drafts to no account that was closed while their sessions were looked for', async () => {
  const [, other = ''] = await openAccountOf(TRAVELER);
  const { accountParts } = await import('../accountParts');
  const drafts = accountParts.sessionNotePersister;
  const findings: unknown[] = [];
  // The account is switched in the middle of the check, so the session search that follows still
  // belongs to the account that was open before. It has to reject; `given up` records that it did.
  vi.spyOn(drafts, 'untaggedDraftsMayBelongTo').mockImplementationOnce(async () => {
    await window.state().switchDiscoveredEnv(other);
    return true;
  });
  vi.spyOn(drafts, 'attributeUntaggedDrafts').mockImplementationOnce(async (_accountKey, findSessions) => {
    findings.push(await findSessions(['a-session']).catch(() => 'given up'));
  });
  await poll();
  expect(findings).toEqual(['given up']);
});

describe('a database for support', () => {
  it('travels with its log when the closed account could not fold it', async () => {
    const [north, south = ''] = await openAccountOf(TRAVELER);
    await window.state().switchDiscoveredEnv(south);
    const [name = ''] = databaseFiles(host);
    // The file name carries the first part of the account key, with underscores for dashes. This
    // makes sure that the closed account's file was picked before log files are put beside it.
    expect(name).toContain(north.split('~')[0]?.replaceAll('-', '_'));
    for (const suffix of ['-wal', '-shm']) {
      writeFileSync(path.join(host.workerDb?.dbDir ?? '', name + suffix), 'pages');
    }
    const job = addJob('upload-db', north, { blobName: 'copy.db' });
    await poll();
    expect(resultsOf(job)).toMatchObject([
      { succeeded: true, resultJson: '{"blobName":"copy.db","parts":["wal","shm"]}' },
    ]);
    // The order counts here: both parts go up before the main file.
    expect(host.uploads.urls.map((url) => new URL(url).pathname.split('/').at(-1))).toEqual([
      'copy.db-wal',
      'copy.db-shm',
      'copy.db',
    ]);
  });

  // Both rows are a 403 from the storage. Only the one with the named error code may be tried
  // again; without a code the refusal is final.
  it.each([
    ['AuthorizationPermissionMismatch', true],
    [undefined, false],
  ])('is sent again after a refusal with %s: %s', async (errorCode, retryable) => {
    const [own] = await openAccountOf(CLINICIAN);
    host.uploads.answer = { ok: false, reason: 'status', status: 403, errorCode };
    const job = addJob('upload-db', own, { blobName: 'copy.db' });
    await poll();
    expect(resultsOf(job)).toMatchObject([{ failureReason: 'storage upload returned HTTP 403', retryable }]);
  });

  it('is frozen before a wipe, and thaws when the access is given back', async () => {
    const [own] = await openAccountOf(CLINICIAN);
    const { isAccountFrozen } = await import('../records/frozenAccounts');
    // `wipeAfterUpload` is what freezes the account: after the backup nothing may be saved that
    // the copy would lack.
    const backup = addJob('upload-db', own, { blobName: 'copy.db', wipeAfterUpload: true });
    await poll();
    expect(resultsOf(backup)).toMatchObject([{ succeeded: true }]);
    expect(isAccountFrozen(own)).toBe(true);
    const { runCarePlanCommand } = await import('../../../ground/platform/commandGate');
    const refusal = 'Your organization has removed your Vima access; this change was not saved.';
    // Both ways of writing are tried, a care plan command and plain SQL, and both give the same
    // refusal. Two refusals show one alert.
    await expect(runCarePlanCommand(async () => undefined)).rejects.toThrow(refusal);
    await expect(changeGoals()).rejects.toThrow(refusal);
    expect(window.alerts).toEqual([{ title: 'Not saved', message: refusal }]);

    // Moves the clock on by 61 seconds before the next poll. The poll doesn't wait for its freeze
    // check, so the thaw is waited for separately.
    vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 61_000);
    await poll();
    await vi.waitFor(() => expect(isAccountFrozen(own)).toBe(false));
    await changeGoals();
  });
});

it('lets an account save again whose freeze was called off half-way', async () => {
  const [own] = await openAccountOf(CLINICIAN);
  const { hashedIdentity } = await import('../../../ground/ids/hashedIdentity');
  const { writeMark } = await import('../records/accountMarks');
  // Writes the mark by hand to get the state of a freeze that began and never finished. Saving is
  // refused until a poll has cleared it.
  writeMark(`brevan_vima.frozen.${hashedIdentity(own)}`, 'closing');
  const { runCarePlanCommand } = await import('../../../ground/platform/commandGate');
  const save = () => runCarePlanCommand(async () => 'saved');
  await expect(save()).rejects.toThrow('this change was not saved');
  await poll();
  await vi.waitFor(async () => expect(await save()).toBe('saved'));
});

describe('a remote wipe', () => {
  it('waits for queued changes, then leaves nothing of the account', async () => {
    const [own] = await openAccountOf(CLINICIAN);
    await queueChange();
    const job = addJob('wipe-profile-data', own);
    await poll();
    // A deferred wipe is reported as not succeeded and so stays out of the ledger; the next poll
    // runs it again.
    expect(resultsOf(job)).toEqual([
      {
        succeeded: false,
        deferred: true,
        failureReason: 'Waiting for unsynced changes to upload',
        accountKey: own,
      },
    ]);
    expect(window.state().isAuthenticated).toBe(true);

    await emptyQueue();
    await poll();
    expect(resultsOf(job).at(-1)).toEqual({ succeeded: true, accountKey: own });
    expect(window.state()).toMatchObject({
      isAuthenticated: false,
      error: 'An account was removed from this device by your organization.',
    });
    // Beyond the files, the account's row, its database key, the sign-in and the record of the
    // owed wipe must be gone too.
    expect(databaseFiles(host)).toEqual([]);
    expect(await window.listedAccounts()).toEqual([]);
    expect(await window.secureStorage.get(`database_key_${own}`)).toBeNull();
    expect(await window.auth0Service.getSessionCredentials()).toBeNull();
    expect(await window.preferencesStorage.earlyGetString('owed_wipe_cleanup_v1')).toBeNull();
  });

  it('that is forced takes unsynced work along, and keeps the other account of the person', async () => {
    const [north, south = ''] = await openAccountOf(TRAVELER);
    await queueChange();
    const job = addJob('wipe-profile-data', north, { force: true });
    await poll();
    expect(resultsOf(job)).toMatchObject([{ succeeded: true }]);
    expect(databaseFiles(host)).toEqual([]);
    expect(await window.listedAccounts()).toEqual([south]);
    // The sign-in belongs to the person and not to one account, so it stays as long as south is
    // listed.
    expect(await window.auth0Service.getSessionCredentials()).toMatchObject({ email: TRAVELER });
    await window.open(south);
    expect(window.state()).toMatchObject({ isAuthenticated: true, error: null });
  });

  // The upload fails in the first poll and works in the second. The forced wipe is done in the
  // first and has one report; the plain one is deferred there and succeeds once its backup is
  // through.
  it.each([
    ['forced runs although the backup that was ordered with it', { force: true }, [{ succeeded: true }]],
    ['plain waits while its backup', {}, [{ deferred: true }, { succeeded: true }]],
  ])('that is %s fails', async (_case, payload, results) => {
    const [own] = await openAccountOf(CLINICIAN);
    addJob('upload-db', own, { blobName: 'copy.db', wipeAfterUpload: true });
    const wipe = addJob('wipe-profile-data', own, payload);
    host.uploads.answer = { ok: false, reason: 'network' };
    await poll();
    host.uploads.answer = { ok: true, status: 201 };
    await poll();
    expect(resultsOf(wipe)).toMatchObject(results);
    expect(databaseFiles(host)).toEqual([]);
  });

  it('is reported when the app ended after the row of the account was gone', async () => {
    const [north, south = ''] = await openAccountOf(TRAVELER);
    await window.state().switchDiscoveredEnv(south);
    // With deletions refused, the first poll leaves the wipe owed.
    const { deleteDatabaseFiles } = refuseDeletions();
    const job = addJob('wipe-profile-data', north);
    await poll();
    const { persistDiscoveredEnvs } = await import('../signIn/storedAccounts');
    // Removes north's row by hand, as if the app had stopped right after that step. The owed
    // record alone must now be enough to finish the wipe and report the job.
    await persistDiscoveredEnvs([await window.account(south)]);
    deleteDatabaseFiles();
    const { finishOwedWipes } = await import('./settleOwedWipe');
    await finishOwedWipes();
    expect(databaseFiles(host).filter((name) => name.includes('north'))).toEqual([]);
    expect(resultsOf(job).at(-1)).toEqual({ succeeded: true, accountKey: north });
  });

  it('is followed by a second window, and finished at the next start', async () => {
    const [north, south = ''] = await openAccountOf(TRAVELER);
    await window.state().switchDiscoveredEnv(south);
    const account = await window.account(north);
    const second = await openAccountWindow();
    const { currentWipeGeneration, wipedSince, isAccountRemoved } = await import('../records/accountMarks');
    // Read before the wipe, so that `wipedSince` has an earlier point to compare with.
    const before = currentWipeGeneration();

    const { deleteDatabaseFiles } = refuseDeletions();
    const job = addJob('wipe-profile-data', north, { force: true });
    await poll();
    expect(resultsOf(job)).toMatchObject([
      { failureReason: 'the account database is still on the device', retryable: true },
    ]);
    // The key stays as long as the files do.
    expect(await window.secureStorage.get(`database_key_${north}`)).toEqual(expect.any(String));

    // The account already counts as removed in spite of its files, so the second window can't open
    // it.
    expect(isAccountRemoved(north)).toBe(true);
    expect(wipedSince(north, before)).toBe(true);
    await expect(second.state().selectDiscoveredEnv(account.env, TRAVELER)).rejects.toThrow(
      "This account's removed data could not be deleted yet; try again.",
    );
    deleteDatabaseFiles();
    // Starting the second window finishes the wipe. The refusal then changes from data that could
    // not be deleted to access that was removed.
    await second.state().initialize();
    expect(databaseFiles(host).filter((name) => name.includes('north'))).toEqual([]);
    await expect(second.state().selectDiscoveredEnv(account.env, TRAVELER)).rejects.toThrow(REMOVED_ACCESS);
    await second.close();
  });
});

/** The host can't delete files until the returned function is called. */
function refuseDeletions(): { deleteDatabaseFiles(): void } {
  // Only `delete` requests are answered here, with a reply that reports the deletion as stopped;
  // the rest go to the real handler. That handler is taken before the spy is set, since calling it
  // through `core` would end in the spy again.
  const core = host.workerDb?.core;
  if (!core) throw new Error('no worker');
  const handle = core.handleRequest;
  const refusing = vi
    .spyOn(core, 'handleRequest')
    .mockImplementation((request) =>
      request.op === 'delete' ? { id: request.id, ok: true, result: { stopped: 'live' } } : handle(request),
    );
  return { deleteDatabaseFiles: () => refusing.mockRestore() };
}
