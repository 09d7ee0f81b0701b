/*
 * Checks when a push may take a record and when a row may be sent again, on a clock that the tests
 * move by hand. Push holds keep two pushes off the same record, while the sent-row functions keep
 * newer content back as long as an earlier request may be open. The holds outlive a test, so each
 * test works on a record id of its own.
 */
import '../../../../../tests/support/installedBrowserGlobals';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { maySendRow, recordSentUnsettled, rowSendWaitUntil } from '../rows/sentRows';
import {
  acquirePushHold,
  addSharedPushHold,
  isPushHoldActive,
  markPushHoldSent,
  releasePushHold,
  waitForOtherPushHolds,
} from './pushHolds';

const TABLE = 'msemr_goal';
const MINUTE = 60_000;

let id: string;
beforeEach(() => {
  // Replaces `Date` along with the timers, so advancing one advances both.
  vi.useFakeTimers();
  id = crypto.randomUUID();
});
afterEach(() => vi.useRealTimers());

it('keeps a record with one push until that has hung for a quarter of an hour', () => {
  const first = acquirePushHold(TABLE, id);
  expect(acquirePushHold(TABLE, id)).toBeNull();
  vi.advanceTimersByTime(15 * MINUTE);
  const onTakeover = vi.fn();
  expect(acquirePushHold(TABLE, id, { onTakeover })).not.toBeNull();
  expect(onTakeover).toHaveBeenCalledWith(15 * MINUTE);
  // The push that lost its hold learns here that it must not send any more.
  expect(first && markPushHoldSent(first)).toBe(false);
  expect(maySendRow(TABLE, id, { id: 'change', revision: 1 })).toBe(false);
});

it('lets the pushes of a newer connection through, and only them', () => {
  acquirePushHold(TABLE, id, { generation: 6 });
  const onTakeover = vi.fn();
  // No time passes in this test: generation 7 gets in by its number alone, and that doesn't count
  // as a takeover.
  expect(acquirePushHold(TABLE, id, { generation: 5 })).toBeNull();
  expect(acquirePushHold(TABLE, id, { generation: 7, onTakeover })).not.toBeNull();
  expect(onTakeover).not.toHaveBeenCalled();
});

it('lets the same change go again while an earlier request is open, and newer content later', () => {
  const sent = { id: 'change', revision: 1, content: 'old' };
  recordSentUnsettled(TABLE, id, sent);
  expect(maySendRow(TABLE, id, sent)).toBe(true);
  expect(maySendRow(TABLE, id, { ...sent, content: 'new' })).toBe(false);
  expect(rowSendWaitUntil(TABLE, id)).toBe(Date.now() + 30_000);
  vi.advanceTimersByTime(30_000);
  expect([rowSendWaitUntil(TABLE, id), maySendRow(TABLE, id, { ...sent, revision: 2 })]).toEqual([
    null,
    true,
  ]);
});

it('holds newer content no longer when the clock is set back meanwhile', () => {
  recordSentUnsettled(TABLE, id, { id: 'change', revision: 1, content: 'old' });
  // An end kept as a time of day would now be three hours and 30 seconds away; the wait has to
  // last 30 seconds all the same.
  vi.setSystemTime(Date.now() - 180 * MINUTE);
  const newer = { id: 'change', revision: 2, content: 'new' };
  expect(maySendRow(TABLE, id, newer)).toBe(false);
  vi.advanceTimersByTime(30_000);
  expect(maySendRow(TABLE, id, newer)).toBe(true);
});

it('waits for the other push to end, or for its request to be over', async () => {
  // Ends the other push after half of the one-minute grace. The result tells whether the wait was
  // over 1 ms later, and which holds are active after one more minute.
  const wait = async (end: (other: NonNullable<ReturnType<typeof acquirePushHold>>) => void) => {
    const other = acquirePushHold(TABLE, id);
    const own = addSharedPushHold(TABLE, id);
    const done = vi.fn();
    const waiting = waitForOtherPushHolds(own, MINUTE).then(done);
    await vi.advanceTimersByTimeAsync(MINUTE / 2);
    expect(done).not.toHaveBeenCalled();
    if (other) end(other);
    await vi.advanceTimersByTimeAsync(1);
    const wasDoneAtOnce = done.mock.calls.length > 0;
    await vi.advanceTimersByTimeAsync(MINUTE);
    await waiting;
    const result = [wasDoneAtOnce, other && isPushHoldActive(other), isPushHoldActive(own)];
    // Both runs use the same id, so the first must leave no hold behind.
    releasePushHold(own);
    return result;
  };
  expect(await wait(releasePushHold)).toEqual([true, false, true]);
  // The grace begins anew when the other push sends.
  expect(await wait(markPushHoldSent)).toEqual([false, false, true]);
});
