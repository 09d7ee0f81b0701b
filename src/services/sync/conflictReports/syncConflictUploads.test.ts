/*
 * Runs the recording and the upload of conflicts against a test server and a real queue table.
 * Each test fills the queue through `record`, sets the server's next answers with `answer`, and
 * calls `drain`. It then compares the sizes of the batches that the server received with the rows
 * left in the queue. Rules set by `answer` apply a given number of times, after which the server
 * answers as usual.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../tests/support/pushWindow';
import { serveTests } from '../../../../tests/support/serveTests';
import { PropertyConflict } from '../conflict/PropertyConflict';

const PATH = '/api/v1/pull/sync-conflicts';

const server = await serveTests();
let window: PushWindow;
let record: (count: number, text?: string) => Promise<void>;
let drain: () => Promise<void>;

beforeEach(async () => {
  window = await openPushWindow(server, 'platform');
  const { recordResolvedConflict } = await import('./recordResolvedConflict');
  // Both modules are imported only after the window is open, and `drain` and `record` are set anew
  // for each test.
  ({ drainSyncConflictUploads: drain } = await import('./syncConflictUploads'));
  record = async (count, text = 'mine') => {
    const sides = { isLocalChanged: true, isRemoteChanged: true, localValue: text, remoteValue: 'theirs' };
    const conflict = new PropertyConflict({ propertyName: 'msemr_name', ...sides });
    for (let i = 0; i < count; i += 1) {
      await recordResolvedConflict('msemr_goal', `${i}`, [conflict], (_, a, b) => a === b);
    }
  };
});
afterEach(() => window.close());

const stored = () =>
  window.rows<{
    attempts: number;
    nextAttemptAt: string | null;
    invalidAt: string | null;
    conflicts: string;
  }>('SELECT * FROM sync_conflict_queue');
const batchSizes = () =>
  server.control.requests(undefined, PATH).map(({ body }) => JSON.parse(body).conflicts.length);
const answer = (times: number, effect: object) =>
  server.control.addRule({ match: { path: PATH }, times, do: effect });

it('uploads everything in batches of 50', async () => {
  await record(120);
  // Two drains at once must share one upload; otherwise rows would be sent twice and the sizes
  // would differ.
  await Promise.all([drain(), drain()]);
  expect([batchSizes(), await stored()]).toEqual([[50, 50, 20], []]);
});

it('takes an upload as done in whichever letters the server writes its id', async () => {
  await record(1);
  const [row] = await window.rows<{ id: string }>('SELECT id FROM sync_conflict_queue');
  answer(1, { status: 200, body: { results: [{ id: row?.id.toUpperCase(), status: 'recorded' }] } });
  await drain();
  expect(await stored()).toEqual([]);
});

it('halves a batch that is too large, and gives up a row that is so alone', async () => {
  await record(3);
  // The batch of three, its first half of two and the first single row are refused. That single
  // row is dropped, while the other two go through one by one.
  answer(3, { status: 413 });
  await drain();
  expect(batchSizes()).toEqual([3, 2, 1, 1, 1]);
  expect(await stored()).toEqual([]);
});

it('waits as long as the server asks, and sends nothing more until then', async () => {
  await record(60);
  // The first 50 rows are put off and the upload stops, so the other 10 are never sent and keep
  // their 0 attempts.
  answer(1, { status: 503, headers: { 'Retry-After': '7200' }, body: {} });
  await drain();
  const rows = await stored();
  expect(batchSizes()).toEqual([50]);
  expect(rows.filter(({ attempts }) => attempts === 1)).toHaveLength(50);
  const waits = rows.flatMap(({ nextAttemptAt }) => (nextAttemptAt ? Date.parse(nextAttemptAt) : []));
  // 7,200 seconds outweigh the 30 seconds due after a first failure. The bound lies 100 seconds
  // lower to allow for the time the test takes.
  expect(Math.min(...waits)).toBeGreaterThan(Date.now() + 7_100_000);
});

it('waits without a word to the server while the device holds the credentials of somebody else', async () => {
  await record(1);
  const { auth0Service } = await import('../../auth/provider/auth0Service');
  const own = (await auth0Service.getAccessToken()) ?? '';
  vi.mocked(auth0Service.getAccessToken).mockImplementation(async ({ forceRefresh } = {}) => {
    const somebodyElse = { accessToken: 'a token', email: 'supervisor@practice.example' };
    // The credentials change hands only once the 401 has led to a forced refresh, so the first
    // request still goes out under the right account.
    if (forceRefresh) vi.mocked(auth0Service.getSessionCredentials).mockResolvedValue(somebodyElse);
    return own;
  });
  answer(1, { status: 401, body: {} });
  await drain();
  expect([batchSizes(), await stored()]).toEqual([[1], [expect.objectContaining({ attempts: 0 })]]);
});

it('never sends a refused conflict again', async () => {
  await record(1);
  answer(1, { status: 400, body: {} });
  await drain();
  await drain();
  // A refused row stays in the table but is no longer selected. Its attempts stay at 0 because
  // only retries raise them.
  expect([batchSizes(), await stored()]).toEqual([[1], [expect.objectContaining({ attempts: 0 })]]);
});

it('shortens long texts between characters, and keeps the newest 500', async () => {
  // Each emoji takes two units, so the text has 1,265,535 and exceeds the limit of 1,048,576. The
  // first cut, at 65,536, would split the first emoji and therefore keeps only the letters.
  await record(1, 'x'.repeat(65_535) + '😀'.repeat(600_000));
  const [row] = await stored();
  const [entry] = JSON.parse(row?.conflicts ?? '[]');
  expect([entry.client, entry.truncated]).toEqual(['x'.repeat(65_535), true]);
  // The 500 newer rows push out the shortened one, so no text with its mark may remain.
  await record(500);
  const rows = await stored();
  expect([rows.length, rows.some(({ conflicts }) => conflicts.includes('truncated'))]).toEqual([500, false]);
});
