// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, renderHook } from '@testing-library/react';
import { AppState } from 'react-native';
import { expect, test, vi } from 'vitest';
import { holdUnsavedForm } from '../../ground/platform/unsavedForms';
import { AppVersionGate, type VersionGateDecision } from '../../services/desktopUpdate/AppVersionGate';
import { useVersionGateBlock } from './useVersionGateBlock';

// The first verdict blocks the app and the second does not. Both arrive while a form is unsaved,
// so neither may show before the form is released.
test('of two verdicts that wait for an unsaved form the newer one counts', async () => {
  vi.useFakeTimers();
  const tell = vi.spyOn(AppState, 'addEventListener');
  const evaluate = vi.spyOn(AppVersionGate, 'evaluate');
  const decide = (isForceUpdate: boolean) =>
    evaluate.mockResolvedValueOnce({ isForceUpdate } as VersionGateDecision);
  const saved = holdUnsavedForm();
  decide(true);
  const { result } = renderHook(useVersionGateBlock);
  await act(() => vi.advanceTimersByTimeAsync(300));
  decide(false);
  await act(async () => {
    // Plays a trip to the background and back to the listener registered last, which makes the
    // hook ask for a second verdict.
    for (const state of ['background', 'active'] as const) tell.mock.lastCall?.[1](state);
  });
  await act(() => vi.advanceTimersByTimeAsync(800));
  saved();
  await act(() => vi.advanceTimersByTimeAsync(3_000));
  // Two evaluations prove that the second verdict was fetched. The app is not blocked, so the
  // older verdict, which would have blocked it, was not applied last.
  expect([evaluate.mock.calls.length, result.current.isBlocked]).toEqual([2, false]);
  vi.useRealTimers();
});
