/*
 * Checks which credentials an account's stash accepts, and how publishing one credential spreads
 * it over a person's accounts. The first group writes stashes directly; the second first stores a
 * list of two accounts, since publishing finds its targets there. Credentials are told apart by
 * their issue time, where the higher number is the newer one. Storage is reset before each test,
 * but the state that modules keep in memory lives on, so a test that suppresses publishing has to
 * resume it.
 */
import { markAccountRemoved } from '../../accounts/markAccountRemoved';
import { readmitAccounts } from '../../accounts/readmitAccounts';
import '../../../../tests/support/installedBrowserGlobals';
import { beforeEach, describe, expect, it } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { token } from '../../../../tests/support/tokens';
import { accountKeyFor, type DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { currentWipeGeneration } from '../../accounts/records/accountMarks';
import { provenAt } from '../identity/sessionProven';
import {
  loadAccountCredentials,
  removeAccountCredentials,
  stashAccountCredentials,
} from './accountCredentials';
import {
  publishCredentialToStashes,
  resumeCredentialStashSync,
  suppressCredentialStashSync,
} from './credentialStashSync';
import type { SessionCredentials } from './SessionCredentials';

const ENV: DiscoveredEnv = {
  name: 'North',
  environmentUrl: 'https://north.example',
  ostrelUrl: 'https://records.example',
  initialSyncUrl: 'https://records.example/sync',
};
const JANE = 'jane@practice.example';
const FORMER = 'j.smith@practice.example';
const ACCOUNT = accountKeyFor(ENV, JANE);

/**
 * `iat` is in seconds and also names the refresh token, so `issued(5)` and `issued(4)` differ in
 * both tokens. There is no `expiresAt`, which leaves the order to the issue time.
 */
const issued = (iat: number, fields: Partial<SessionCredentials> = {}): SessionCredentials => ({
  accessToken: token({ sub: 'jane', iat }),
  refreshToken: `refresh ${iat}`,
  email: JANE,
  ...fields,
});

installHostBridges({ database: false });
beforeEach(() => {
  page.reset();
  preferencesStorage.clearAll();
});

describe('a stash', () => {
  it('takes no credential of another person', async () => {
    // The account key was made for Jane, the credential names Sam: nothing may be stored.
    await stashAccountCredentials(ACCOUNT, issued(1, { email: 'sam@practice.example' }));
    expect(await loadAccountCredentials(ACCOUNT)).toBeNull();
    await stashAccountCredentials(ACCOUNT, issued(1));
    expect(await loadAccountCredentials(ACCOUNT)).toEqual(issued(1));
  });

  it('says when the session was last proven, and never looks ahead or back', async () => {
    const now = Date.now();
    // Issued an hour from now, as by a clock that runs ahead. The two checks below pin the proven
    // time between the start of the test and the present, so the future hour is not taken over.
    await stashAccountCredentials(ACCOUNT, issued(now / 1000 + 3_600));
    expect(provenAt(ACCOUNT)).toBeGreaterThanOrEqual(now);
    expect(provenAt(ACCOUNT)).toBeLessThanOrEqual(Date.now());
    const proven = provenAt(ACCOUNT);
    // One second after the start of 1970, far older than the time already recorded, which must
    // therefore stay.
    await stashAccountCredentials(ACCOUNT, issued(1));
    expect(provenAt(ACCOUNT)).toBe(proven);
    await removeAccountCredentials(ACCOUNT);
    expect(provenAt(ACCOUNT)).toBe(0);
  });

  it('never brings a wiped account back', async () => {
    // Taken before the removal, to play a write that began earlier and finishes late.
    const generation = currentWipeGeneration();
    await markAccountRemoved(ACCOUNT);
    // Passes no generation, so here the removal mark alone has to stop the write.
    await stashAccountCredentials(ACCOUNT, issued(1));
    expect(await loadAccountCredentials(ACCOUNT)).toBeNull();
    readmitAccounts([ACCOUNT]);
    // The account is admitted again and the mark no longer stands in the way. Now the outdated
    // generation has to be enough to refuse the write.
    await stashAccountCredentials(ACCOUNT, issued(1), generation);
    expect(await loadAccountCredentials(ACCOUNT)).toBeNull();
  });
});

describe('publishing a credential', () => {
  const formerAccount = accountKeyFor(ENV, FORMER);

  // Runs after the outer `beforeEach`, so the list is written into storage that was just reset.
  // Both addresses share one environment and differ only in the account key.
  beforeEach(() =>
    secureStorage.set(
      STORAGE_KEYS.DISCOVERED_ENVS_FULL,
      JSON.stringify([JANE, FORMER].map((authEmail) => ({ env: ENV, authEmail }))),
    ),
  );

  it('reaches every account of the person, also under a former address, but no newer copy', async () => {
    // Only the former address has a stash. Publishing must thus create the one for the current
    // address and replace the other, which it may do because both tokens carry the subject `jane`.
    await stashAccountCredentials(formerAccount, issued(1, { email: FORMER }));
    await publishCredentialToStashes(issued(5));
    expect(await loadAccountCredentials(ACCOUNT)).toEqual(issued(5));
    // The tokens are the new ones, but the stash keeps the address its account is filed under.
    expect(await loadAccountCredentials(formerAccount)).toEqual(issued(5, { email: FORMER }));
    // Issued at 4 and so older than the stored 5: the stash must not change.
    await publishCredentialToStashes(issued(4));
    expect(await loadAccountCredentials(ACCOUNT)).toEqual(issued(5));
  });

  it('rests while a sign-out removes the person’s stashes', async () => {
    // Written in capitals here and in small letters when resumed, which shows that both calls
    // normalize the address.
    suppressCredentialStashSync(JANE.toUpperCase());
    await publishCredentialToStashes(issued(5));
    expect(await loadAccountCredentials(ACCOUNT)).toBeNull();
    resumeCredentialStashSync(JANE);
    await publishCredentialToStashes(issued(5));
    expect(await loadAccountCredentials(ACCOUNT)).not.toBeNull();
  });
});
