// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { holdUnsavedForm } from '../../../ground/platform/unsavedForms';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { AccountSection } from './AccountSection';

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

// Presses the same row twice, first with a form held and then with it released, so both branches
// of `openManager` are covered.
it('asks before the accounts take the place of a form that another tab has not saved', async () => {
  const alerts = catchAlerts();
  const setEnvManagerMode = vi.fn();
  // The section fetches this action from the store at the moment of the press, so the mock is what
  // gets called.
  useAuthStore.setState({ setEnvManagerMode });
  render(<AccountSection />, { wrapper: TestWindow });
  const release = holdUnsavedForm();
  fireEvent.click(screen.getByTestId('settings-sign-out'));
  expect(setEnvManagerMode).not.toHaveBeenCalled();
  // Finds the button by its text, which has to match `discard` in the section's texts.
  await alerts.press('Leave');
  expect(setEnvManagerMode).toHaveBeenCalledTimes(1);
  release();
  fireEvent.click(screen.getByTestId('settings-sign-out'));
  expect(setEnvManagerMode).toHaveBeenCalledTimes(2);
  // The second press went straight through and left no question open.
  expect(alerts.count()).toBe(0);
});
