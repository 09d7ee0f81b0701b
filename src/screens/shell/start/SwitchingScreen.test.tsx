// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { SwitchingScreen } from './SwitchingScreen';

test('a sign-in may take as long as the person types, the switch after it may not', async () => {
  // Installed before the render, so that timers the screen starts are fake too.
  vi.useFakeTimers();
  useAuthStore.setState({ isSwitchingEnv: true, authenticating: true });
  render(<SwitchingScreen />);
  // Ten minutes of typing; act lets the updates that timers cause reach the screen before the
  // checks.
  await act(() => vi.advanceTimersByTimeAsync(600_000));
  screen.getByText('Opening secure sign-in…');
  expect(screen.queryByText('This is taking longer than usual')).toBeNull();

  // Clearing the flag mounts the sync screen, whose own wait begins here. getByText and getByRole
  // throw when nothing matches, so they are checks in themselves.
  act(() => useAuthStore.setState({ authenticating: false }));
  screen.getByText('Preparing your database…');
  await act(() => vi.advanceTimersByTimeAsync(600_000));
  screen.getByRole('button', { name: 'Sign out' });
});
