/*
 * Runs the email service against a simulated device, a real account window and a fake server, and
 * checks both what support receives and what the caller is told. Every test starts with the
 * clinician's account added and open. The send helper drives the service and returns its answer,
 * the reasons passed to onNotSent and the latest email request, which the tests compare with the
 * files uploaded to the host.
 */
import { rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { beforeEach, expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../../tests/support/accountWindow';
import { token } from '../../../../tests/support/tokens';
import type { EmailDatabaseOptions } from './emailDatabaseService';
import type { FailedPush } from './supportEmail';

const CLINICIAN = 'clinician@practice.example';
const EMAIL_PATH = '/record/north/api/database/email_database';

const { server, host, window } = await installAccountDevice(openAccountWindow, CLINICIAN);
beforeEach(async () => {
  const [own] = await window.addAccountsOf(CLINICIAN);
  await window.open(own);
});

/**
 * The email is undefined if no request reached the email path. Taking the last request matters
 * where a test sends twice.
 */
async function send(options: EmailDatabaseOptions = {}, failedPushes: FailedPush[] = []) {
  const { emailDatabaseService } = await import('./emailDatabaseService');
  const notSent: string[] = [];
  const onNotSent = (reason: string) => void notSent.push(reason);
  const error = new Error('it <b>failed</b>');
  const isSent = await emailDatabaseService.emailDatabase(error, failedPushes, undefined, {
    ...options,
    onNotSent,
  });
  const request = server.control.requests(0, EMAIL_PATH).at(-1);
  return { isSent, notSent, email: request && (JSON.parse(request.body) as Record<string, string>) };
}

it('tells support of the copy, and shows what servers said as text', async () => {
  const { isSent, email } = await send({ reason: 'sync-failed' }, [
    { tableName: 'msemr_goal', error: 'Refused: {"message":"<img src=x onerror=alert(1)>"}', item: '<id>' },
  ]);
  expect(isSent).toBe(true);
  expect(host.uploads.urls).toHaveLength(1);
  expect(email?.EmailSubject).toMatch(
    /^Database - clinician@practice\.example - .* - sync failed \[sync-failed\] - /,
  );
  const body = email?.EmailBody ?? '';
  expect(body).toContain('<a href="__AzureBlobStorageDatabaseUrl__">Click here to download the database</a>');
  // The server's reply and the record id come from outside, so their markup must arrive escaped
  // and not as an element.
  expect(body).toContain('&lt;img src=x onerror=alert(1)&gt;');
  expect(body).not.toContain('<img');
  expect(body).toContain('&lt;id&gt;');
  // The mail may describe the state of the key, but must never contain the key itself.
  const key = await window.secureStorage.get(`database_key_${window.getAccountKey()}`);
  expect(body).not.toContain(key);
  expect((await send()).email?.EmailBody).toContain('it &lt;b&gt;failed&lt;/b&gt;');
});

it('sends the log alone when the database file is missing, and nothing once it is back', async () => {
  // The claim that the base is missing is false at first, since the file is still there, so
  // nothing is sent.
  const incomplete = { reason: 'user-send', complete: true, incomplete: true };
  expect(await send(incomplete)).toMatchObject({ isSent: false, notSent: ['state-changed'] });

  const [name = ''] = databaseFiles(host);
  await window.databaseService.close();
  const file = path.join(host.workerDb?.dbDir ?? '', name);
  rmSync(file);
  for (const suffix of ['-wal', '-shm']) writeFileSync(file + suffix, 'pages');
  const { isSent, email } = await send(incomplete);
  expect(isSent).toBe(true);
  // The base has no copy, so the mail names the first sidecar: the blob name ending in
  // _user-send_incomplete.db plus -wal.
  expect(email?.DatabaseName).toMatch(/_user-send_incomplete\.db-wal$/);
  expect(email?.EmailSubject).toContain(
    ' - Incomplete copy: database file missing, only -wal/-shm/-journal sent [user-send]',
  );
  expect(email?.EmailBody).toContain('Files sent');
  // One upload each for -wal and -shm; the refused first attempt added none.
  expect(host.uploads.urls).toHaveLength(2);
});

it.each([
  ['an expired sign-in that the server would refuse', 'expired-bearer'],
  ['a server that fails', 'http-500'],
])('says why nothing was sent: %s', async (_case, reason) => {
  if (reason === 'expired-bearer') {
    // The claim is in seconds, so this token ran out one second ago.
    await window.secureStorage.set('auth_token', token({ exp: Date.now() / 1000 - 1 }));
  } else {
    server.control.addRule({ match: { path: EMAIL_PATH }, do: { status: 500 } });
  }
  // With this reason an expired token stops the send at once, while other reasons try to renew it
  // first, as the last test shows.
  expect(await send({ reason: 'open-wrong-key' })).toMatchObject({ isSent: false, notSent: [reason] });
});

it('sends a copy that somebody asked for also when the stored sign-in has expired meanwhile', async () => {
  await window.secureStorage.set('auth_token', token({ exp: Date.now() / 1000 - 1 }));
  expect(await send({ reason: 'user-send', complete: true })).toMatchObject({ isSent: true, notSent: [] });
});
