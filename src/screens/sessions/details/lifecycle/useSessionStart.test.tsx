// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import * as evvSessions from '../../../../queries/sessions/evvSessions';
import type { StartSessionResult } from '../../../../stores/sessions/SessionsState';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import type { StartLocation } from '../location/useStartLocation';
import type { FlowScreen } from './FlowScreen';
import { useSessionStart } from './useSessionStart';

vi.mock(import('../../../../components/toasts/toastContext'), async (original) => ({
  ...(await original()),
  useToast: () => ({ showToast: vi.fn(), hideToast: vi.fn() }),
}));

it('speaks of the location only while the session starts', async () => {
  let finish: (result: StartSessionResult) => void = () => {};
  useSessionsStore.setState({ startSession: () => new Promise((resolve) => (finish = resolve)) });
  vi.spyOn(evvSessions, 'isEvvSession').mockResolvedValue(true);
  const screen = { sessionId: 'own', isHere: () => true, getSession: () => null } as Partial<FlowScreen>;
  const location = { beginStart: () => ({}), showWaiting: vi.fn() } as Partial<StartLocation>;
  const { result } = renderHook(() =>
    useSessionStart(screen as FlowScreen, location as StartLocation, vi.fn()),
  );
  await act(async () => void result.current.startNow());
  expect(result.current.loadingLabel).toBe('Preparing location…');
  await act(async () => finish({ started: true, capturesStartLocation: true }));
  expect(result.current).toMatchObject({ isStarting: false, loadingLabel: undefined });
  expect(location.showWaiting).toHaveBeenCalledOnce();
});
