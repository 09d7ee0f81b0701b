// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, cleanup, renderHook } from '@testing-library/react';
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { holdUnsavedForm } from '../../ground/platform/unsavedForms';
import { apiEvents } from '../../services/http/apiEvents';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSignInRequests } from './useSignInRequests';

const isSignedIn = () => useAuthStore.getState().isAuthenticated;
const refuse = () => act(async () => apiEvents.emit('reauthRequired'));
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => undefined);
const answer = (button: string) =>
  act(async () => alert.mock.lastCall?.[2]?.find(({ text }) => text === button)?.onPress?.());

beforeEach(() => {
  vi.useFakeTimers();
  alert.mockClear();
  useAuthStore.setState({ isAuthenticated: true });
  renderHook(useSignInRequests);
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('a session that the server refuses leads to the sign-in', async () => {
  await refuse();
  expect([isSignedIn(), alert.mock.calls]).toEqual([false, []]);
});

test('a form that somebody fills in stays until it is saved', async () => {
  const saved = holdUnsavedForm();
  await refuse();
  await refuse();
  await act(() => vi.advanceTimersByTimeAsync(60_000));
  expect([isSignedIn(), alert.mock.calls.length]).toEqual([true, 1]);
  saved();
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  expect(isSignedIn()).toBe(false);
});

test('whoever gives up what is not saved signs in at once', async () => {
  const givenUp = holdUnsavedForm();
  await refuse();
  await answer('Sign In');
  expect(isSignedIn()).toBe(false);
  givenUp();
});

test('a form that lies forgotten in another tab is spoken of again', async () => {
  const saved = holdUnsavedForm();
  await refuse();
  await answer('Not Now');
  await refuse();
  expect(alert).toHaveBeenCalledOnce();
  await act(() => vi.advanceTimersByTimeAsync(15 * 60_000));
  await refuse();
  expect([isSignedIn(), alert.mock.calls.length]).toEqual([true, 2]);
  saved();
});
