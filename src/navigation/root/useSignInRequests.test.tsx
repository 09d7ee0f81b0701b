// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, cleanup, renderHook } from '@testing-library/react';
import axios from 'axios';
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdUnsavedForm } from '../../ground/platform/unsavedForms';
import { apiEvents } from '../../services/http/apiEvents';
import * as reachability from '../../services/http/probeReachable';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSignInRequests } from './useSignInRequests';

const isSignedIn = () => useAuthStore.getState().isAuthenticated;
const refuse = () => act(async () => apiEvents.emit('reauthRequired'));
/**
 * By default the server can be reached and, with the stub below, the list of blocked versions
 * loads. A refusal then leads straight to the sign-in unless a test changes one of the two.
 */
const probe = vi.spyOn(reachability, 'probeReachable').mockResolvedValue(true);
const listRequest = vi.spyOn(axios, 'get').mockResolvedValue({ data: [] });
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => undefined);

// The fake timers come before the hook, so that any wait it starts runs on them.
beforeEach(() => {
  vi.useFakeTimers();
  alert.mockClear();
  useAuthStore.setState({ isAuthenticated: true });
  renderHook(useSignInRequests);
});
// Unmounting takes the hook's listeners off apiEvents, which all tests share. Left there, they
// would answer the refusals of the next test as well.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('a session that the server refuses leads to the sign-in', async () => {
  await refuse();
  expect([isSignedIn(), alert.mock.calls]).toEqual([false, []]);
});

test('nobody is sent to a sign-in that no server answers, until one does', async () => {
  // Holds for one call. The second refusal gets the default answer, true, and signs the user out.
  probe.mockResolvedValueOnce(false);
  await refuse();
  expect(isSignedIn()).toBe(true);
  await refuse();
  expect(isSignedIn()).toBe(false);
});

// Each row gives the status of the failed list request and whether the session survives it. Only
// 401 and 403 keep it; a server error or no response at all does not stop the sign-in.
test.each([
  [401, true],
  [403, true],
  [500, false],
  [undefined, false],
])('%s for a question that needs no credentials keeps the session: %s', async (status, staysSignedIn) => {
  const response = status === undefined ? undefined : { status, data: '<html>Sign in to the network' };
  // Rejects once, so the second refusal finds the list loading and ends the session in every row.
  listRequest.mockRejectedValueOnce(Object.assign(new Error('refused'), { isAxiosError: true, response }));
  await refuse();
  expect(isSignedIn()).toBe(staysSignedIn);
  await refuse();
  expect(isSignedIn()).toBe(false);
});

test.each([
  ['already', false],
  ['while the server is asked', true],
])('a form that somebody fills in %s stays until it is saved', async (_when, isBegunLate) => {
  // In the first row the form is open before the refusal. In the second it is opened inside the
  // probe, after the first wait has ended, which tests the second look at unsaved work.
  let saved = isBegunLate ? () => {} : holdUnsavedForm();
  if (isBegunLate) {
    probe.mockImplementationOnce(async () => {
      saved = holdUnsavedForm();
      return true;
    });
  }
  await refuse();
  // A further refusal replaces the wait and must not end the session early.
  await refuse();
  // An hour passes, 3,600,000 ms, without a sign-out or an alert: the wait has no time limit
  // within that span.
  await act(() => vi.advanceTimersByTimeAsync(60 * 60_000));
  expect([isSignedIn(), alert.mock.calls]).toEqual([true, []]);
  saved();
  // One second is enough for the wait to notice that the form was released.
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  expect(isSignedIn()).toBe(false);
});
