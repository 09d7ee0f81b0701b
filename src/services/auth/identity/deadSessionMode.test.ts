/*
 * Checks when an account may enter dead session mode, when the mode stops showing, and what is
 * tracked at the next sign-in. The conditions come from a recorded proof of the session, the
 * stored list of owed wipes and the answers of auth0Service. Each test starts with empty
 * preferences, the mode cleared and the same active account.
 */
import '../../../../tests/support/installedBrowserGlobals';
import { beforeEach, expect, it, vi } from 'vitest';
import { token } from '../../../../tests/support/tokens';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { setActiveAccount } from '../../../ground/environment/environments';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { auth0Service } from '../provider/auth0Service';
import {
  clearDeadSessionMode,
  enterDeadSessionMode,
  getDeadSessionMode,
  subscribeDeadSessionMode,
} from './deadSessionMode';
import { noteDeadSessionSignInSource, trackSignInAfterDeadSession } from './deadSessionSignIn';
import { recordSessionProven } from './sessionProven';

const ACCOUNT = 'production~jane';
const HOUR_MS = 3_600_000;

/**
 * The age lies in the token's iat, which is in seconds: 23 hours ago is 82,800 less than now.
 */
const provenHoursAgo = (hours: number) =>
  recordSessionProven(ACCOUNT, { accessToken: token({ iat: (Date.now() - hours * HOUR_MS) / 1000 }) });

beforeEach(() => {
  vi.restoreAllMocks();
  preferencesStorage.clearAll();
  clearDeadSessionMode();
  setActiveAccount('production', ACCOUNT);
});

it('is never entered with a client that can’t give the slot back', () => {
  provenHoursAgo(1);
  const listener = vi.fn();
  subscribeDeadSessionMode(listener);
  // Nothing is stubbed here, so auth0Service gives its own answer, and the refusal must not reach
  // the listener.
  expect(enterDeadSessionMode(ACCOUNT, 'jane', 'sync')).toBe(false);
  expect(listener).not.toHaveBeenCalled();
});

it.each([
  ['for a day after the session was proven', 23, null, true],
  ['no longer', 25, null, false],
  ['not while a wipe is owed', 1, `[{"accountKey":"${ACCOUNT}"}]`, false],
  ['not while it can’t be told whether one is', 1, 'damaged', false],
])('with another client, holds %s', (_case, hours, owedWipes, isEntered) => {
  // Both stubs favour entering, so the rows differ only in the age of the proof and the owed
  // wipes.
  vi.spyOn(auth0Service, 'canRepointCredentialSlot').mockReturnValue(true);
  vi.spyOn(auth0Service, 'isSessionRefusedByAuth0').mockReturnValue(true);
  provenHoursAgo(hours);
  if (owedWipes) preferencesStorage.setString('owed_wipe_cleanup_v1', owedWipes);
  expect(enterDeadSessionMode(ACCOUNT, 'jane', 'sync')).toBe(isEntered);
  expect(getDeadSessionMode() !== null).toBe(isEntered);
  // The mode belongs to one account: opening another hides it even in the row that entered it.
  setActiveAccount('production', 'production~sam');
  expect(getDeadSessionMode()).toBeNull();
});

it('tells once whether the same person signed in again', () => {
  const track = vi.spyOn(analyticsService, 'track');
  trackSignInAfterDeadSession('jane');
  noteDeadSessionSignInSource('pin', 'jane');
  trackSignInAfterDeadSession('sam');
  trackSignInAfterDeadSession('sam');
  // The first call finds no noted source and sends nothing. The call for sam uses up the note made
  // for jane, so its repeat is silent.
  expect(track.mock.calls).toEqual([['sign_in_after_dead_session', { reason: 'pin', same_identity: false }]]);
});
