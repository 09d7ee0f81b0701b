/*
 * Drives a fresh SessionStopwatches through starts, pauses, counts and stops, and checks that
 * three places agree: the timer in memory, its text in deviceStorage, and the observation handed
 * to the mocked store actions. Time moves in two ways: pass shifts the date alone, as a changed
 * clock or a sleeping machine does, while vi.advanceTimersByTime moves the date and the
 * performance clock together. Storage is read through afterStopwatchWrites, since writes finish
 * later than the call that causes them.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page } from '../../../../../tests/support/installedBrowserGlobals';
import { setActiveAccount } from '../../../../ground/environment/environments';
import { noteServerDate } from '../../../../ground/platform/serverClock';
import { deviceStorage } from '../../../../ground/storage/deviceStorage';
import { afterStopwatchWrites, saveStopwatchState } from '../../../../services/sessions/stopwatchStorage';
import { serializeStopwatch, stopwatchCountKey, stopwatchKey } from '../../../../shared/time/stopwatchFormat';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { readActiveStopwatches } from './readStoredStopwatches';
import { SessionStopwatches, type TimedTarget } from './SessionStopwatches';
import { elapsedMs } from './Stopwatch';

const SESSION = 'session';
/**
 * True means that the store took the observation; a test returns false to have it refused.
 */
const addDuration = vi.fn(() => true);
const addRate = vi.fn(() => true);
const target = { id: 'target', name: 'Sits', totalTrials: 2 };

let stopwatches: SessionStopwatches;
const stored = () => afterStopwatchWrites(() => deviceStorage.getItem(stopwatchKey(SESSION, 'target')));
const pass = (ms: number) => vi.setSystemTime(Date.now() + ms);
/**
 * Handed to restore as its question whether to give up; here it goes through to the end.
 */
const neverCancelled = () => false;

beforeEach(() => {
  page.reset();
  // Only these two are faked, so that real timers and promises still carry the storage work.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  setActiveAccount('production', 'production~own');
  useDataCollectionStore.setState({
    addInlineDurationObservation: addDuration,
    addInlineRateOpObservation: addRate,
  });
  // Besides the calls, this undoes the refusal that a test may have left in place.
  for (const add of [addDuration, addRate]) add.mockReset().mockReturnValue(true);
  stopwatches = new SessionStopwatches(SESSION);
});
afterEach(() => vi.useRealTimers());

// 2,000 ms before the pause and 1,500 after it make 3,500; the minute between doesn't count. While
// it runs, the stored elapsedMs stays at the 2,000 gathered up to the resume. The third trial is
// the two of the target plus this one.
it('records what a stopwatch has timed, without its pauses', async () => {
  stopwatches.start(target);
  pass(2_000);
  stopwatches.pause('target');
  pass(60_000);
  stopwatches.resume('target');
  pass(1_500);
  expect(JSON.parse((await stored()) ?? '')).toMatchObject({ status: 'running', elapsedMs: 2_000 });
  stopwatches.stopDuration(target);
  expect(addDuration).toHaveBeenCalledWith('target', 3_500);
  expect(stopwatches.timerOf('target')).toMatchObject({ status: 'completed', trialsAtCompletion: 3 });
  expect(await stored()).toBeNull();
});

// 60,000, 2,000 and 1,000 ms really run, which makes 63,000. In the first two cases the leap
// equals the offset from the server's date, so it is a correction and adds nothing. In the third,
// 120,000 ms don't match the offset of 180,000: they are time spent asleep and count, giving
// 183,000.
it.each([
  ['set back', -3_600_000, -3_600_000, 63_000],
  ['an hour behind, and put right', 3_600_000, 3_600_000, 63_000],
  ['three minutes behind, and the machine sleeps for two', 180_000, 120_000, 183_000],
])('times rightly while the clock is %s', async (_case, behindMs, leapMs, timedMs) => {
  noteServerDate(new Date(Date.now() + behindMs).toUTCString());
  stopwatches.start(target);
  vi.advanceTimersByTime(60_000);
  pass(leapMs);
  vi.advanceTimersByTime(2_000);
  await stopwatches.restore(neverCancelled);
  vi.advanceTimersByTime(1_000);
  stopwatches.stopDuration(target);
  expect(addDuration).toHaveBeenCalledWith('target', timedMs);
});

// 900 ms leave neither a timer nor a stored entry. A refusal puts the stopwatch on pause with its
// 5,000 ms, so the time can still be recorded.
it('records nothing under a second, and keeps the time that the store refuses', async () => {
  stopwatches.start(target);
  pass(900);
  stopwatches.stopDuration(target);
  expect(addDuration).not.toHaveBeenCalled();
  expect([stopwatches.timerOf('target'), await stored()]).toEqual([undefined, null]);

  addDuration.mockReturnValue(false);
  stopwatches.start(target);
  pass(5_000);
  stopwatches.stopDuration(target);
  expect(stopwatches.timerOf('target')).toMatchObject({ status: 'paused', accumulatedMs: 5_000 });
  expect(await stored()).toContain('paused');
});

// At 9,900 ms the period is still open. At 14,900 it is over, but is recorded with its set length
// of 10,000 ms, and the further advance must not record it again.
it.each<[string, (rate: TimedTarget) => void]>([
  ['by itself', (rate) => stopwatches.advance([rate])],
  ['by a press that comes first', (rate) => stopwatches.stopPeriod(rate)],
])('ends an observation period at its length, with its count, %s', async (_case, end) => {
  const rate = { ...target, observationPeriodSeconds: 10 };
  stopwatches.startPeriod(rate);
  for (let event = 0; event < 3; event++) stopwatches.count('target');
  pass(9_900);
  stopwatches.advance([rate]);
  expect(addRate).not.toHaveBeenCalled();
  pass(5_000);
  end(rate);
  stopwatches.advance([rate]);
  expect(addRate.mock.calls).toEqual([['target', 3, 10_000]]);
  expect([stopwatches.countOf('target'), await stored()]).toEqual([0, null]);
  expect(await deviceStorage.getItem(stopwatchCountKey(SESSION, 'target'))).toBeNull();
});

// 45 seconds are within 60 but beyond 30, so the shorter length ends the period at the next
// advance.
it('ends a period that is shortened under way once its time is over', () => {
  const rate = { ...target, observationPeriodSeconds: 60 };
  stopwatches.startPeriod(rate);
  pass(45_000);
  stopwatches.count('target');
  stopwatches.advance([rate]);
  stopwatches.advance([{ ...rate, observationPeriodSeconds: 30 }]);
  expect(addRate).toHaveBeenCalledOnce();
});

// The stored 1,000 ms and the 60,000 since it was saved as running make 61,000. The second half
// shows that storage also decides the other way: once the entry is removed, restore drops the
// timer.
it('goes on with what other screens have stored, and skips what it can’t read', async () => {
  await saveStopwatchState(stopwatchKey(SESSION, 'target'), serializeStopwatch('running', 1_000, 'Sits'));
  await saveStopwatchState(stopwatchCountKey(SESSION, 'target'), '4');
  await saveStopwatchState(stopwatchKey(SESSION, 'broken'), 'no json');
  pass(60_000);
  await stopwatches.restore(neverCancelled);
  expect(elapsedMs(stopwatches.timerOf('target'))).toBe(61_000);
  expect(stopwatches.countOf('target')).toBe(4);
  expect(await readActiveStopwatches(SESSION)).toEqual([{ targetId: 'target', targetName: 'Sits' }]);

  await deviceStorage.removeItem(stopwatchKey(SESSION, 'target'));
  await stopwatches.restore(neverCancelled);
  expect(stopwatches.timerOf('target')).toBeUndefined();
});

it.each<[string, (id: string) => void, string]>([
  ['stops', () => stopwatches.stopDuration(target), 'completed'],
  ['pauses', (id) => stopwatches.pause(id), 'paused'],
])('does not undo what the clinician %s while it reads', async (_case, act, status) => {
  stopwatches.start(target);
  pass(5_000);
  // Not awaited yet, so the press falls between the start of the read and its end. The older
  // stored state must not replace the newer one in memory.
  const restored = stopwatches.restore(neverCancelled);
  act('target');
  await restored;
  expect(stopwatches.timerOf('target')?.status).toBe(status);
});

// Storage lacks the entry here too, but because the write failed, not because another screen
// removed it; so restore has to keep the timer.
it('keeps a stopwatch that the device had no room for', async () => {
  vi.spyOn(deviceStorage, 'setItem').mockRejectedValue(new Error('full'));
  stopwatches.start(target);
  await afterStopwatchWrites(() => {});
  await stopwatches.restore(neverCancelled);
  expect(stopwatches.timerOf('target')?.status).toBe('running');
  vi.restoreAllMocks();
});
