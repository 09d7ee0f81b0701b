/*
 * Tests how the cache seals, reads, sets aside and drops the tokens of the identity provider's
 * client, together with the credential and fence modules. A test typically saves an entry under
 * one key, changes the keystore's state, the stored text or the clock, then looks at what a read
 * gives and at what is left in local storage. The cache module is loaded once, so its memory
 * entries and its miss counter carry over from test to test.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { token } from '../../../../tests/support/tokens';
import {
  cacheCensus,
  listCachedTokenSubjects,
  removeCachedTokenEntry,
} from '../credentials/credentialProbes';
import { auth0SecureCache, keystoreUnavailableCount } from './auth0SecureCache';
import { clearSnapshot, guardedOperation, runStrictClear } from './clearFence';

const KEY = '@@auth0spajs@@::client::audience::openid offline_access';
const STORED = `brevan_vima.auth0cache.${KEY}`;
const QUARANTINE = `brevan_vima.auth0quarantine.${KEY}`;

let host = installHostBridges({ database: false });
beforeEach(() => {
  page.reset();
  host = installHostBridges({ database: false });
  // Emptying the page leaves what the module holds in memory; this removes it as well.
  auth0SecureCache.remove(KEY);
});
afterEach(() => vi.useRealTimers());

const stored = () => page.localStorage.getItem(STORED);
const quarantined = () => JSON.parse(page.localStorage.getItem(QUARANTINE) ?? 'null');
const entryOf = (sub: string, refresh_token?: string) => ({
  body: { access_token: token({ sub }), ...(refresh_token && { refresh_token }) },
  expiresAt: 1,
});
const refreshTokenOf = async () =>
  (await auth0SecureCache.get<{ body: { refresh_token?: string } }>(KEY))?.body.refresh_token;

describe('reading', () => {
  it('keeps what can’t be opened for now', async () => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    const before = stored();
    const missesBefore = keystoreUnavailableCount();
    host.keystore.state = 'locked';
    expect(await auth0SecureCache.get(KEY)).toBeUndefined();
    expect(keystoreUnavailableCount()).toBe(missesBefore + 1);
    expect(stored()).toBe(before);
    host.keystore.state = 'available';
    expect(await refreshTokenOf()).toBe('one');
  });

  it.each([
    ['undecryptable', () => Object.assign(host.keystore, { state: 'replaced' })],
    ['no-bridge', () => host.uninstall()],
    ['unparseable', () => page.localStorage.setItem(STORED, 'not JSON')],
  ])('sets aside an entry that is %s', async (reason, spoil) => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    spoil();
    const text = stored();
    expect(await auth0SecureCache.get(KEY)).toBeUndefined();
    expect(stored()).toBeNull();
    // Text without the sealed prefix is parsed as it stands. When that fails, the record keeps the
    // reason and an empty value rather than the text.
    expect(quarantined()).toMatchObject({ reason, value: reason === 'unparseable' ? '' : text });
  });

  it('forgets what was set aside after two weeks', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString();
    page.localStorage.setItem('brevan_vima.auth0quarantine.a', JSON.stringify({ at: daysAgo(15) }));
    page.localStorage.setItem('brevan_vima.auth0quarantine.b', JSON.stringify({ at: daysAgo(13) }));
    // The two are now 15 and 13 days old, plus an hour: one past the fourteen days, one within
    // them.
    vi.setSystemTime(Date.now() + 3_600_000);
    expect(cacheCensus()).toMatchObject({ quarantined: 1 });
  });
});

describe('a refresh token', () => {
  it('of the same person outlives a save without one; another person’s doesn’t', async () => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    await auth0SecureCache.set(KEY, entryOf('jane'));
    expect(await refreshTokenOf()).toBe('one');
    // A save without a refresh token reads the stored entry first; its token is carried over for
    // jane, and dropped once the subject is sam.
    await auth0SecureCache.set(KEY, entryOf('sam'));
    expect(await refreshTokenOf()).toBeUndefined();
  });

  it('keeps its person when the client drops the expired access token', async () => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    // No access token is left to tell the subject from. The refresh token equals the stored one,
    // so the save goes through, with jane carried over from the entry before.
    await auth0SecureCache.set(KEY, { body: { refresh_token: 'one' }, expiresAt: 1 });
    expect(await listCachedTokenSubjects()).toMatchObject([{ key: KEY, sub: 'jane' }]);
  });

  it('is not replaced by the one before it', async () => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'new'));
    // 'old' differs from the stored 'new', so the save ends before it writes.
    await auth0SecureCache.set(KEY, { body: { refresh_token: 'old' }, expiresAt: 1 });
    expect(await refreshTokenOf()).toBe('new');
  });
});

describe('writing', () => {
  it('holds in memory what can’t be sealed, and stores nothing in clear', async () => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    host.keystore.state = 'locked';
    // The locked keystore gives no ciphertext: 'two' goes into memory, and the sealed 'one', now
    // outdated, is removed.
    await auth0SecureCache.set(KEY, entryOf('jane', 'two'));
    expect(page.localStorage.length).toBe(0);
    expect(await refreshTokenOf()).toBe('two');
  });

  it('drops a save that began before another window cleared the session', async () => {
    const snapshot = clearSnapshot();
    const refresh = guardedOperation(snapshot, async () => {
      // The mark falls between the snapshot and the save, as when another window clears during a
      // refresh.
      page.localStorage.setItem('brevan_vima.auth0cache_cleared_at', String(Date.now()));
      await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    });
    await expect(refresh).rejects.toMatchObject({ code: 'STALE_RENEW' });
    expect(stored()).toBeNull();
  });

  it('goes on after a clear, also when the clock was set back', async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    await runStrictClear(async () => undefined);
    // By the clock the save now lies an hour before the clear, yet it has to count as later.
    vi.setSystemTime(Date.now() - 3_600_000);
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    expect(await refreshTokenOf()).toBe('one');
  });

  it('removes an entry only as it was read', async () => {
    await auth0SecureCache.set(KEY, entryOf('jane', 'one'));
    const raw = stored() ?? '';
    await auth0SecureCache.set(KEY, entryOf('jane', 'two'));
    // The second save changed the sealed text, so the text read first no longer matches and the
    // entry stays.
    expect(await removeCachedTokenEntry(KEY, raw)).toBe(false);
    expect(await removeCachedTokenEntry(KEY, stored() ?? '')).toBe(true);
    expect(stored()).toBeNull();
  });
});
