/*
 * Checks that kept data leaves the device only after support has confirmed a copy of exactly what
 * is on disk. Real files in a temporary worker directory play the database, while a mock in place
 * of the email service decides whether support confirms. Each test gets a fresh directory and
 * window; the tests then change files, or take the open-database lock, at chosen moments of the
 * send. Starting over, the copy before a sign-out and the old copy are covered in turn.
 */
import fs from 'node:fs';
import path from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installBrowserGlobals } from '../../../../tests/support/browserGlobals';
import { databaseImage } from '../../../../tests/support/database/databaseImages';
import {
  ACCOUNT,
  type DatabaseWindow,
  openDatabaseWindow,
} from '../../../../tests/support/database/databaseWindow';
import { installWorkerDb, type WorkerDb } from '../../../../tests/support/database/workerDb';
import { syncStandIns } from '../../../../tests/support/syncStandIns';
import type { EmailDatabaseOptions } from './emailDatabaseService';

const page = installBrowserGlobals();
let worker: WorkerDb;
let window: DatabaseWindow;
/**
 * The declared parameters give the recorded calls their types; the options are at index 3.
 */
const email = vi.fn(
  async (_error: Error, _list: unknown, _key: unknown, _options?: EmailDatabaseOptions) => true,
);

beforeEach(async () => {
  page.reset();
  worker = installWorkerDb();
  await reload();
});
afterEach(() => worker.dispose());

/**
 * Also called in the middle of a test to act as a restart: the worker's files stay, while the
 * window is opened anew and the recorded emails are forgotten.
 */
async function reload() {
  window = await openDatabaseWindow();
  email.mockReset().mockResolvedValue(true);
  const { emailDatabaseService } = await import('./emailDatabaseService');
  vi.spyOn(emailDatabaseService, 'emailDatabase').mockImplementation(email);
  const { connectSync } = await import('../../sync/syncParts');
  connectSync({
    ...syncStandIns,
    canUploadDatabaseBytes: () => true,
    // The undefined stands for the key info, so the options are at index 3 here as well.
    sendSupportCopy: (error, failedPushes, options) => email(error, failedPushes, undefined, options),
  });
}

/**
 * An empty suffix names the base file, and '-wal' or '-journal' its sidecars.
 */
const fileOf = (suffix = '') => path.join(worker.dbDir, window.databaseService.workerDbName() + suffix);
/** Files as an open that failed left them. */
function leaveFiles(...suffixes: string[]) {
  fs.mkdirSync(worker.dbDir, { recursive: true });
  for (const suffix of suffixes) fs.writeFileSync(fileOf(suffix), `kept${suffix}`);
}
const remaining = () => fs.readdirSync(worker.dbDir).length;

describe('"Start over"', () => {
  const startOver = async () => (await import('./keptDataSupport')).startOverKeptData();

  it('deletes the database after support confirmed a copy of it', async () => {
    leaveFiles('', '-wal');
    window.preferencesStorage.setString(`last_sync_timestamp_${ACCOUNT}`, 'x');
    // Both files must be gone, the sidecar as well as the base.
    expect([await startOver(), remaining()]).toEqual(['started-over', 0]);
    expect(email.mock.calls[0]?.[3]).toMatchObject({
      reason: 'user-start-over',
      complete: true,
      incomplete: false,
    });
    // The sync timestamp describes the deleted database, so it must go with it.
    expect(window.preferencesStorage.getString(`last_sync_timestamp_${ACCOUNT}`)).toBeUndefined();
  });

  /** Support confirms the copy, and something happens to the files while it is on its way. */
  const duringSend = (happens: () => unknown) =>
    email.mockImplementation(async () => {
      happens();
      return true;
    });

  it.each<[name: string, prepare: () => unknown, outcome: string]>([
    ['the copy is not confirmed', () => email.mockResolvedValue(false), 'not-sent'],
    ['the file changes meanwhile', () => duringSend(() => fs.appendFileSync(fileOf(), 'more')), 'held-open'],
    ['a file appears meanwhile', () => duringSend(() => leaveFiles('-journal')), 'held-open'],
    ['another window has it open', () => openElsewhere(), 'held-open'],
    ['another window opens it meanwhile', () => duringSend(openElsewhere), 'held-open'],
  ])('keeps everything when %s', async (_, prepare, outcome) => {
    leaveFiles('');
    // Runs after the files exist, because some cases append to them or add another.
    prepare();
    expect([await startOver(), fs.existsSync(fileOf())]).toEqual([outcome, true]);
  });

  it('sends no second copy of what is left of a confirmed one', async () => {
    leaveFiles('', '-wal');
    let closeElsewhere: () => void = () => undefined;
    duringSend(() => {
      closeElsewhere = openElsewhere();
    });
    // Support has confirmed the copy, but the lock taken during the send stops the deletion.
    expect(await startOver()).toBe('held-open');
    closeElsewhere();
    // Imitates a deletion that stopped part-way: a copied file is missing and the rest is
    // unchanged. The next call therefore deletes without a second email, and the one after finds
    // nothing.
    fs.rmSync(fileOf('-wal'));
    expect([await startOver(), email.mock.calls.length, remaining()]).toEqual(['started-over', 1, 0]);
    expect(await startOver()).toBe('no-database');
  });

  // Holds the account's lock in shared mode, as another window with the database open would. The
  // lock lasts until the returned function aborts the signal, which settles the promise given to
  // the lock request.
  function openElsewhere(): () => void {
    const closed = new AbortController();
    const options = { mode: 'shared', signal: closed.signal } as const;
    const isClosed = new Promise((resolve) => closed.signal.addEventListener('abort', resolve));
    navigator.locks.request(`brevan-vima.open-db.${ACCOUNT}`, options, () => isClosed).catch(() => undefined);
    return () => closed.abort();
  }
});

describe('the copy sent before a sign-out', () => {
  it('counts only while it is what is on disk', async () => {
    const { isFirstCopyStillCurrent, sendFirstCopy } = await import('./sendFirstCopy');
    // With no file on disk there is nothing to lose, so this counts as sent without any email.
    const nothing = await sendFirstCopy('None queued');
    expect([nothing.status, email.mock.calls.length, await isFirstCopyStillCurrent(nothing)]).toEqual([
      'sent',
      0,
      true,
    ]);

    leaveFiles('');
    const copy = await sendFirstCopy('Create: 1');
    expect([copy.status, await isFirstCopyStillCurrent(copy)]).toEqual(['sent', true]);
    // The copy lacks the added bytes, so it may no longer stand for the file.
    fs.appendFileSync(fileOf(), 'more');
    expect(await isFirstCopyStillCurrent(copy)).toBe(false);
  });

  it('does not count when support confirms it too late', async () => {
    const { sendFirstCopy } = await import('./sendFirstCopy');
    leaveFiles('');
    // This promise never settles, so only the limit passed below can end the wait.
    email.mockImplementation(() => new Promise(() => undefined));
    expect((await sendFirstCopy('None queued', 5)).status).toBe('not-sent');
    // It goes on by itself, and would count among the copies of the next test.
    await vi.waitFor(() => expect(email).toHaveBeenCalled());
  });
});

describe('the old copy', () => {
  const LEGACY = 'database.plain.bytes';
  const OWED = 'old_copy_send_owed_v1';
  // A database with one pending change, so the old copy holds work that was never synced.
  const work = databaseImage({
    sql: "CREATE TABLE __pending_changes (id TEXT); INSERT INTO __pending_changes VALUES ('a')",
  });

  it('stays owed until support has it, and then leaves the device', async () => {
    await window.slotStore.write(LEGACY, work);
    let copies = await import('../../sync/push/oldCopy/oldCopySend');
    email.mockResolvedValue(false);
    const digest = await copies.sendOldCopyAtSignOut();
    // Without a confirmation there is no digest, and recording that leaves the copy owed.
    expect([digest, await copies.recordOldCopyOwed(ACCOUNT, digest)]).toEqual([null, 'owed']);

    await copies.sendOwedOldCopy();
    email.mockResolvedValue(true);
    await copies.sendOwedOldCopy();
    // Three attempts make only two sends: the last asks nothing of support, although it would now
    // confirm. The copy goes out after the reload.
    expect(email).toHaveBeenCalledTimes(2);

    await reload();
    copies = await import('../../sync/push/oldCopy/oldCopySend');
    await copies.sendOwedOldCopy();
    // The reload cleared the mock, so this is the first send of the new run, and it carries the
    // old bytes themselves.
    expect(email.mock.calls[0]?.[3]).toMatchObject({ bytes: work });
    // Once support has the copy, both the bytes and the note that it is owed are gone.
    expect(await window.slotStore.readBytes(LEGACY)).toBeNull();
    expect(await window.preferencesStorage.earlyGetString(OWED)).toBeNull();
  });
});
