/*
 * Checks when a refused pull is reported as waiting for e-mail verification and when the server's
 * verdict stands. One sync window serves all tests, with a single account recorded in secure
 * storage under the test address. Each case varies the token's claims, the server's verdict or the
 * account key, and compares the classification that comes back.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { serveTests } from '../../../../../tests/support/serveTests';
import { openSyncWindow, type SyncWindow } from '../../../../../tests/support/syncWindow';

const EMAIL = 'clinician@practice.example';
const PERMISSIONS = { path: '/api/v1/auth/permissions' };

const server = await serveTests();
let window: SyncWindow;

beforeAll(async () => {
  window = await openSyncWindow(server);
  const { secureStorage } = await import('../../../../ground/storage/secureStorage');
  const { STORAGE_KEYS } = await import('../../../../config/storageKeys');
  // The device's own environment is spread last, so the server address only fills in when it has
  // no sync URL itself.
  const env = { initialSyncUrl: server.url, ...window.device.environment };
  await secureStorage.set(STORAGE_KEYS.DISCOVERED_ENVS_FULL, JSON.stringify([{ env, authEmail: EMAIL }]));
});
afterAll(() => window.close());
beforeEach(() => {
  server.control.removeRule();
  server.control.clearRequests();
  // By default the server says that verification is pending. A case that expects noAccess is thus
  // decided by the claims or the account, not by this answer.
  server.control.addRule({
    match: PERMISSIONS,
    do: { status: 200, body: { pendingReason: 'email_verification' } },
  });
});

/**
 * Only the middle part holds real data, which is enough where claims are read without checking the
 * signature.
 */
function tokenOf(claims: object): string {
  return `header.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
}

async function classify(
  serverKind: 'noAccess' | 'accessRevoked' | 'emailUnverified',
  claims: object,
  accountKey = window.accountKey,
) {
  const { classifyPullRefusal } = await import('./classifyPullRefusal');
  // The defaults describe an unverified password sign-in by the owner, and each case overrides
  // just the claim it is about.
  const idToken = tokenOf({ email: EMAIL, sub: 'auth0|1', email_verified: false, ...claims });
  const credentials = { accessToken: 'access', idToken };
  return classifyPullRefusal(serverKind, accountKey, new AbortController().signal, credentials);
}

describe('a refused pull', () => {
  const unverified = { refusal: 'emailUnverified', email: EMAIL, linkSent: true };
  const noAccess = { refusal: 'noAccess', email: null, linkSent: true };

  // In the second case the token claims a verified address, yet the server's own emailUnverified
  // prevails. In the third, the work sign-in changes only linkSent.
  it.each([
    ['waits for the address to be verified', 'noAccess', {}, unverified],
    ['says so itself', 'emailUnverified', { email_verified: true }, unverified],
    ['of a work sign-in got no link', 'noAccess', { sub: 'waad|1' }, { ...unverified, linkSent: false }],
    ['with a verified address is a refusal', 'noAccess', { email_verified: true }, noAccess],
    [
      'of somebody else than the owner stays as it is',
      'noAccess',
      { email: 'other@practice.example' },
      noAccess,
    ],
    ['without an address stays as it is', 'noAccess', { email: '' }, noAccess],
  ] as const)('that %s', async (_case, serverKind, claims, expected) => {
    expect(await classify(serverKind, claims)).toEqual(expected);
  });

  it('asks nothing more when access was revoked, and keeps the verdict of an account that is closed', async () => {
    expect(await classify('accessRevoked', {})).toMatchObject({ refusal: 'accessRevoked' });
    expect(await classify('noAccess', {}, 'production~somebody')).toEqual(noAccess);
    // Both calls return before the permissions request: the first on the verdict alone, the second
    // because its key is not the active account's.
    expect(server.control.requests()).toEqual([]);
  });

  it('is what the server says when nobody can tell more', async () => {
    server.control.removeRule();
    // The failed request is caught inside the classifier, so the caller gets a verdict and no
    // exception.
    server.control.addRule({ match: PERMISSIONS, do: { status: 500 } });
    expect(await classify('noAccess', {})).toEqual(noAccess);
  });
});
