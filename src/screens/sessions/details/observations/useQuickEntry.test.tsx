// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { setUpCollectionSession } from '../../../../../tests/support/collectionSession';
import { runWithAdmissionClosed } from '../../../../ground/platform/commandGate';
import { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import { useQuickEntry } from './useQuickEntry';

const session = setUpCollectionSession();
/**
 * The text of the live region, which is where announcements land on the page; undefined while
 * there is no such region.
 */
const spoken = () => document.querySelector('[role="status"][aria-live]')?.textContent;
/**
 * The callbacks come from the first render and are used after the store has changed, so they must
 * read its state at the time of the call. Opening a target does nothing here.
 */
const renderCallbacks = () =>
  renderHook(() => useQuickEntry(session.sessionId(), new SessionStopwatches(session.sessionId()), () => {}))
    .result.current.callbacks;

afterEach(() => vi.useRealTimers());

test('those who can not see a row hear what it has recorded, and nothing when the entry was refused', async () => {
  const callbacks = renderCallbacks();
  const { id } = session.row('mia-trials');
  callbacks.onInlineDttYes?.(id);
  expect(spoken()).toBe('Names colors, Trial 1, Yes');
  callbacks.onInlineCount?.(session.row('mia-throwing-frequency').id);
  const counted = spoken();
  expect(counted).toBe('Throwing things, Reduce Frequency, Occurrence 1');
  // A refused entry leaves the trial total as it was, so nothing is announced and the region still
  // holds the text of the count before it.
  await runWithAdmissionClosed(async () => callbacks.onInlineDttNo?.(id));
  expect(spoken()).toBe(counted);
});

test('they hear each count of an observation period, and what its end has recorded', () => {
  // Only the clocks are faked, so that the test can move the time by hand; timeouts go on running
  // for real.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  const callbacks = renderCallbacks();
  const { id } = session.row('mia-rate');
  callbacks.onRateOpStart?.(id);
  callbacks.onRateOpCount?.(id);
  callbacks.onRateOpCount?.(id);
  expect(spoken()).toBe('Count 2');
  vi.setSystemTime(Date.now() + 5_000);
  callbacks.onRateOpStop?.(id);
  // The two counts make up one period, which is recorded as a single observation: hence Occurrence
  // 1, not 2.
  expect(spoken()).toBe('Asks questions, Occurrence 1');
});

// The third row starts the same target by a swipe, which has to be announced like a press on its
// start button.
test.each([
  ['mia-total-duration', 'onDurationStart', 'onDurationPause', 'onDurationResume'],
  ['mia-rate', 'onRateOpStart', 'onRateOpPause', 'onRateOpResume'],
  ['mia-rate', 'onSwipeStart', 'onRateOpPause', 'onRateOpResume'],
] as const)('they hear whether the time of a target runs: %s, %s', (target, start, pause, resume) => {
  const callbacks = renderCallbacks();
  // Read after each call, since the next announcement replaces the text.
  const heard = [start, pause, resume].map((name) => {
    callbacks[name]?.(session.row(target).id);
    return spoken();
  });
  expect(heard).toEqual(['Timer started', 'Timer paused', 'Timer resumed']);
});
