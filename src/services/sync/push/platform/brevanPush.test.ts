/*
 * Runs the push client and its batching against a test server and judges them by the requests that
 * reach it and by what each change is told. The first group checks how answer lines are matched to
 * changes, the second how changes are split, shared and repeated over requests, the third how a
 * wave holds changes back until it is closed. All tests share one server, so its rules and its
 * request log are cleared before each. Most expectations are lists of request sizes in the order
 * of sending.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { openPushWindow, type PushWindow } from '../../../../../tests/support/pushWindow';
import { serveTests } from '../../../../../tests/support/serveTests';
import type { PushChange, PushResult } from '../../../http/pushLines';

const PUSH = '/api/v1/push';

const server = await serveTests();
let window: PushWindow;
/**
 * Only types are taken here. The modules themselves are loaded in `beforeAll`, once the window is
 * open; a plain import would load them before it.
 */
let client: typeof import('./brevanPushClient');
let batches: typeof import('./brevanPushBatches');
let options: { orgId: string };

beforeAll(async () => {
  window = await openPushWindow(server, 'platform');
  client = await import('./brevanPushClient');
  batches = await import('./brevanPushBatches');
  const { brevanPushOrgId } = await import('./brevanPushRoute');
  options = { orgId: brevanPushOrgId() ?? '' };
});
afterAll(() => window.close());
// Rules without `times` and the requests that `sizes` counts would otherwise reach into the next
// test.
beforeEach(() => {
  server.control.removeRule();
  server.control.clearRequests();
});

const changes = (count: number): PushChange[] =>
  Array.from({ length: count }, () => ({ t: 'msemr_goal', op: 'delete', id: crypto.randomUUID() }));
/**
 * A body holds one change a line, so its number of lines is the number of changes in that request.
 */
const sizes = () =>
  server.control.requests(undefined, PUSH).map(({ body }) => String(body).split('\n').length);
/**
 * Strings go out as they are, which lets a test send a line that isn't valid JSON.
 */
const answer = (...lines: unknown[]) =>
  server.control.addRule({
    match: { path: PUSH },
    times: 1,
    do: {
      status: 200,
      headers: { 'Content-Type': 'application/x-ndjson' },
      body: lines.map((line) => (typeof line === 'string' ? line : JSON.stringify(line))).join('\n'),
    },
  });

describe('the answer lines', () => {
  const [a, b, c] = changes(3);
  const ok = (change?: PushChange, id = change?.id): PushResult => ({ t: 'msemr_goal', id, ok: true });

  // A line that can't be read costs all changes from there on, even though the line for the third
  // one is fine. A line with a wrong id costs only its own change. Blank and closing lines take no
  // place in the count.
  it.each([
    ['answers too few', [ok(a), ok(b)], [true, true, null]],
    ['can’t be read from the second on', [ok(a), '{"t":', ok(c)], [true, null, null]],
    ['names another row', [ok(a), ok(b, crypto.randomUUID()), ok(c)], [true, null, true]],
    ['holds a blank line and a closing one', [ok(a), '', { done: true }, ok(b), ok(c)], [true, true, true]],
  ])('leave a change unanswered when the server %s', async (_, lines, expected) => {
    answer(...lines);
    const results = await client.postBrevanPushChunks([a, b, c] as PushChange[], options);
    expect(results.map((result) => result?.ok ?? null)).toEqual(expected);
  });
});

describe('requests', () => {
  // The callback gets the index of the first change in the answered chunk: 201 changes make chunks
  // that start at 0 and 200.
  it('hold 200 changes at most', async () => {
    const starts: number[] = [];
    const onChunkAnswered = (first: number) => starts.push(first);
    await client.postBrevanPushChunks(changes(201), { ...options, onChunkAnswered });
    expect([sizes(), starts]).toEqual([
      [200, 1],
      [0, 200],
    ]);
  });

  // Two notes of 200,000 characters fit into a request and a third doesn't, so five changes go as
  // 2, 2 and 1, starting at 0, 2 and 4.
  it('stay short enough for a slow line when notes are long', async () => {
    const long = changes(5).map((change) => ({ ...change, row: { note: 'x'.repeat(200_000) } }));
    const starts: number[] = [];
    const onChunkAnswered = (first: number) => starts.push(first);
    await client.postBrevanPushChunks(long, { ...options, onChunkAnswered });
    expect(starts).toEqual([0, 2, 4]);
  });

  // The malformed id gets its refusal without being sent, and the lost hold gives null: the one
  // request carries a single change.
  it('are shared by changes that come at once, without those whose hold was lost', async () => {
    const [kept, lost, malformed] = await Promise.all([
      batches.enqueueBrevanPushChange(changes(1)[0] as PushChange, options),
      batches.enqueueBrevanPushChange(changes(1)[0] as PushChange, { ...options, stillHeld: () => false }),
      batches.enqueueBrevanPushChange({ t: 'msemr_goal', op: 'delete', id: 'abc' }, options),
    ]);
    expect([kept?.ok, lost, malformed?.code, sizes()]).toEqual([true, null, 'invalid_id', [1]]);
  });

  // The refusal is given once, for the request of three; each change then succeeds in a request of
  // its own.
  it('are repeated change by change when one of them is malformed', async () => {
    server.control.addRule({ match: { path: PUSH }, times: 1, do: { status: 400, body: {} } });
    const sent = changes(3).map((change) => batches.enqueueBrevanPushChange(change, options));
    expect((await Promise.all(sent)).map((result) => result?.ok)).toEqual([true, true, true]);
    expect(sizes()).toEqual([3, 1, 1, 1]);
  });

  // The rule has no limit, so whatever request holds the fourth change is refused. The five fail,
  // the half of three goes through, and the half of two fails again until the fifth change gets
  // through by itself.
  it('go in halves while the server finds them too large, but for a change that is too large by itself', async () => {
    const lines = changes(5);
    server.control.addRule({ match: { path: PUSH, id: lines[3]?.id }, do: { status: 413, body: {} } });
    const sent = lines.map((change) => batches.enqueueBrevanPushChange(change, options));
    const answers = await Promise.allSettled(sent);
    expect(answers.map(({ status }) => status === 'fulfilled')).toEqual([true, true, true, false, true]);
    expect(sizes()).toEqual([5, 3, 2, 1, 1, 1]);
  });

  it('that are cancelled while they are repeated leave the refusals before that as they are', async () => {
    server.control.addRule({ match: { path: PUSH }, do: { status: 400, body: {} } });
    const cancel = new AbortController();
    const [first, second] = changes(2) as [PushChange, PushChange];
    let asked = 0;
    // Asked first before the shared request and again before the second change is repeated. By the
    // second time the first change has its own refusal, so the abort hits only the other one.
    const stillHeld = () => {
      asked += 1;
      if (asked === 2) cancel.abort();
      return true;
    };
    const answers = await batches.enqueueBrevanPushChanges(
      [{ change: first }, { change: second, stillHeld }],
      {
        ...options,
        signal: cancel.signal,
      },
    );
    expect(answers).toMatchObject([
      { status: 'rejected', reason: { name: 'AxiosError' } },
      { status: 'rejected', reason: { name: 'SyncCancelledError' } },
    ]);
  });

  it.each([
    [403, { name: 'BrevanPushAccessDeniedError', response: { status: 403 } }],
    [500, { name: 'BrevanPushRequestError', requestStatus: 500 }],
    [400, { name: 'AxiosError' }],
  ])('that fail with %i tell it by their error', async (status, error) => {
    // The count runs on across tests, so only the difference is compared.
    const denied = client.brevanPushAccessDeniedCount();
    server.control.addRule({ match: { path: PUSH }, do: { status, body: {} } });
    await expect(client.postBrevanPushChunks(changes(1), options)).rejects.toMatchObject(error);
    expect(client.brevanPushAccessDeniedCount() - denied).toBe(status === 403 ? 1 : 0);
  });

  // The first answer closes without a line for any of its 200 changes, which leaves that chunk
  // open. The 400 for the second would be a plain AxiosError by itself, as above; here it comes as
  // the cause of a request error.
  it('never make a refusal final while an earlier chunk is open', async () => {
    answer({ done: true });
    server.control.addRule({ match: { path: PUSH, nth: 2 }, do: { status: 400, body: {} } });
    const failure = { name: 'BrevanPushRequestError', cause: expect.anything() };
    await expect(client.postBrevanPushChunks(changes(201), options)).rejects.toMatchObject(failure);
  });
});

describe('a wave', () => {
  it('keeps the changes of several tiers for one request', async () => {
    const wave = batches.createPushWave();
    const sent = changes(3).map(async (change) => {
      const seat = batches.joinPushWave(wave);
      const result = batches.enqueueBrevanPushChange(change, { ...options, wave: seat });
      await new Promise<void>((resolve) => seat.onArrival(resolve));
      // The promise is wrapped in an object because an async function waits for a promise that it
      // returns. `Promise.all(sent)` would then wait for answers that can't come before the wave
      // is closed below.
      return { result };
    });
    const arrived = await Promise.all(sent);
    expect(sizes()).toEqual([]);
    batches.closePushWave(wave);
    expect(await Promise.all(arrived.map(({ result }) => result))).toHaveLength(3);
    expect(sizes()).toEqual([3]);
  });

  // The callback throws when the wave is closed, before anything goes out. The waiting change must
  // be rejected with the error that says so, rather than stay pending.
  it('that is given up tells its changes that nothing was sent', async () => {
    const wave = batches.createPushWave(() => {
      throw new Error('the database closed');
    });
    const seat = batches.joinPushWave(wave);
    const sent = batches.enqueueBrevanPushChange(changes(1)[0] as PushChange, { ...options, wave: seat });
    batches.closePushWave(wave);
    const { SyncCancelledBeforeSendError } = await import('../../status/SyncCancelledBeforeSendError');
    await expect(sent).rejects.toBeInstanceOf(SyncCancelledBeforeSendError);
    expect(sizes()).toEqual([]);
  });
});
