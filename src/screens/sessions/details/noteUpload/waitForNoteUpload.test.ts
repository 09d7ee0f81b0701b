/*
 * Runs the real watch on a test database and checks which reports come, and in which order. The
 * push and the time of a hold are mocked, while the reads of the queue stay real. A test queues a
 * change, lets the mocked push clear it or leave it, and compares the list that `watch` fills.
 * That list is shared by all watches of a test, so a second watch adds to the reports of the
 * first.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../../database/databaseService';
import * as pushes from '../../../../services/sessions/submit/pushSessionQueue';
import { type NoteUploadCallbacks, waitForNoteUpload } from './waitForNoteUpload';

// Only these two functions are replaced; the rest of the module stays as it is.
vi.mock(import('../../../../services/sessions/submit/pushSessionQueue'), async (original) => ({
  ...(await original()),
  pushNoteQueue: vi.fn(),
  noteUploadHoldUntil: vi.fn(),
}));

const clinical = setUpClinicalDb();
const push = vi.mocked(pushes.pushNoteQueue);
const holdUntil = vi.mocked(pushes.noteUploadHoldUntil);
const sessionId = () => clinical.id('session-submitted');

/** What was reported, in order. */
let reports: string[];
/**
 * Writes each report as its name, with the value behind it if there is one, as in 'settled:
 * failed'.
 */
const watch = () => {
  const report =
    (name: string) =>
    (value?: unknown): void =>
      void reports.push(value === undefined ? name : `${name}: ${value}`);
  return waitForNoteUpload(sessionId(), {
    onSyncing: report('syncing'),
    onSlow: report('slow'),
    onHeld: report('held'),
    onSettled: report('settled'),
  } satisfies NoteUploadCallbacks);
};
const settled = () => vi.waitUntil(() => reports.at(-1)?.startsWith('settled'));
/**
 * Updating a record of the session puts a change into its queue; the value itself doesn't matter.
 */
const queueChange = () =>
  databaseService.updateRecord('kvt_encounterassignment', sessionId(), { kvt_cancellationreason: null });

beforeEach(async () => {
  reports = [];
  await clinical.reset();
  // By default a push empties the queue, as if the server had taken everything.
  push.mockReset().mockImplementation(async () => clinical.clearQueue());
  holdUntil.mockReset().mockResolvedValue(null);
});
afterEach(() => vi.useRealTimers());

it('sends what is queued of the session, and only that', async () => {
  watch();
  await settled();
  await queueChange();
  watch();
  // `settled` would return at once here, because the last report is still that of the first watch.
  // Hence the count: one report before and two more now.
  await vi.waitUntil(() => reports.length === 3);
  expect(reports).toEqual(['settled: nothingQueued', 'syncing', 'settled: delivered']);
});

it('tells a change that waits from one that the server refuses', async () => {
  // The push ends but leaves the change queued. With no hold and no parked change, that is
  // 'failed'.
  push.mockResolvedValue();
  await queueChange();
  watch();
  await settled();
  // After this many attempts the change counts as parked, which turns the same leftover into
  // 'stuck'.
  await clinical.rows('UPDATE __pending_changes SET attempts = 10');
  watch();
  await vi.waitUntil(() => reports.length === 4);
  expect(reports).toEqual(['syncing', 'settled: failed', 'syncing', 'settled: stuck']);
});

it('goes on when the time is over for which a change is held', async () => {
  await queueChange();
  // Only the first push leaves the change behind. The second falls back to the default and clears
  // the queue.
  push.mockResolvedValueOnce();
  const until = Date.now() + 30;
  holdUntil.mockResolvedValue(until);
  watch();
  await settled();
  // The watch must pass the time and not just reach it, since it goes on waiting while the clock
  // still shows `until`.
  expect(Date.now()).toBeGreaterThan(until);
  expect(reports).toEqual(['syncing', `held: ${until}`, 'syncing', 'settled: delivered']);
});

it('says when the push takes long, and nothing once it is stopped', async () => {
  // Just the timeouts are faked, so that the database and the promises go on working.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await queueChange();
  let finish = () => {};
  push.mockReturnValue(
    new Promise((resolve) => {
      finish = resolve;
    }),
  );
  const stop = watch();
  // The timer for 'slow' is set right after the push is called, so time may only be moved on from
  // here.
  await vi.waitUntil(() => push.mock.calls.length > 0);
  vi.advanceTimersByTime(30_000);
  expect(reports).toEqual(['syncing', 'slow']);
  stop();
  // The push ends after the stop. A watch still running would read the queue again and report how
  // it settled.
  finish();
  await clinical.queued();
  expect(reports).toEqual(['syncing', 'slow']);
});
