/*
 * Checks what deliverSignatures answers, and what it leaves to the background, when the signatures
 * don't arrive in time and when the account closes under it. The services around it are spied on,
 * with uploads and state reads that don't settle, so that the time budget alone ends the wait.
 * Fake timers drive that budget, clock included.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import '../../../../tests/support/installedBrowserGlobals';
import { connectionGenerations } from '../../../database/base/connectionGeneration';
import * as pushes from '../../../services/sessions/submit/pushSessionQueue';
import * as uploads from '../../../services/signing/drainSignatureUploads';
import * as notices from '../../../services/signing/SignatureDeliveryNotices';
import * as records from '../../../services/signing/signatureRecords';
import { syncService } from '../../../services/sync/syncService';
import { deliverSignatures } from './deliverSignatures';

vi.mock(import('../../../services/signing/drainSignatureUploads'), { spy: true });
vi.mock(import('../../../services/signing/SignatureDeliveryNotices'), { spy: true });
vi.mock(import('../../../services/signing/signatureRecords'), { spy: true });
vi.mock(import('../../../services/sessions/submit/pushSessionQueue'), { spy: true });

const never = new Promise<never>(() => {});
/**
 * Stubbed once for the whole file: the `mockClear` before each test drops the recorded calls but
 * keeps this stub.
 */
const pushAfterMutation = vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
const watch = vi.mocked(notices.watchSignatureDelivery).mockReturnValue();

beforeEach(() => {
  vi.useFakeTimers();
  pushAfterMutation.mockClear();
  watch.mockClear();
  vi.mocked(pushes.pushSessionQueue).mockResolvedValue(true);
  vi.mocked(uploads.drainSignatureUploads).mockReturnValue(never);
  vi.mocked(records.signatureDeliveryState).mockReturnValue(never);
});
afterEach(() => void vi.useRealTimers());

it('answers after 15 seconds, and tells the rest later', async () => {
  const outcome = deliverSignatures('session', ['signature'], 'Monday, Mar 2');
  let isAnswered = false;
  void outcome.then(() => (isAnswered = true));
  // The push resolves at once, so the uploads use up 14,500 ms and the state read the 500 ms kept
  // for it. At 14,900 the read is still open; 100 ms later its fallback, "pending", is the answer.
  await vi.advanceTimersByTimeAsync(14_900);
  expect(isAnswered).toBe(false);
  await vi.advanceTimersByTimeAsync(100);
  expect(await outcome).toBe('pending');
  expect(watch).toHaveBeenCalledWith(
    ['signature'],
    connectionGenerations.connectionGeneration,
    'Monday, Mar 2',
  );
  expect(pushAfterMutation).toHaveBeenCalledOnce();
});

it('leaves the signatures of a closed account alone', async () => {
  vi.mocked(pushes.pushSessionQueue).mockImplementation(async () => {
    // Advancing during the push makes the generation taken at the start stale by the time the push
    // returns.
    connectionGenerations.advance();
    return false;
  });
  expect(await deliverSignatures('session', ['signature'], null)).toBe('pending');
  // The answer alone proves little, since a timeout is "pending" too. That neither call was made
  // shows the early return.
  expect([watch.mock.calls, pushAfterMutation.mock.calls]).toEqual([[], []]);
});
