// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { maySendRow, recordSentUnsettled } from '../../../services/sync/push/rows/sentRows';
import { useHeldUpload } from './useHeldUpload';

afterEach(() => vi.useRealTimers());

it('tells while a submit waits for an earlier upload that may still land', () => {
  vi.useFakeTimers();
  recordSentUnsettled('msemr_encounter', 'row', { id: 'change', revision: 1 });
  const { result, rerender } = renderHook(useHeldUpload, { initialProps: true });
  const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));
  pass(5_000);
  expect(result.current).toBe(false);
  maySendRow('msemr_encounter', 'row', { id: 'change', revision: 2 });
  pass(5_000);
  expect(result.current).toBe(true);
  pass(300_000);
  expect(result.current).toBe(false);
  rerender(false);
});
