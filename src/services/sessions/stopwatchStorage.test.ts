/*
 * Runs the stopwatch storage against a simulated browser page and checks what ends up on the
 * device. The tests cover the order of writes, the pausing of a canceled session, the refusal of
 * writes for wiped or frozen accounts, and the owner marks that decide which account's removal
 * takes an entry. Several saves are deliberately not awaited: the reads that follow go through the
 * same queue and so see them finished. Each test starts from a reset page with `OWN` as the open
 * account, since a save takes its owner from there.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page } from '../../../tests/support/installedBrowserGlobals';
import { setActiveAccount } from '../../ground/environment/environments';
import { hashedIdentity } from '../../ground/ids/hashedIdentity';
import { setCommandRefusalListener } from '../../ground/platform/commandGate';
import { deviceStorage } from '../../ground/storage/deviceStorage';
import {
  parseStopwatch,
  serializeStopwatch,
  stopwatchCountKey,
  stopwatchKey,
} from '../../shared/time/stopwatchFormat';
import { raiseWipeGeneration } from '../accounts/records/accountMarks';
import { freezeAccount } from '../accounts/records/frozenAccounts';
import {
  activeStopwatchTargetIds,
  claimUntaggedStopwatches,
  needsStopwatchOwnerCheck,
  pauseStopwatches,
  removeAccountStopwatches,
  removeStopwatchState,
  saveStopwatchState,
  warnStopwatchSaveFailed,
} from './stopwatchStorage';

const OWN = 'production~own';
const OTHER = 'production~other';
const running = serializeStopwatch('running', 1_000);
/**
 * The short prefix catches the owner and "checked" marks too, not just the stopwatches, so a mark
 * left behind shows up in the expectations.
 */
const storedKeys = async () =>
  (await deviceStorage.getAllKeys()).filter((key) => key.startsWith('sw')).sort();

beforeEach(() => {
  page.reset();
  setActiveAccount('production', OWN);
});

// Neither the stopwatch that was not started (t3) nor the unreadable entry (t4) counts as active,
// and the count stored for t1 adds no second target. For s2 the removal is queued after the save,
// so nothing remains.
test('stopwatches are written in order, with the mark of their account', async () => {
  void saveStopwatchState(stopwatchKey('s1', 't1'), running);
  void saveStopwatchState(stopwatchCountKey('s1', 't1'), '3');
  void saveStopwatchState(stopwatchKey('s1', 't2'), serializeStopwatch('paused', 5));
  void saveStopwatchState(stopwatchKey('s1', 't3'), serializeStopwatch('notStarted', 0));
  void saveStopwatchState(stopwatchKey('s1', 't4'), 'no json');
  void saveStopwatchState(stopwatchKey('s2', 't1'), running);
  void removeStopwatchState(stopwatchKey('s2', 't1'));
  expect(await activeStopwatchTargetIds('s1')).toEqual(['t1', 't2']);
  expect(await activeStopwatchTargetIds('s2')).toEqual([]);
  expect(await deviceStorage.getItem('swowner_s1')).toBe(hashedIdentity(OWN));
});

test('a canceled session times nothing until it is brought back', async () => {
  // Only the clocks are faked; timers that the storage or the locks may wait on keep running.
  vi.useFakeTimers({ toFake: ['Date', 'performance'] });
  void saveStopwatchState(stopwatchKey('s1', 't1'), serializeStopwatch('running', 1_000, 'Screams'));
  void saveStopwatchState(stopwatchKey('s2', 't1'), serializeStopwatch('running', 1_000));
  vi.advanceTimersByTime(5_000);
  await pauseStopwatches('s1');
  vi.advanceTimersByTime(4 * 60 * 60_000);
  const stored = await deviceStorage.multiGet([stopwatchKey('s1', 't1'), stopwatchKey('s2', 't1')]);
  // One second on the stopwatch plus five on the clock make 6,000 ms. The four hours after the
  // pause add nothing, the target's name survives, and s2 runs on.
  expect(stored.map(([, value]) => parseStopwatch(value ?? ''))).toEqual([
    { status: 'paused', elapsedMs: 6_000, targetName: 'Screams' },
    expect.objectContaining({ status: 'running' }),
  ]);
  vi.useRealTimers();
});

test('an account that is wiped or frozen takes no more of them', async () => {
  // Takes the lock that the storage writes under. The save notes the wipe generation when called,
  // then waits; by its turn the generation has risen, so it is refused.
  const held = navigator.locks.request('brevan-vima.stopwatches', () => raiseWipeGeneration(OWN));
  expect(await saveStopwatchState(stopwatchKey('s1', 't1'), running)).toBe(false);
  await held;
  const refused = vi.fn();
  setCommandRefusalListener(refused);
  await freezeAccount(OWN);
  expect(await saveStopwatchState(stopwatchKey('s1', 't1'), running)).toBe(false);
  expect(refused).toHaveBeenCalledOnce();
  // Not even an owner mark is left, because both refusals come before the first write.
  expect(await storedKeys()).toEqual([]);
});

test('unmarked stopwatches go to the account that has their session, and go with it', async () => {
  // Written past `saveStopwatchState`, so that no owner mark is set.
  for (const session of ['own', 'foreign']) await deviceStorage.setItem(stopwatchKey(session, 't'), running);
  expect(await needsStopwatchOwnerCheck(OWN)).toBe(true);
  await claimUntaggedStopwatches(OWN, async (ids) => ids.filter((id) => id === 'own'));
  expect([await needsStopwatchOwnerCheck(OWN), await needsStopwatchOwnerCheck(OTHER)]).toEqual([false, true]);
  await removeAccountStopwatches(OTHER);
  // Four keys: two stopwatches, the owner mark of "own" and the "checked" mark of `OWN`. Removing
  // `OTHER` took none, as the unmarked session is spared by default.
  expect(await storedKeys()).toHaveLength(4);
  await removeAccountStopwatches(OWN);
  expect(await storedKeys()).toEqual([stopwatchKey('foreign', 't')]);
  await removeAccountStopwatches(OTHER, { includeUntagged: true });
  expect(await storedKeys()).toEqual([]);
});

// Only the message for other failures carries the error's text; for a full device the context is
// passed on as it is.
test('a full device is told apart from other failures', () => {
  const log = { debug: vi.fn(), info: vi.fn(), warn: vi.fn(), note: vi.fn(), error: vi.fn(), child: vi.fn() };
  warnStopwatchSaveFailed(log, new DOMException('full', 'QuotaExceededError'), { key: 'k' });
  warnStopwatchSaveFailed(log, new Error('busy'), { key: 'k' });
  expect(log.warn.mock.calls).toEqual([
    ['stopwatch state not saved: the device is out of storage', { key: 'k' }],
    ['Failed to save stopwatch state', { key: 'k', error: 'busy' }],
  ]);
});
