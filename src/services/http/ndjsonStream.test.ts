/*
 * Runs ndjsonStream against a stubbed global fetch whose body is a real ReadableStream, so that
 * cuts, refusals, silence and cancellation need no network. A test sets the answer with
 * answerWith, then calls read, which collects the delivered lines and lets a test replace single
 * options. The tests of time swap in fake timers before they read. Stub and timers are global, so
 * the hook after each test puts both back.
 */
import { afterEach, describe, expect, it, vi } from 'vitest';
import { createStreamStats, type NdjsonStreamOptions, ndjsonStream } from './ndjsonStream';

/**
 * The query is there to be left out: the timeout test expects a message that ends before the
 * question mark.
 */
const URL_WITH_FILTER = 'https://api.example/pull?token=secret';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

/** Answers the next request with these pieces of a body, the last of which may never come. */
function answerWith(
  pieces: (string | Uint8Array)[],
  init: ResponseInit & { staysOpen?: boolean } = {},
): void {
  const body = (signal?: AbortSignal | null) =>
    new ReadableStream({
      start(stream) {
        // The stub has to fail its body on abort by itself, as a real fetch would. ndjsonStream
        // also aborts after a normal end, where error() on a stream already closed does nothing.
        signal?.addEventListener('abort', () => stream.error(signal.reason));
        for (const piece of pieces) {
          stream.enqueue(typeof piece === 'string' ? new TextEncoder().encode(piece) : piece);
        }
        // With staysOpen, a read after the last piece stays pending, like a connection on which
        // nothing comes any more.
        if (!init.staysOpen) stream.close();
      },
    });
  vi.stubGlobal('fetch', async (_url: string, { signal }: RequestInit) => new Response(body(signal), init));
}

async function read(options: Partial<NdjsonStreamOptions> = {}): Promise<string[]> {
  const lines: string[] = [];
  await ndjsonStream({ url: URL_WITH_FILTER, headers: {}, onLine: (line) => lines.push(line), ...options });
  return lines;
}

it('delivers whole lines however the body is cut', async () => {
  const umlaut = new TextEncoder().encode('{"b":"ü"}');
  // The cut after 7 bytes falls inside the ü, whose two bytes stand at 6 and 7, so only a decoder
  // that keeps state between pieces gets it right. The last line has no line break and is
  // delivered when the body ends.
  answerWith(['{"a":', '1}\r\n\n', umlaut.slice(0, 7), umlaut.slice(7)]);
  const stats = createStreamStats();
  expect(await read({ stats })).toEqual(['{"a":1}', '{"b":"ü"}']);
  // The four pieces count, the closing read doesn't. Characters are counted after decoding, line
  // breaks included: 5 + 5 + 9 = 19, though the ü takes two bytes.
  expect(stats).toMatchObject({ events: 4, chars: 19 });
});

describe('failures', () => {
  it.each([
    [403, '{"code":"no_verified_email"}', { httpStatus: 403, serverCode: 'no_verified_email' }],
    [403, 'Forbidden', { httpStatus: 403 }],
    [403, '<html>Blocked by your school', {}],
    [404, 'Unknown pull entities: x', { httpStatus: 404, serverCode: 'unknown_pull_entities' }],
    [500, '{"code":"no_verified_email"}', { httpStatus: 500 }],
  ])('names the refusal of a %i answered with %s', async (status, body, fields) => {
    answerWith([body], { status });
    const failure = await read().catch((error: Error) => error);
    // The spread copies own enumerable fields only. The message isn't one of them, so what remains
    // is what requestError attached: nothing at all for a filter's page.
    expect({ ...(failure as object) }).toEqual(fields);
    expect(failure).toHaveProperty('message', `ndjson request failed: HTTP ${status}`);
  });

  it('takes a page of the network for no answer, and no time from it', async () => {
    const headers = { 'Content-Type': 'text/html; charset=utf-8', Date: 'Thu, 01 Jan 1970 00:03:12 GMT' };
    answerWith(['<html>\nSign in to the guest network'], { headers });
    const onHeaders = vi.fn();
    await expect(read({ onHeaders })).rejects.toMatchObject({ name: 'NotNdjsonResponseError' });
    expect(onHeaders).not.toHaveBeenCalled();
  });

  it('misses the lines that the caller requires', async () => {
    answerWith(['\n \n']);
    expect(await read()).toEqual([]);
    answerWith(['\n \n']);
    await expect(read({ requireLines: true })).rejects.toMatchObject({ name: 'NotNdjsonResponseError' });
  });

  it('stops a line without an end', async () => {
    // Each piece is below the limit of 5,000,000 characters; only the unfinished line carried over
    // from the first makes 6,000,000.
    answerWith(['x'.repeat(3_000_000), 'x'.repeat(3_000_000)]);
    await expect(read()).rejects.toThrow('ndjson stream exceeded max response size');
  });

  it('passes on what the caller throws, after the lines before it', async () => {
    answerWith(['1\n2\n3\n']);
    const seen: string[] = [];
    const onLine = (line: string) => {
      // All three lines arrive in one piece, so the missing 3 shows that a throw also ends the
      // delivery of text already received.
      seen.push(line);
      if (line === '2') throw new RangeError('no more');
    };
    await expect(read({ onLine })).rejects.toThrow(RangeError);
    expect(seen).toEqual(['1', '2']);
  });
});

describe('stopping', () => {
  const never = new Promise<void>(() => undefined);

  it.each([
    ['an answer that never ends', {}],
    ['a caller who never goes on', { backpressure: () => never }],
  ])('gives up %s when the time is over, and names no filter', async (_case, options) => {
    vi.useFakeTimers();
    answerWith(['1\n'], { staysOpen: true });
    // The expectation is attached before the clock moves; otherwise the rejection would come while
    // nobody handles it.
    const reading = expect(read({ timeoutMs: 120_000, ...options })).rejects.toThrow(
      /^ndjson timeout @ https:\/\/api\.example\/pull$/,
    );
    await vi.advanceTimersByTimeAsync(120_000);
    await reading;
  });

  it('gives up when nothing arrives any more, however long the caller took before', async () => {
    vi.useFakeTimers();
    answerWith(['1\n'], { staysOpen: true });
    // The wait of 500,000 ms is longer than the permitted silence but doesn't count towards it.
    // The silence starts with the next read, so the end comes at 500,000 + 300,000 = 800,000 ms:
    // not yet at 799,000, but 1,000 later.
    const backpressure = () => new Promise((resolve) => setTimeout(resolve, 500_000));
    let hasEnded = false;
    const reading = read({ maxSilenceMs: 300_000, backpressure }).finally(() => {
      hasEnded = true;
    });
    const failure = expect(reading).rejects.toThrow('ndjson timeout');
    await vi.advanceTimersByTimeAsync(799_000);
    expect(hasEnded).toBe(false);
    await vi.advanceTimersByTimeAsync(1_000);
    await failure;
  });

  it('ends with the caller’s cancellation, delivering nothing more', async () => {
    answerWith(['1\n2\n'], { staysOpen: true });
    const cancel = new AbortController();
    // Cancels from inside the delivery of the first line. The wait that follows would never end,
    // so the abort alone must break it, before the second line of the same piece.
    const onLine = vi.fn(() => cancel.abort());
    const backpressure = () => never;
    await expect(read({ onLine, backpressure, signal: cancel.signal })).rejects.toMatchObject({
      name: 'AbortError',
      message: 'NDJSON stream aborted',
    });
    expect(onLine).toHaveBeenCalledOnce();
  });
});
