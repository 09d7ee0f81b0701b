// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { fireEvent, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { expect, test, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { holdUnsavedForm } from '../../../ground/platform/unsavedForms';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { LockScreen } from './LockScreen';

vi.mock('../../../services/accounts/deviceJobs/deviceJobsService', () => ({
  triggerDeviceJobsPoll: () => {},
}));

/**
 * Given up front so that the provider can render the lock screen at once, without a measured
 * layout.
 */
const METRICS = {
  frame: { x: 0, y: 0, width: 480, height: 800 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

test('a sign-out at the lock names the unsaved form that it takes along', async () => {
  const alerts = catchAlerts();
  // Only records the call and reports success, so the session stays as it is and the question can
  // be asked twice.
  const logout = vi.fn(async () => true);
  useAuthStore.setState({ isAuthenticated: true, isLocked: true, logout });
  render(
    <SafeAreaProvider initialMetrics={METRICS}>
      <LockScreen />
    </SafeAreaProvider>,
  );
  // Presses the button and returns the text of the newest alert. The alert isn't answered, so
  // asking alone must not sign anybody out.
  const askToSignOut = () => {
    fireEvent.click(screen.getByRole('button', { name: 'Sign out of the app' }));
    return alerts.last()?.message;
  };

  // Marks a form as unsaved until saved() is called; the second question below therefore has to be
  // the plain one.
  const saved = holdUnsavedForm();
  expect(askToSignOut()).toMatch(/changes that have not been saved.*will be lost/);
  saved();
  expect(askToSignOut()).toBe('Are you sure you want to sign out?');
  // Two questions have been asked by now. The sign-out may only come from pressing the button in
  // the alert.
  expect(logout).not.toHaveBeenCalled();
  await alerts.press('Sign Out');
  expect(logout).toHaveBeenCalledOnce();
});
