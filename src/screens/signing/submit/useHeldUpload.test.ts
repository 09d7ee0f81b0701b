// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import { maySendRow, recordSentUnsettled } from '../../../services/sync/push/rows/sentRows';
import { useHeldUpload } from './useHeldUpload';

const TABLE = 'kvt_encounterassignment';

const clinical = setUpClinicalDb();
afterEach(() => vi.useRealTimers());

it('tells while a submit waits for an earlier upload of its session that may still land', async () => {
  await clinical.reset();
  const [own, other] = [clinical.id('session-ready'), clinical.id('session-pending')];
  for (const id of [own, other]) await databaseService.updateRecord(TABLE, id, { kvt_duration: 45 });
  // `setTimeout` isn't in the list and stays real, so that work which waits on it isn't stalled
  // while the hook's interval is driven by hand.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'Date', 'performance'] });
  const { result, rerender } = renderHook((isSubmitting) => useHeldUpload(own, isSubmitting), {
    initialProps: true,
  });
  // Leaves revision 1 of the row sent but unsettled, then asks to send revision 2, which is what
  // makes the row wait.
  const hold = (id: string) => {
    recordSentUnsettled(TABLE, id, { id: 'change', revision: 1 });
    maySendRow(TABLE, id, { id: 'change', revision: 2 });
  };
  // The tick starts an async check in the hook; the query after it gives that check time to finish
  // inside `act`.
  const pass = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms));
    await act(() => clinical.rows('SELECT 1'));
  };
  // A hold on another session must not show for this one.
  hold(other);
  await pass(5_000);
  expect(result.current).toBe(false);
  hold(own);
  await pass(5_000);
  await vi.waitFor(() => expect(result.current).toBe(true));
  // Five minutes on, the hold has run out, and a later check has to take the flag back.
  await pass(300_000);
  await vi.waitFor(() => expect(result.current).toBe(false));
  rerender(false);
});
