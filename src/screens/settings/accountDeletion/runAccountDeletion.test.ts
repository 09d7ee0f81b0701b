/*
 * Runs the whole deletion on a simulated device against a simulated server. Before each test the
 * person gets two accounts, one of them open, and consent to the question is lined up. The tests
 * then change one circumstance and look at the returned status, the alerts, the requests that were
 * sent and what is left on the device. Several of them hold the server's answer back to change the
 * device while the deletion is under way.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../../tests/support/accountWindow';

const PERSON = 'traveler@practice.example';
const DELETION = '/api/v1/auth/account';

/**
 * signIn.as decides whom the next login signs in, and server.control makes requests fail, wait or
 * drop.
 */
const { signIn, server, host, window } = await installAccountDevice(openAccountWindow, PERSON);
let open: string;
let closed: string;

beforeEach(async () => {
  for (const level of ['warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // The first account is opened and the second stays parked. The empty default only satisfies the
  // type when a single key comes back.
  [open, closed = ''] = await window.addAccountsOf(PERSON);
  await window.open(open);
  // Agrees to the deletion. A test in which the person declines adds 'Cancel' after it.
  window.answers.push('Delete Account');
});

/**
 * The default name is padded and in capitals, so each run without an argument also shows that the
 * named identity is normalised before it is compared with the session's.
 */
async function run(identity = ` ${PERSON.toUpperCase()} `) {
  const { runAccountDeletion } = await import('./runAccountDeletion');
  return (await runAccountDeletion(identity, window.state())).status;
}
/**
 * Records a count for the closed account. Without this call none is recorded, and the account
 * counts as unverified instead of blocked.
 */
const park = (count: string) => window.preferencesStorage.setString(`pending_at_park_${closed}`, count);
/**
 * Counts the deletion requests that have reached the server, whatever it answered.
 */
const deletions = () => server.control.requests(undefined, DELETION).length;

// The successful path: one question, one deletion, then neither databases, listed accounts nor a
// signed-in state remain. The unfinished draft goes as well, as it belongs to the account.
it('deletes the sign-in, and everything of the person on this device', async () => {
  const { sessionNotePersister } = await import('../../../services/notes/drafts/SessionNotePersister');
  window.connectAccounts({ sessionNotePersister });
  await sessionNotePersister.saveDraft({
    encounterAssignmentId: 'session',
    narrative: 'Text',
    isUnfinished: true,
  });
  expect(await run()).toBe('deleted');
  expect(await sessionNotePersister.hasDraft('session')).toBe(false);
  expect(window.alerts.map(({ title }) => title)).toEqual(['Delete Account?']);
  // The last paragraph is there because no count was ever recorded for the closed account, South
  // Practice.
  expect(window.alerts[0]?.message).toBe(
    `This permanently deletes the Brevan sign-in for ${PERSON} and removes its Vima data from this device. Some unsynced work may stay on this device. Session notes you have already synced stay with your organization. This cannot be undone.

We could not check for unsent changes in South Practice — open each one and let it sync first if you are unsure.`,
  );
  expect(databaseFiles(host)).toEqual([]);
  expect(await window.listedAccounts()).toEqual([]);
  expect(window.state().isAuthenticated).toBe(false);
});

// Each case gives a preparation, the status and the text of the last alert. 'blocked' cases stop
// before the request; 'failed' ones send it and get no confirmed deletion. In both the device must
// keep its databases and accounts.
it.each<[string, () => unknown, string, string]>([
  [
    'another account holds changes',
    () => park('3'),
    'blocked',
    'South Practice has changes that have not reached the server. Switch to each one and let it sync, then try again.',
  ],
  [
    'the open account can’t be counted',
    async () => (await import('../../../database/databaseService')).databaseService.close(),
    'blocked',
    'We could not check whether this device has unsent changes. Please sync, then try again.',
  ],
  [
    'the session is gone',
    () => window.auth0Service.clearCredentials(),
    'blocked',
    'Your session has expired. Please sign in again, then retry.',
  ],
  [
    'the person has got another address since',
    async () => {
      const { stashAccountCredentials } = await import(
        '../../../services/auth/credentials/accountCredentials'
      );
      const credentials = await window.auth0Service.getSessionCredentials();
      if (credentials) await stashAccountCredentials(open, credentials);
      // The address changes on the server first, and the forced refresh then brings it into the
      // session. The session's identity is now another than the one the screen names.
      server.control.changeEmail(PERSON, 'dana.moss@practice.example');
      await window.auth0Service.getAccessToken({ forceRefresh: true });
    },
    'blocked',
    `This device is currently signed in as dana.moss@practice.example, not ${PERSON}. Open Manage Environments and tap Switch back to ${PERSON}, then try again.`,
  ],
  [
    'the server refuses the token',
    () => server.control.addRule({ match: { path: DELETION }, do: { status: 403 } }),
    'failed',
    'Your sign-in could not be verified. Sign in again, then retry.',
  ],
  [
    'no answer comes',
    () => server.control.addRule({ match: { path: DELETION }, do: { drop: 'after' } }),
    'failed',
    "We couldn't confirm whether your account was deleted. Check your connection, then try signing in again.",
  ],
  [
    'the sign-in page of a network comes',
    () => server.control.addRule({ match: { path: DELETION }, do: { status: 200, body: '<html>Sign in' } }),
    'failed',
    "We couldn't confirm whether your account was deleted. Check your connection, then try signing in again.",
  ],
  [
    'a filter on the way answers',
    () =>
      server.control.addRule({ match: { path: DELETION }, do: { status: 200, body: { error: 'blocked' } } }),
    'failed',
    "We couldn't confirm whether your account was deleted. Check your connection, then try signing in again.",
  ],
])('keeps the device as it is when %s', async (_case, prepare, status, message) => {
  await prepare();
  expect(await run()).toBe(status);
  expect(window.alerts.at(-1)?.message).toBe(message);
  // A deletion that didn't happen, or may not have, must remove nothing here.
  expect(databaseFiles(host)).not.toEqual([]);
  expect(await window.listedAccounts()).toEqual([open, closed]);
  // Separates the two outcomes: 0 requests when blocked, and exactly 1 when failed, which also
  // shows that a failed deletion isn't repeated.
  expect(deletions()).toBe(status === 'failed' ? 1 : 0);
});

// Covers the two ways out before the request: a named person who isn't the session's, and a
// question answered with Cancel.
it('sends nothing for a person that the device isn’t signed in as, nor without consent', async () => {
  expect(await run('clinician@practice.example')).toBe('blocked');
  expect(window.alerts.at(-1)?.message).toBe(
    `This device is currently signed in as ${PERSON}, not clinician@practice.example. Open Manage Environments and tap Switch back to clinician@practice.example, then try again.`,
  );
  window.answers.push('Cancel');
  expect(await run()).toBe('cancelled');
  expect(deletions()).toBe(0);
});

// The same mismatch as above, but with a support session set the text leaves out the advice to
// switch back to the customer.
it('doesn’t send a support engineer to sign in as the customer', async () => {
  const { setSupportSessionState } = await import('../../../services/accounts/records/supportSession');
  setSupportSessionState({ sessionId: 'support' });
  expect(await run('clinician@practice.example')).toBe('blocked');
  expect(window.alerts.at(-1)?.message).toBe(`This device is signed in as ${PERSON} for a support session.`);
});

// With both the list and the single stored environment gone, there is no row and no unlisted
// account to locate. The server deletes the sign-in, but the run rejects and the open account
// stays signed in.
it('removes nothing that isn’t provably the person’s', async () => {
  const { secureStorage } = await import('../../../ground/storage/secureStorage');
  await secureStorage.remove('discovered_envs_full');
  window.preferencesStorage.remove('discovered_env');
  await expect(run()).rejects.toThrow(/couldn't tell which data on this device belongs to it/);
  expect(databaseFiles(host)).not.toEqual([]);
  expect(window.state().isAuthenticated).toBe(true);
});

// The nameless entry counts as possibly the second person's, so it is the only row found for them.
// It is signed out under their address, and the first person's open account, which isn't among the
// rows, must stay as it was.
it('leaves the open account of somebody else alone when a stored account names nobody', async () => {
  const { secureStorage } = await import('../../../ground/storage/secureStorage');
  const [own, other] = JSON.parse((await secureStorage.get('discovered_envs_full')) ?? '[]');
  // The nameless entry is the formerly closed account, placed first; the open one keeps its owner.
  const accounts = [{ ...other, authEmail: '' }, own];
  await secureStorage.set('discovered_envs_full', JSON.stringify(accounts));
  const files = databaseFiles(host);
  // Changes whose session the device holds, while the first person's account stays open.
  signIn.as = 'clinician@practice.example';
  await window.auth0Service.login();
  expect(await run(signIn.as)).toBe('deleted');
  expect(databaseFiles(host)).toEqual(files);
  expect(window.state()).toMatchObject({ isAuthenticated: true, userEmail: PERSON });
  expect(await window.listedAccounts()).toContain(open);
});

// The checks before the request found nothing to send, so only the second look after the server's
// answer can notice this change.
it('loses nothing that was recorded while the server deleted the account', async () => {
  const rule = server.control.addRule({ match: { path: DELETION }, do: { hold: true } });
  const deletion = run();
  // Waits until the request has arrived. The change is then certain to be recorded after the first
  // check and before the answer.
  await vi.waitFor(() => expect(deletions()).toBe(1));
  await window.databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');
  // From here on the server refuses records, so the change can't be sent and its account has to be
  // kept.
  server.control.addRule({ match: { path: '/record/*' }, do: { status: 401 } });
  server.control.removeRule(rule);
  await expect(deletion).rejects.toThrow(/couldn't be confirmed at Brevan support first, so it stayed/);
  expect(databaseFiles(host)).not.toEqual([]);
});

// The account with the new change is no longer open when the server answers. In the first case the
// open account is another of the person's rows, in the second it is none of them.
it.each([
  ['the other account of the person', async () => window.state().switchDiscoveredEnv(closed)],
  [
    'somebody else’s',
    async () => {
      signIn.as = 'clinician@practice.example';
      const [others] = await window.addAccountsOf(signIn.as);
      await window.state().switchDiscoveredEnv(others);
    },
  ],
])('loses nothing that was recorded in an account that was left for %s meanwhile', async (_whose, leave) => {
  const rule = server.control.addRule({ match: { path: DELETION }, do: { hold: true } });
  const deletion = run();
  // Keeps an early rejection from being reported as unhandled; the expectation further down still
  // sees it.
  deletion.catch(() => undefined);
  await vi.waitFor(() => expect(deletions()).toBe(1));
  // Refuses the deletion of records, so that the change recorded next can't be sent while the
  // account is being left.
  server.control.addRule({ match: { path: '/record/*', method: 'DELETE' }, do: { status: 503 } });
  await window.databaseService.enqueueChange('msemr_goal', crypto.randomUUID(), 'delete');
  await leave();
  // Makes sure that the account really was left before the server is allowed to answer.
  expect(window.getAccountKey()).not.toBe(open);
  server.control.removeRule(rule);
  await expect(deletion).rejects.toThrow('Your account was deleted, but');
  // Both the database file and the list entry must survive, or the change could no longer be
  // reached.
  expect(databaseFiles(host)).toContainEqual(expect.stringContaining('example~traveler'));
  expect(await window.listedAccounts()).toContain(open);
});
