/*
 * Plays support sessions through on a test device where an engineer has an account of their own.
 * One test ends the session in the regular way, one restarts the app in the middle of it, and both
 * expect only the engineer's database and account to remain. The last test fills the store of
 * remembered identities and checks which of them are offered and in what order.
 */
import { expect, it } from 'vitest';
import { installAccountDevice } from '../../../../tests/support/accountDevice';
import { databaseFiles, openAccountWindow } from '../../../../tests/support/accountWindow';
import { token } from '../../../../tests/support/tokens';

const ENGINEER = 'kit@staff.practice.example';
const CLINICIAN = 'clinician@practice.example';

const { host, window, reopen } = await installAccountDevice(openAccountWindow, ENGINEER);

/** As the support controls do it: the customer's environment opens under the engineer's session. */
async function startSession(targetEmail: string) {
  const [
    { activateSupportIdentity },
    { startSupportSession },
    { useSupportSessionStore },
    { envDiscoveryService },
  ] = await Promise.all([
    import('./supportSlotHandover'),
    import('../records/supportAccess'),
    import('../../../stores/auth/useSupportSessionStore'),
    import('../../auth/discovery/envDiscoveryService'),
  ]);
  const support = useSupportSessionStore.getState;
  // Each step feeds the next: the engineer's token starts the session, and the same token then
  // discovers the customer's environment.
  const { jwt, priorIdentity } = await activateSupportIdentity(ENGINEER, null);
  expect(priorIdentity).toBe(ENGINEER);
  const { sessionId } = await startSupportSession(jwt, targetEmail);
  support().start({ sessionId, targetEmail, engineerEmail: ENGINEER });
  const [env] = await envDiscoveryService.discoverStreaming(jwt, undefined, { ofCustomer: true });
  if (!env) throw new Error('The customer has no environment');
  const { setSupportOpenInProgress } = await import('../records/supportSession');
  // Set around the selection, so that the account opens as part of a support session and not as an
  // ordinary change of account.
  setSupportOpenInProgress(true);
  support().setSelectedEnv(env);
  await window.state().selectDiscoveredEnv(env, targetEmail);
  setSupportOpenInProgress(false);
  return { env, support };
}

it('opens the customer’s environment for the engineer, and leaves nothing of it at the end', async () => {
  const [own] = await window.addAccountsOf(ENGINEER);
  await window.open(own);
  // Emptied so that the check below proves that opening the customer's environment allowed its
  // host.
  host.allowedHosts.clear();
  const { env, support } = await startSession(CLINICIAN);
  expect(window.state()).toMatchObject({ isAuthenticated: true, userEmail: CLINICIAN, error: null });
  expect([...host.allowedHosts]).toContain(new URL(env.ostrelUrl).host);
  expect(await window.count('contact')).toBeGreaterThan(0);
  const customerKey = window.getAccountKey();
  expect(customerKey).not.toBe(own);

  const { sweepSupportResidue } = await import('./supportResidue');
  const { setSupportTeardownInProgress } = await import('../records/supportSession');
  setSupportTeardownInProgress(true);
  const customer = { env, authEmail: CLINICIAN };
  // Signs out the customer's account alone; the engineer's session with the provider must outlast
  // it, as the credentials checked below show.
  expect(await window.state().signOutAccount(customer, { keepIdentitySession: true })).toBe(true);
  // The sweep gives the keys that it could not clear, so an empty list means that nothing was
  // kept.
  expect(await sweepSupportResidue([customerKey])).toEqual([]);
  setSupportTeardownInProgress(false);
  support().clear();
  expect(databaseFiles(host)).toEqual([expect.stringContaining('kit_staff')]);
  expect(await window.auth0Service.getSessionCredentials()).toMatchObject({ email: ENGINEER });
  expect(await window.listedAccounts()).toEqual([own]);
});

it('wipes at the next start what a session left that the app did not survive', async () => {
  const [own] = await window.addAccountsOf(ENGINEER);
  await window.open(own);
  const read = (key: string) => window.preferencesStorage.earlyGetString(key);
  // Read before the session starts, while the stored environment is still the engineer's own.
  const prior = {
    userEmail: ENGINEER,
    environment: await read('environment'),
    activeAccountKey: own,
    discoveredEnv: await read('discovered_env'),
  };
  await startSession(CLINICIAN);
  // The next start goes by these two records: where to return to, and which accounts the session
  // had open.
  await window.preferencesStorage.setObjectAsync('support_prior_state', prior);
  await window.preferencesStorage.setObjectAsync('support_active_account_key', [window.getAccountKey()]);

  // Reopened with no sign-out and no sweep, as after a crash.
  await reopen();
  await window.state().initialize();
  expect(databaseFiles(host)).toEqual([expect.stringContaining('kit_staff')]);
  expect(window.getAccountKey()).toBe(own);
  // The record must go as well, or a later start would take the session for one still to be ended.
  expect(await window.preferencesStorage.earlyGetString('support_active_account_key')).toBeNull();
});

it('offers three people with a token, and two who are remembered', async () => {
  const { listSupportIdentityCandidates } = await import('./supportIdentityCandidates');
  const { rememberSupportOnlyIdentity } = await import('./supportOnlyIdentities');
  const credentialsOf = (email: string, expiresAt: number) => ({
    accessToken: token({ sub: email }),
    email,
    expiresAt,
  });
  // In seconds, the unit of the expiry.
  const now = Date.now() / 1000;
  // These four have an hour left, so each could be offered with a token.
  for (const name of ['a', 'b', 'c', 'd']) {
    const email = `${name}@staff.practice.example`;
    expect(await rememberSupportOnlyIdentity(email, credentialsOf(email, now + 3600))).toBe('remembered');
  }
  // Expired a second ago and without a refresh token, so these three can only be offered as
  // remembered.
  for (const name of ['x', 'y', 'z']) {
    const email = `${name}@staff.practice.example`;
    await rememberSupportOnlyIdentity(email, credentialsOf(email, now - 1));
  }
  const candidates = await listSupportIdentityCandidates();
  // Two of the five places are reserved, which leaves three for tokens: "d" falls out. The three
  // remembered follow, and the cut to five drops "z".
  expect(candidates.map(({ identity, source }) => `${identity[0]} ${source}`)).toEqual([
    'a stash',
    'b stash',
    'c stash',
    'x remembered',
    'y remembered',
  ]);
  // The dot makes another address but leads to the same key, where the credential of "a" already
  // lies, so it is refused and not overwritten.
  expect(await rememberSupportOnlyIdentity('a.@staff.practice.example', credentialsOf('a.', now))).toBe(
    'collision',
  );
});
