// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, cleanup, renderHook, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { queueAlert } from '../../components/modals/WebAlertDialog';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useDeparture } from './useDeparture';

afterEach(cleanup);

// Queues a question with a cancel button and a plain notice, then signs out. The question must go
// by way of its cancel handler, so that whoever waits for an answer gets one.
test('a question about a learner is not left to whoever signs in next', async () => {
  useAuthStore.setState({ isAuthenticated: true });
  renderHook(useDeparture);
  const keep = vi.fn();
  queueAlert('Delete the goal of Ada?', '', [
    { text: 'Delete', style: 'destructive' },
    { text: 'Cancel', style: 'cancel', onPress: keep },
  ]);
  // This one has no buttons to choose from, so it must outlive the sign-out and be the dialog that
  // shows.
  queueAlert('Not saved');
  await act(async () => useAuthStore.setState({ isAuthenticated: false }));
  expect(keep).toHaveBeenCalledOnce();
  expect(screen.getByRole('alertdialog').textContent).toContain('Not saved');
});
