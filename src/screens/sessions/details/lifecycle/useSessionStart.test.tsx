// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import * as evvSessions from '../../../../queries/sessions/evvSessions';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import type { StartSessionResult } from '../../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import type { StartLocation } from '../location/useStartLocation';
import type { FlowScreen } from './FlowScreen';
import { useSessionStart } from './useSessionStart';

/**
 * vi.mock is moved above the imports, so the spy its factory uses has to be hoisted with it.
 */
const showToast = vi.hoisted(() => vi.fn());
// Only useToast is replaced; the rest of the module stays real.
vi.mock(import('../../../../components/toasts/toastContext'), async (original) => ({
  ...(await original()),
  useToast: () => ({ showToast, hideToast: vi.fn() }),
}));

it('speaks of the location only while the session starts', async () => {
  // Keeps the resolver of the pending start, so that the test decides when the session has
  // started.
  let finish: (result: StartSessionResult) => void = () => {};
  useSessionsStore.setState({ startSession: () => new Promise((resolve) => (finish = resolve)) });
  vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
  const screen = { sessionId: 'own', isHere: () => true, getSession: () => null } as Partial<FlowScreen>;
  const location = { beginStart: () => ({}), showWaiting: vi.fn() } as Partial<StartLocation>;
  const { result } = renderHook(() =>
    useSessionStart(screen as FlowScreen, location as StartLocation, vi.fn()),
  );
  // The promise is dropped on purpose: awaiting it would hang, because the start ends only when
  // finish is called below.
  await act(async () => void result.current.startNow());
  expect(result.current.loadingLabel).toBe('Preparing location…');
  await act(async () => finish({ started: true, capturesStartLocation: true }));
  // The location was never reported as settled; the label goes because the start itself is over.
  expect(result.current).toMatchObject({ isStarting: false, loadingLabel: undefined });
  expect(location.showWaiting).toHaveBeenCalledOnce();
});

// In both rows the screen has been left. They differ in who is signed in when the failure arrives:
// the clinician who pressed, or somebody else.
it.each([
  ['is told of also on the screen that people have gone to', 'clinician', 1],
  ['is no news for the next person', 'somebody else', 0],
])('a start that failed %s', async (_case, userId, told) => {
  useAuthStore.setState({ userId: 'clinician' });
  useSessionsStore.setState({
    startSession: async () => {
      // The user changes inside the start, after the hook has taken its account guard and before
      // it looks at the result.
      useAuthStore.setState({ userId });
      return { started: false, capturesStartLocation: false, failure: 'write-failed' };
    },
  });
  const screen = { sessionId: 'own', isHere: () => false, getSession: () => null } as Partial<FlowScreen>;
  const location = { beginStart: () => ({}), showWaiting: vi.fn() } as Partial<StartLocation>;
  const { result } = renderHook(() =>
    useSessionStart(screen as FlowScreen, location as StartLocation, vi.fn()),
  );
  showToast.mockClear();
  // Here the promise is returned, so act waits for the whole start, its failure message included.
  await act(() => result.current.startNow());
  // A count of 1 expects one toast with the general write failure text; 0 expects an empty list of
  // calls.
  expect(showToast.mock.calls).toEqual(
    Array(told).fill([expect.objectContaining({ message: 'The session did not start. Try Start again.' })]),
  );
});
