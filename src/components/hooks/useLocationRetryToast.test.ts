// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { addSeconds } from 'date-fns';
import { expect, it, onTestFinished, vi } from 'vitest';
import { catchAlerts } from '../../../tests/support/alerts';
import * as recapturePlaces from '../../services/sessions/location/recapturePlaces';
import { type ToastRequest, useScopedToast } from '../toasts/toastContext';
import { useLocationRetryToast } from './useLocationRetryToast';

vi.mock(import('../toasts/toastContext'), async (original) => ({
  ...(await original()),
  useScopedToast: vi.fn(),
}));

// Both sides of the five-minute limit: 299 s is still below 300 s and captures, while exactly 300
// s is already too late and only shows the message.
it.each([
  [299, ['own'], 'Could not capture GPS coordinates. Please try again.'],
  [300, [], 'It can only be captured right after the session has ended.'],
])('%i seconds after the end, "Retry" looks for the place of %j', async (seconds, sought, message) => {
  const endedAt = new Date();
  // Only `Date` is faked; real timers go on running for the wait below.
  vi.useFakeTimers({ toFake: ['Date'], now: endedAt });
  onTestFinished(() => void vi.useRealTimers());
  const alerts = catchAlerts();
  const showToast = vi.fn<(toast: ToastRequest) => void>();
  vi.mocked(useScopedToast).mockReturnValue({ showToast, hideToast: vi.fn() });
  const recapture = vi.spyOn(recapturePlaces, 'recaptureEndPlace').mockReset();
  // With a failing capture the accepted retry ends in an alert too, so both rows can be checked
  // the same way.
  recapture.mockRejectedValue(new Error('no position'));

  const { result } = renderHook(() => useLocationRetryToast());
  const onCaptureFailed = result.current('own');
  // The limit counts from the call with 'own', not from the toast: in the second row the toast is
  // only 255 s old when the retry is refused.
  vi.setSystemTime(addSeconds(endedAt, 45));
  onCaptureFailed();
  // The machine slept: only its clock has gone on.
  vi.setSystemTime(addSeconds(endedAt, seconds));
  showToast.mock.lastCall?.[0].action?.onPress();
  await vi.waitFor(() => expect(alerts.last()).toMatchObject({ title: 'Location Unavailable', message }));
  expect(recapture.mock.calls.flat()).toEqual(sought);
});
