/*
 * Checks how the slot's holder is compared with an account's owner, and what a sync cycle, the
 * stored bearer and the owner lookup make of the result. Only the session lookup of the identity
 * service is mocked; account lists, stashes and tokens go through the real storage code on top of
 * installed test bridges. Each test starts with Jane's account open and listed, then changes the
 * slot, the list or the stash. The import without names stands first so that its globals exist
 * before the services load.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { token } from '../../../../tests/support/tokens';
import { accountKeyFor, type DiscoveredEnv } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { clearActiveAccount, setActiveAccount } from '../../../ground/environment/environments';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { stashAccountCredentials } from '../credentials/accountCredentials';
import { reconcileStoredBearer } from '../credentials/reconcileStoredBearer';
import type { SessionCredentials } from '../credentials/SessionCredentials';
import { auth0Service } from '../provider/auth0Service';
import { credentialBelongsToAccount, findAccountOwnedByOther, resolveAccountOwners } from './accountOwners';
import { assertBearerMatchesCycle, cycleVerifiedSubject, verifySlotForCycle } from './cycleSubject';
import { repointSlotToOpenAccount } from './repointSlotToOpenAccount';
import { readSlotIdentity, recentForeignSlot } from './slotIdentity';

const ENV: DiscoveredEnv = {
  name: 'North',
  environmentUrl: 'https://north.example',
  ostrelUrl: 'https://records.example',
  initialSyncUrl: 'https://records.example/sync',
};
const JANE = 'jane@practice.example';
/**
 * The key is derived from environment and address together, so an entry listed with this ENV and
 * Jane's address belongs to this account.
 */
const ACCOUNT = accountKeyFor(ENV, JANE);

/**
 * The address is in the ID token and the email field, while the access token carries the subject
 * alone. Tests can thus change the address and keep the person.
 */
const credentialOf = (email: string, sub: string): SessionCredentials => ({
  accessToken: token({ sub }),
  idToken: token({ sub, email }),
  email,
});
/**
 * Replaces only the reading of the slot. Nothing is written, so injecting a credential would not
 * show up in later readings.
 */
const holdSlot = (credentials: SessionCredentials | null) =>
  vi.spyOn(auth0Service, 'getSessionCredentials').mockResolvedValue(credentials);
/**
 * Overwrites the whole list. Every address is filed under the same ENV, which lets two addresses
 * that give one key contradict each other.
 */
const listAccounts = (...emails: string[]) =>
  secureStorage.set(
    STORAGE_KEYS.DISCOVERED_ENVS_FULL,
    JSON.stringify(emails.map((authEmail) => ({ env: ENV, authEmail }))),
  );

const host = installHostBridges({ database: false });
beforeEach(async () => {
  page.reset();
  // Set anew each time because one test locks the keystore.
  host.keystore.state = 'available';
  setActiveAccount('north', ACCOUNT);
  await listAccounts(JANE);
});
// Puts back the real session lookup and the real clock, which single tests replace.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

describe('whose identity the slot holds', () => {
  it('matches the owner whatever the letter case', async () => {
    holdSlot(credentialOf(' Jane@Practice.Example ', 'jane'));
    expect(await readSlotIdentity()).toMatchObject({ kind: 'match' });
  });

  it('matches the owner under a new address', async () => {
    // The new address matches no record, so the verdict rests on the subject: the stash and the
    // slot both say "jane". Without this stash the slot would be foreign.
    await stashAccountCredentials(ACCOUNT, credentialOf(JANE, 'jane'));
    holdSlot(credentialOf('jane.doe@practice.example', 'jane'));
    expect(await readSlotIdentity()).toMatchObject({ kind: 'match' });
  });

  it('is foreign for anybody else, and remembered for a minute', async () => {
    // Only Date is faked. Timers stay real, so code that waits on them still finishes.
    vi.useFakeTimers({ toFake: ['Date'] });
    holdSlot(credentialOf('sam@practice.example', 'sam'));
    const foreign = { slotIdentity: 'sam@practice.example', canRepoint: false };
    expect(await readSlotIdentity()).toMatchObject({ kind: 'foreign', ...foreign });
    expect(recentForeignSlot(ACCOUNT)).toEqual(foreign);
    // Repointing stops at its first step, since canRepoint is false. The exact comparison also
    // shows that the slot's credentials are left out of the result.
    expect(await repointSlotToOpenAccount()).toEqual({
      kind: 'foreign',
      ...foreign,
      repointFailure: 'not-repointable',
    });
    // 61,000 ms is just past the limit of 60,000.
    vi.setSystemTime(Date.now() + 61_000);
    expect(recentForeignSlot(ACCOUNT)).toBeNull();
  });

  it('is unknown, never foreign, while the keystore is away', async () => {
    holdSlot(credentialOf('sam@practice.example', 'sam'));
    // The same slot was foreign in the test above; with the owner's records out of reach, nothing
    // may be concluded.
    host.keystore.state = 'locked';
    expect(await readSlotIdentity()).toEqual({ kind: 'unknown-slot' });
  });

  it('is of no interest where no person is named', async () => {
    // This key has no separator and so no person in it. It is passed explicitly while Jane's
    // account is still open; after clearActiveAccount the default key is unresolved, which is
    // checked earlier and gives the other reason.
    expect(await readSlotIdentity('production')).toMatchObject({ why: 'no-account-identity' });
    clearActiveAccount();
    expect(await readSlotIdentity()).toMatchObject({ why: 'unresolved-account' });
  });
});

describe('a sync cycle', () => {
  it('refuses a bearer of somebody other than the person it verified', async () => {
    const { signal } = new AbortController();
    holdSlot(credentialOf(JANE, 'jane'));
    // The verified subject is kept per signal, so the checks below must use the same one.
    await verifySlotForCycle(signal);
    expect(cycleVerifiedSubject(signal)).toBe('jane');
    assertBearerMatchesCycle(signal, token({ sub: 'jane' }));
    // A token without a subject proves nobody else, so it passes; only a differing subject throws.
    assertBearerMatchesCycle(signal, token({}));
    expect(() => assertBearerMatchesCycle(signal, token({ sub: 'sam' }))).toThrow(
      expect.objectContaining({ name: 'SlotIdentityMismatchError' }),
    );
  });
});

describe('the stored bearer', () => {
  // The verdict is read after the slot is set, since reconciling works from it. Returns what is
  // stored afterwards, null if the bearer was removed.
  const bearerAfter = async (slot: SessionCredentials, sub: string) => {
    await secureStorage.set(STORAGE_KEYS.AUTH_TOKEN, token({ sub }));
    holdSlot(slot);
    await reconcileStoredBearer(await readSlotIdentity());
    return secureStorage.get(STORAGE_KEYS.AUTH_TOKEN);
  };

  it('becomes the owner’s, or nobody’s', async () => {
    // Sam's bearer is replaced from Jane's slot. Next, Sam holds the slot and Jane has no stash,
    // so nothing is left to put in its place and the bearer goes. Once she has a stash, her token
    // is what remains although the slot is still Sam's.
    expect(await bearerAfter(credentialOf(JANE, 'jane'), 'sam')).toBe(token({ sub: 'jane' }));
    expect(await bearerAfter(credentialOf('sam@practice.example', 'sam'), 'sam')).toBeNull();
    await stashAccountCredentials(ACCOUNT, credentialOf(JANE, 'jane'));
    expect(await bearerAfter(credentialOf('sam@practice.example', 'sam'), 'jane')).toBe(
      token({ sub: 'jane' }),
    );
  });
});

describe('who owns an account', () => {
  // Both give the same account key.
  const LOOKALIKE = 'jane.practice@example';
  const ownerOf = async () => (await resolveAccountOwners([ACCOUNT])).get(ACCOUNT);

  it('is nobody when the stored accounts disagree', async () => {
    // Guards the premise: if the key format changed so that these two differed, the test would no
    // longer show a conflict.
    expect(accountKeyFor(ENV, LOOKALIKE)).toBe(ACCOUNT);
    await listAccounts(JANE, LOOKALIKE);
    expect(await ownerOf()).toEqual({ kind: 'ambiguous' });
    // In doubt, both answers go against the person asking: Jane's own credential isn't accepted,
    // and the account is reported as somebody else's.
    expect(await credentialBelongsToAccount(ACCOUNT, credentialOf(JANE, 'jane'))).toBe(false);
    expect(await findAccountOwnedByOther(JANE, [ACCOUNT])).toBe(ACCOUNT);
  });

  it('is told by the stash, then by who signed in alone', async () => {
    // The sources are added from weakest to strongest, and the earlier ones stay. The last step
    // therefore shows the stash winning over the stored sign-in address.
    await secureStorage.remove(STORAGE_KEYS.DISCOVERED_ENVS_FULL);
    expect(await ownerOf()).toEqual({ kind: 'unrecorded' });
    await secureStorage.set(STORAGE_KEYS.USER_EMAIL, LOOKALIKE);
    expect(await ownerOf()).toEqual({ kind: 'exact', address: LOOKALIKE });
    await stashAccountCredentials(ACCOUNT, credentialOf(JANE, 'jane'));
    expect(await ownerOf()).toEqual({ kind: 'exact', address: JANE });
  });

  it('is not guessed when a stored list is damaged', async () => {
    // Valid JSON, but not an array. That must differ from a missing list, which gives 'unrecorded'
    // above, and the search rejects instead of reporting that no other owner exists.
    await secureStorage.set(STORAGE_KEYS.DISCOVERED_ENVS_FULL, '{"not":"a list"}');
    expect(await ownerOf()).toEqual({ kind: 'incomplete' });
    await expect(findAccountOwnedByOther(JANE, [ACCOUNT])).rejects.toThrow();
  });
});
