// @vitest-environment jsdom
import 'fake-indexeddb/auto';
import { createStore, values } from 'idb-keyval';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type InstalledHost, installHostBridges } from '../../../tests/support/hostBridges';
import { makeReportTransport } from './reportTransport';

/**
 * The values 0 and 255 show up any step that treats the picture as text: only a byte-exact way
 * through sealing and opening brings them back.
 */
const PICTURE = new Uint8Array([137, 80, 78, 71, 0, 255, 13, 10]);
const RETRY_MS = 60_000;

let host: InstalledHost;
let isOnline: boolean;
let sent: string[];

/**
 * In latin1 every byte becomes exactly one character, so a binary envelope can be searched and
 * compared without loss.
 */
const asText = (body: string | Uint8Array) =>
  typeof body === 'string' ? body : Buffer.from(body).toString('latin1');
/**
 * Reads the offline queue straight from its database, past the transport, to see what really lies
 * on the disk.
 */
const waiting = async () =>
  (await values<string | Uint8Array>(createStore('sentry-offline', 'queue'))).map(asText);

/**
 * Builds a new report on every call, because sealing replaces the items of the report it is given.
 */
function sendFeedback() {
  const transport = makeReportTransport({ url: 'https://errors.example/1', recordDroppedEvent() {} });
  const headers = { event_id: 'e1', sent_at: '2026-03-02T08:00:00Z' };
  const words = { contexts: { feedback: { message: 'The chart of Mia Stone is empty' } } };
  const picture = {
    type: 'attachment',
    length: PICTURE.length,
    filename: 'feedback-screenshot.png',
  } as const;
  return transport.send([
    headers,
    [
      [{ type: 'feedback' }, words],
      [picture, PICTURE],
    ],
  ] as never);
}

beforeEach(() => {
  // Only the timers that drive the retries are faked, so a test can step over the wait of a
  // minute.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  host = installHostBridges({ database: false });
  isOnline = false;
  sent = [];
  // Offline it rejects as a browser's fetch does, and that rejection is what makes the transport
  // store the report.
  vi.stubGlobal('fetch', async (_url: string, { body }: { body: string | Uint8Array }) => {
    if (!isOnline) throw new TypeError('Failed to fetch');
    sent.push(asText(body));
    return new Response();
  });
});
afterEach(() => {
  host.uninstall();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('feedback without a connection waits sealed on the disk, and then arrives whole', async () => {
  await sendFeedback();
  const [stored = '', ...others] = await waiting();
  expect(others).toEqual([]);
  // Only the items are sealed. The envelope's own headers stay readable, so the event id is still
  // found while the words, the file name and the picture are not.
  expect(stored).toContain('e1');
  expect(stored).not.toMatch(/Mia Stone|feedback-screenshot|PNG/);

  // Out of reach for a moment, the keystore costs no report.
  host.keystore.state = 'locked';
  isOnline = true;
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  await vi.waitFor(async () => expect(await waiting()).toHaveLength(1));
  // The first retry took the report from the queue, asked the keystore once and got a refusal.
  // Opening therefore rejected before any fetch, and the report, still sealed, went back to the
  // queue.
  expect([host.keystore.decryptCalls, sent.length]).toEqual([1, 0]);
  host.keystore.state = 'available';
  await vi.advanceTimersByTimeAsync(RETRY_MS);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  expect(sent[0]).toContain('The chart of Mia Stone is empty');
  expect(sent[0]).toContain(asText(PICTURE));
  expect(await waiting()).toEqual([]);
});

test('a report that nothing can seal is not kept', async () => {
  host.keystore.state = 'locked';
  // When sealing fails, the transport refuses to store the report and passes the original fetch
  // error on to the caller.
  await expect(sendFeedback()).rejects.toThrow('Failed to fetch');
  expect(await waiting()).toEqual([]);
});
