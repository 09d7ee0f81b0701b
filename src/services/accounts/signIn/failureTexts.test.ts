/*
 * Fixes the words and the offered help that follow from a failure, from the sign-in form through
 * sign-out to preparing a database. Errors are built by hand with just the fields that the
 * classifiers look at, and no request is sent. Most groups put near-identical inputs side by side,
 * so that the one differing detail is what decides the outcome.
 */
import { GenericError } from '@auth0/auth0-spa-js';
import { AxiosError, type AxiosResponse } from 'axios';
import { describe, expect, it, test } from 'vitest';
import { token } from '../../../../tests/support/tokens';
import { UnsyncedWorkKeptError } from '../../../database/custody/custodyErrors';
import { NoVerifiedEmailError } from '../../auth/discovery/envDiscoveryService';
import { Auth0ReauthRequiredError, SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { databaseKeyUnavailableError } from '../../auth/keys/openKeyFailure';
import { explainSignInFailure } from '../../auth/provider/providerRequests';
import { offlineTeardownMessage } from '../leaving/leavingDialogs';
import { classifyInitialSyncFailure } from './initialSyncFailures';
import { isAuthFailure, isUserCancelled, signInFailureMessage } from './signInFailures';
import { verifyEmailMessage, verifyEmailTargetOf } from './verifyEmail';

/**
 * The three undefined arguments are code, config and request. Only the response's status matters
 * here; an AxiosError without a response stands for a lost connection.
 */
const answered = (status: number) =>
  new AxiosError('failed', undefined, undefined, undefined, { status } as AxiosResponse);

// An Error that is not an HTTP failure keeps its own message, while a thrown value that is no
// Error gets the general text.
test.each([
  [answered(401), 'Email or password is incorrect. Please try again.'],
  [answered(403), 'Sign in failed. Please try again in a few minutes.'],
  [
    new AxiosError('lost'),
    'Unable to reach the server. Please check your internet connection and try again.',
  ],
  [new Error('its own words'), 'its own words'],
  ['a text', 'Login failed. Please check your credentials.'],
])('words the failed sign-in %#', (error, message) => {
  expect(signInFailureMessage(error)).toBe(message);
});

// All three carry the same code, access_denied, so only the description can tell a cancelled
// sign-in from a real refusal.
test.each([
  ['End-User aborted interaction', true],
  ['The sign-in was cancelled.', true],
  ['This person may not use the application.', false],
])('takes the denial "%s" for a press of "Cancel": %s', (description, isCancelled) => {
  // The provider's error is translated first, and the cancel check has to recognise the translated
  // one.
  const failure = explainSignInFailure(new GenericError('access_denied', description));
  expect(isUserCancelled(failure)).toBe(isCancelled);
});

it('does not take an address for an expired session', () => {
  const email = 'unauthorized@practice.example';
  // Shows that the bare address does look like an auth failure, which gives the next expectation
  // its meaning: the same address inside the verification text must not.
  expect(isAuthFailure(new Error(email))).toBe(true);
  expect(isAuthFailure(new Error(verifyEmailMessage({ email, justSignedUp: false })))).toBe(false);
});

it('asks only password identities to verify their address', () => {
  // Both tokens are unverified and differ only in the prefix of the subject, so that prefix alone
  // decides whether a target or null comes back.
  const tokenOf = (sub: string) => token({ sub, email: 'a@practice.example', email_verified: false });
  const error = new NoVerifiedEmailError();
  expect(verifyEmailTargetOf(error, tokenOf('auth0|1'), true)).toEqual({
    email: 'a@practice.example',
    justSignedUp: true,
  });
  expect(verifyEmailTargetOf(error, tokenOf('waad|1'), true)).toBeNull();
});

// The flag switches the advice from waiting to syncing, and the paragraph on other accounts
// appears only when a list of them is passed.
it('says what helps a sign-out that has no connection', () => {
  const reason = 'Not yet';
  const opening = 'Not yet, and this computer reports no network connection.';
  expect(offlineTeardownMessage(reason, false)).toBe(`${opening} Try again in a moment.`);
  expect(offlineTeardownMessage(reason, true, '• A')).toBe(
    `${opening} Use Sync now in Settings, then try again.\n\nOther accounts on this device are also holding changes:\n• A\n\nOpen each one so it can sync, then try again.`,
  );
});

describe('failures while a database is prepared', () => {
  // Matches two rules at once: its class asks for a new sign-in, its marker says that another
  // account's data was kept. The marker has to win, since signing in again would not free the
  // slot.
  const keptForAnother = Object.assign(new Auth0ReauthRequiredError('login_required'), {
    brevanAnotherAccountKept: true,
  });
  // Each verdict lists only the fields that matter for its case; toMatchObject ignores the others.
  test.each<[name: string, error: unknown, verdict: object]>([
    [
      'another person in the slot',
      new SlotIdentityMismatchError('key', 'b@practice.example', false, 'a@practice.example'),
      { needsReauth: true, message: expect.stringContaining('signed in as b@practice.example') },
    ],
    ['a refused answer', answered(403), { needsReauth: true, httpStatus: 403 }],
    [
      'a database that went away',
      new Error('DESKTOP_DB_WORKER_GONE'),
      { message: expect.stringContaining('nothing has been deleted') },
    ],
    ['an unknown account', answered(404), { needsReauth: false, needsAccountSetup: false }],
    [
      'no key yet',
      databaseKeyUnavailableError('noKeyStored'),
      { needsAccountSetup: true, isDatabaseKeyDefect: false },
    ],
    [
      'a broken key',
      databaseKeyUnavailableError('splitNoPin'),
      { needsAccountSetup: true, isDatabaseKeyDefect: true },
    ],
    ['unsynced work', new UnsyncedWorkKeptError('test'), { needsReauth: false, isDbOpenFailed: false }],
    [
      "another account's data, whatever else went wrong",
      keptForAnother,
      { needsReauth: false, message: expect.stringContaining("Another account's unsynced data") },
    ],
    [
      'a database worker that ended',
      new Error('DB_WORKER_NO_HANDLE: 1'),
      { message: expect.stringMatching(/^Couldn't read your local data/) },
    ],
    ['no error at all', undefined, { message: 'Sync failed', raw: 'Sync failed' }],
  ])('%s', (_name, error, verdict) => {
    // The fallback shows up only for the undefined error, where it becomes both raw and message.
    expect(classifyInitialSyncFailure(error, 'Sync failed')).toMatchObject(verdict);
  });
});
