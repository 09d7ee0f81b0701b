/*
 * Drives support sessions from start to end on a simulated device with a server whose answers can
 * be overruled. Most tests have the same course: an account is opened, the engineer becomes
 * eligible, a session starts, and one of the customer's environments is opened or refused. The
 * checks then look at what remains: credentials, database files, stored entries, queued changes
 * and requests. `signIn.as` decides who the next sign-in yields, so it has to be set before the
 * step that signs in. Answers to alerts are likewise queued before the call that asks.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../../tests/support/accountWindow';
import { page } from '../../../../tests/support/installedBrowserGlobals';

const ENGINEER = 'kit@staff.practice.example';
const CLINICIAN = 'clinician@practice.example';

const { signIn, server, host, window, reopen } = await installAccountDevice(openAccountWindow);
// `void` keeps the hook from returning the spy. Vitest takes a function returned from `beforeEach`
// for a cleanup and would call it.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/**
 * Returns the getter and not a state, so each `support()` reads the store as it is at that moment.
 * A state held across a start or teardown would be out of date.
 */
async function supportStore() {
  const { useSupportSessionStore } = await import('../../../stores/auth/useSupportSessionStore');
  return useSupportSessionStore.getState;
}

async function start(targetEmail: string) {
  const { startSupportSessionFor } = await import('./startSupportSessionFor');
  return startSupportSessionFor(targetEmail);
}

// The two cases fail on either side of the session's opening: the first before there is a session
// id, the second during discovery, when a session exists that has to be ended.
it.each([
  ['/api/v1/support/session', 403, 'Your account is not permitted to start a support session.'],
  ['/api/v1/auth/discoverable-envs', 503, 'Could not reach the server. Check your connection and try again.'],
])('leaves the open account open, and nobody signed in, when %s fails', async (path, status, message) => {
  signIn.as = CLINICIAN;
  const [clinicians] = await window.addAccountsOf(CLINICIAN);
  await window.open(clinicians);
  const support = await supportStore();
  // The engineer signs in for the session over the clinician's own sign-in.
  support().setEligible(true, { identity: ENGINEER, accountKey: 'engineer' });
  signIn.as = ENGINEER;
  // Added after the clinician's account has been opened, so the failing path affects only the
  // start of the session.
  server.control.addRule({ match: { path }, do: { status } });

  expect(await start(CLINICIAN)).toBe(message);
  expect(support()).toMatchObject({ sessionId: null, priorSlotIdentity: null });
  // The clinician's sign-in was replaced by the engineer's and can't be brought back, so the slot
  // ends up empty. Her account stays open all the same.
  expect(await window.auth0Service.getSessionCredentials()).toBeNull();
  expect(await window.secureStorage.get('auth_token')).toBeNull();
  expect(window.getAccountKey()).toBe(clinicians);
});

// Goes through a refusal and a success within one session, which shows that a refused open leaves
// the session usable.
it('never opens over a customer’s data that may hold unsynced work', async () => {
  signIn.as = ENGINEER;
  const [own] = await window.addAccountsOf(ENGINEER);
  await window.open(own);
  const support = await supportStore();
  support().setEligible(true, { identity: ENGINEER, accountKey: own });
  expect(await start(CLINICIAN)).toBeNull();
  const [env] = support().targetEnvs;
  if (!env) throw new Error('The customer has no environment');

  const { accountKeyFor } = await import('../../../config/environmentKeys');
  const key = accountKeyFor(env, CLINICIAN);
  // A parked count of 2 under the customer's key makes the earlier data count as unsynced. The key
  // is built as `openSupportAccount` builds it, otherwise the entry would not be found.
  window.preferencesStorage.setString(`pending_at_park_${key}`, '2');
  const { openSupportAccount } = await import('./openSupportAccount');
  expect(await openSupportAccount(env, CLINICIAN)).toBe(false);
  expect(window.alerts.at(-1)?.message).toMatch(
    /^This account's earlier data on this device may hold changes/,
  );
  expect(window.getAccountKey()).toBe(own);
  // The end of the session tries again.
  expect(await window.preferencesStorage.earlyGetString('support_active_account_key')).toBe(
    JSON.stringify([key]),
  );

  // With the parked count gone, the same call succeeds and the customer's account takes the place
  // of the engineer's.
  window.preferencesStorage.remove(`pending_at_park_${key}`);
  expect(await openSupportAccount(env, CLINICIAN)).toBe(true);
  expect(window.getAccountKey()).toBe(key);
  expect(window.state().userEmail).toBe(CLINICIAN);
});

// The customer here is the clinician whose account is open on the device, so the session would
// have to wipe the database that holds her own unsent change.
it('leaves a clinician her account, and the unsent work for which it was not opened, once she signs in again', async () => {
  signIn.as = CLINICIAN;
  const [own] = await window.addAccountsOf(CLINICIAN);
  await window.open(own);
  // Every upsert is answered with 503, so the change queued next can't leave the device and is
  // still there when the session asks for the wipe.
  server.control.addRule({ match: { op: 'upsert' }, do: { status: 503 } });
  await window.queueChange();
  const support = await supportStore();
  support().setEligible(true, { identity: ENGINEER, accountKey: 'engineer' });
  signIn.as = ENGINEER;
  expect(await start(CLINICIAN)).toBeNull();
  const { openSupportAccount } = await import('./openSupportAccount');
  const [env] = support().targetEnvs;
  // With no environment the expression would be undefined, which is not false, so an empty list
  // fails the test too.
  expect(env && (await openSupportAccount(env, CLINICIAN))).toBe(false);
  const { tearDownSupportSession } = await import('../../shell/support/tearDownSupportSession');
  await tearDownSupportSession(support(), ENGINEER);

  signIn.as = CLINICIAN;
  await reopen();
  await window.state().initialize();
  const { supportResidueKeys } = await import('../../../services/accounts/support/supportResidue');
  // The refused open still recorded her key for cleanup, so after the restart it is listed as
  // residue. Her own sign-in takes it off that list, and the database is spared.
  expect([...supportResidueKeys()]).toEqual([own]);
  expect(await window.state().loginWithAuth0()).toBe(true);
  expect([...supportResidueKeys()]).toEqual([]);
  await window.openFirstAccount();
  // The one change that was queued before the session has come through the refusal, the teardown
  // and the restart.
  expect(await window.count('__pending_changes')).toBe(1);
});

it('leaves nobody signed in who is not the engineer that was asked for', async () => {
  signIn.as = CLINICIAN;
  const [clinicians] = await window.addAccountsOf(CLINICIAN);
  await window.open(clinicians);
  const support = await supportStore();
  support().setEligible(true, { identity: ENGINEER, accountKey: 'engineer' });
  // The sign-in itself succeeds, but as somebody else. The session must not start with that
  // person's credentials, nor leave them in the slot.
  signIn.as = 'supervisor@practice.example';
  expect(await start(CLINICIAN)).toBe(`Sign in as ${ENGINEER} on this device to start a support session.`);
  expect(await window.auth0Service.getSessionCredentials()).toBeNull();
});

/** The engineer, whose own account is open, opens the customer's environment. */
async function openCustomer(own: string, customer = CLINICIAN) {
  const support = await supportStore();
  support().setEligible(true, { identity: ENGINEER, accountKey: own });
  expect(await start(customer)).toBeNull();
  const { openSupportAccount } = await import('./openSupportAccount');
  const [env] = support().targetEnvs;
  if (!env) throw new Error('The customer has no environment');
  expect(await openSupportAccount(env, customer)).toBe(true);
  return support;
}

/** Names of the device's entries that say something of the person. */
function storedAbout(person: string): string[] {
  const { localStorage } = page;
  const keys = Array.from({ length: localStorage.length }, (_, index) => localStorage.key(index) ?? '');
  return keys.filter((key) => `${key} ${localStorage.getItem(key)}`.includes(person));
}

async function openOwnAccount(): Promise<string> {
  signIn.as = ENGINEER;
  const [own] = await window.addAccountsOf(ENGINEER);
  await window.open(own);
  return own;
}

// The first customer is the very person whose account is open on the computer, so her database is
// closed and replaced. The second has no account open there.
it.each([CLINICIAN, 'traveler@practice.example'])(
  'reads the account of %s as the engineer on a computer where a clinician is signed in',
  async (customer) => {
    signIn.as = CLINICIAN;
    const [clinicians] = await window.addAccountsOf(CLINICIAN);
    await window.open(clinicians);
    signIn.as = ENGINEER;
    const support = await supportStore();
    support().setEligible(true, { identity: ENGINEER, accountKey: 'engineer' });
    expect(await start(customer)).toBeNull();
    const { openSupportAccount } = await import('./openSupportAccount');
    const [env] = support().targetEnvs;
    if (!env) throw new Error('The customer has no environment');
    // With every pull answered by 503 the first open returns false. Once the rule is removed the
    // second succeeds, so a failed open doesn't use up the session.
    const outage = server.control.addRule({ match: { path: '/api/v1/pull*' }, do: { status: 503 } });
    expect(await openSupportAccount(env, customer)).toBe(false);
    server.control.removeRule(outage);
    expect(await openSupportAccount(env, customer)).toBe(true);
    // The account shown is the customer's, but the credentials are still the engineer's.
    expect(await window.auth0Service.getSessionCredentials()).toMatchObject({ email: ENGINEER });
  },
);

// Tries one write by each of several routes: a local transaction, the change queue, the command
// gate, the API client directly and the schedule service. All have to be refused with the same
// message.
it('changes nothing in the customer’s account, neither on the device nor on a server', async () => {
  await openCustomer(await openOwnAccount());
  const { changeAndSend, updateRow } = await import('../../../queries/queuedWrites');
  const { runCarePlanCommand } = await import('../../../ground/platform/commandGate');
  const { apiClient } = await import('../../../services/api/apiClient');
  const { recurringScheduleService } = await import(
    '../../../services/sessions/series/recurringScheduleService'
  );
  const [goal] = await window.databaseService.executeSql<{ id: string }>('SELECT id FROM msemr_goal LIMIT 1');
  // Forgets the requests of the session's own start, which include the POST or DELETE kind, so
  // that the check at the end sees only what the writes sent.
  server.control.clearRequests();
  const writes = [
    changeAndSend((tx) => updateRow(tx, 'msemr_goal', goal?.id ?? '', { msemr_name: 'Something' })),
    window.queueChange(),
    runCarePlanCommand(async () => 'done'),
    apiClient.post('/api/v1/push', 'lines', { brevanOrgId: 'https://north.practice.example' }),
    apiClient.delete('/tables/contact/1'),
    recurringScheduleService.completeGeneration('series'),
  ];
  // `allSettled` lets each write be checked, even after an earlier one was rejected. A write that
  // went through has no `reason` and fails the match.
  for (const write of await Promise.allSettled(writes)) {
    expect(write).toMatchObject({
      reason: { message: 'This is a read-only support session. Nothing was saved or sent.' },
    });
  }
  expect(await window.databaseService.getPendingChangeCount()).toBe(0);
  const changed = await window.databaseService.executeSql(
    "SELECT 1 FROM msemr_goal WHERE msemr_name = 'Something'",
  );
  expect(changed).toEqual([]);
  expect(server.control.requests().filter(({ method }) => method !== 'GET')).toEqual([]);
  // Six refused writes lead to a single alert, not to one each.
  expect(window.alerts.map(({ title }) => title)).toEqual(['Not saved']);
});

// Runs the same expectations for an orderly teardown and for an app that was closed in mid-session
// and cleans up when it starts again.
it.each(['its end', 'the next start'])(
  'takes the customer off the device with whatever the session left in the database, at %s',
  async (moment) => {
    const own = await openOwnAccount();
    const support = await openCustomer(own);
    // Written by plain SQL, as the queue would refuse it during a session. It leaves a pending
    // change in the customer's database, which must not keep that database from being removed.
    await window.databaseService.executeSql(
      `INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt)
       VALUES ('left', 'contact', '1', 'update', '2026')`,
    );
    if (moment === 'its end') {
      const { tearDownSupportSession } = await import('../../shell/support/tearDownSupportSession');
      await tearDownSupportSession(support(), ENGINEER);
    } else {
      // No teardown here: the app is reopened with the session still recorded, and the cleanup has
      // to work from what was stored.
      await reopen();
      await window.state().initialize();
      await window.auth0Service.login();
    }
    expect(databaseFiles(host)).toEqual([expect.stringContaining('kit_staff')]);
    expect(window.getAccountKey()).toBe(own);
    // Searches names and values for the first part of the customer's address, so both a leftover
    // key and a leftover email would be found.
    expect(storedAbout('clinician')).toEqual([]);
    // The engineer's own account still opens, and a second session with the same customer works
    // after the cleanup.
    await window.open(own);
    await openCustomer(own);
  },
);

// Covers the engineer returning and somebody else taking over. Whoever signs in must be offered
// their own environments, not those of the customer.
it.each([ENGINEER, 'supervisor@practice.example'])(
  'lists their own environments when %s signs in during a session',
  async (person) => {
    await openCustomer(await openOwnAccount(), 'traveler@practice.example');
    window.state().lock('background-timeout');
    window.state().signInWithPasswordFromLock();
    signIn.as = person;
    // To the question whether the device is handed over.
    window.answers.push('Continue');
    expect(await window.state().loginWithAuth0()).toBe(true);
    // The list is narrowed to the person who signed in, so entries under other addresses don't
    // affect the result.
    const offered = window.envPicker
      .getState()
      .discoveredEnvs.filter(({ authEmail }) => authEmail === person);
    expect(offered.map(({ env }) => env.name)).toEqual(['North Practice']);
  },
);

it('ends the session when somebody else signs in, and takes nothing of theirs', async () => {
  const support = await openCustomer(await openOwnAccount());
  // Connects the module that ends a session when the sign-in changes. The tests that call
  // `tearDownSupportSession` themselves do without it.
  window.connectAccounts(await import('../../shell/support/useSupportSessionExit'));
  window.state().lock('background-timeout');
  window.state().signInWithPasswordFromLock();
  signIn.as = 'supervisor@practice.example';
  window.answers.push('Continue');
  expect(await window.state().loginWithAuth0()).toBe(true);
  expect(support().sessionId).toBeNull();
  // The customer's database is gone, while the engineer's own stays although another person is now
  // signed in.
  expect(databaseFiles(host)).toEqual([expect.stringContaining('kit_staff')]);
  expect((await window.auth0Service.getSessionCredentials())?.email).toBe('supervisor@practice.example');

  await window.state().setupSecurityChoice('password');
  await window.openFirstAccount();
  // Gives the new person unsynced work and then restarts, to show that a later cleanup doesn't
  // take their database for a remainder of the session.
  await window.queueChange();
  await reopen();
  await window.state().initialize();
  expect(databaseFiles(host)).toEqual([
    expect.stringContaining('kit_staff'),
    expect.stringContaining('supervisor'),
  ]);
});

it('ends the session when everybody signs out, and knows the next person at the next start', async () => {
  const support = await openCustomer(await openOwnAccount());
  window.connectAccounts(await import('../../shell/support/useSupportSessionExit'));
  server.control.clearRequests();
  expect(await window.state().logout()).toBe(true);
  // Without unsynced work nothing is asked. Unlike a change of person, this removes every
  // database, the engineer's own included.
  expect(window.alerts).toEqual([]);
  expect([support().sessionId, databaseFiles(host)]).toEqual([null, []]);
  const ended = server.control.requests().filter(({ method }) => method === 'DELETE');
  // Exactly one DELETE was sent, and it ended the session on the server.
  expect(ended.map(({ path }) => path)).toEqual([expect.stringContaining('/api/v1/support/session/')]);

  signIn.as = 'supervisor@practice.example';
  expect(await window.state().loginWithAuth0()).toBe(true);
  await window.state().setupSecurityChoice('password');
  await window.openFirstAccount();
  // Remembered before the restart. Were anything of the ended session still in force, the app
  // could come back with another account than this one.
  const accountKey = window.getAccountKey();
  await reopen();
  await window.state().initialize();
  expect(window.getAccountKey()).toBe(accountKey);
});

it('goes on with the session when the engineer, asked about unsynced work, stays after all', async () => {
  const own = await openOwnAccount();
  // The change belongs to the engineer's own account and its PATCH is refused below, so it is
  // still waiting there while the customer's account is open.
  await window.queueChange();
  server.control.addRule({ match: { path: '/record/*', method: 'PATCH' }, do: { status: 503 } });
  const support = await openCustomer(own);
  window.connectAccounts(await import('../../shell/support/useSupportSessionExit'));
  // Kept for comparison: after "Cancel" the same customer account must still be open.
  const customer = window.getAccountKey();
  server.control.clearRequests();
  window.answers.push('Cancel');
  expect(await window.state().logout()).toBe(false);
  expect(window.alerts.map(({ title }) => title)).toEqual(['Unsynced Changes on Other Accounts']);
  expect([support().sessionId, window.getAccountKey()]).toEqual([expect.any(String), customer]);
  expect(window.state()).toMatchObject({ isAuthenticated: true, userEmail: CLINICIAN });
  // A cancelled sign-out must not have ended the session on the server, which would show here as a
  // DELETE.
  expect(server.control.requests().filter(({ method }) => method !== 'GET')).toEqual([]);

  window.answers.push('Sign Out Anyway');
  expect(await window.state().logout()).toBe(true);
  // The list of alerts is not cleared in between, so two means one question for each attempt.
  expect(window.alerts).toHaveLength(2);
  expect(support().sessionId).toBeNull();
  // Even after "Sign Out Anyway" the engineer's database stays, as it holds the unsent change. The
  // customer's is removed.
  expect(databaseFiles(host)).toEqual([expect.stringContaining('kit_staff')]);
});

it('asks whoever comes from the lock to sign in before a session starts', async () => {
  signIn.as = ENGINEER;
  const [own] = await window.addAccountsOf(ENGINEER);
  await window.open(own);
  const support = await supportStore();
  support().setEligible(true, { identity: ENGINEER, accountKey: own });
  // Leaves the lock by way of a password sign-in that isn't completed. The engineer's account is
  // on the device and eligible, but that alone must not be enough to start.
  window.state().signInWithPasswordFromLock();
  expect(await start(CLINICIAN)).toBe(`Sign in as ${ENGINEER} on this device to start a support session.`);
  expect(support().sessionId).toBeNull();

  expect(await window.state().loginWithAuth0()).toBe(true);
  expect(await start(CLINICIAN)).toBeNull();
});

it('asks an engineer without accounts who comes back after a while to sign in before a session starts', async () => {
  signIn.as = ENGINEER;
  // Only the first discovery returns an empty list, so the engineer is signed in without an
  // account. Later discoveries are answered as usual.
  server.control.addRule({
    match: { path: '/api/v1/auth/discoverable-envs' },
    times: 1,
    do: { status: 200, body: [] },
  });
  await window.state().initialize();
  await window.state().discoverMoreEnvs();
  const support = await supportStore();
  support().setEligible(true, { identity: ENGINEER, accountKey: 'engineer' });
  // After the lock, being eligible no longer suffices, and the start stops with the request to
  // sign in.
  window.state().lock('background-timeout');
  expect(await start(CLINICIAN)).toBe(`Sign in as ${ENGINEER} on this device to start a support session.`);
});
