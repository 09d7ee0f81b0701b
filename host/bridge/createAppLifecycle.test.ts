/*
 * Plays the host's side of the flush before quitting: a handler is registered, a request comes in,
 * and the replies are counted once pending promises have settled.
 */
import { expect, test, vi } from 'vitest';
import { createAppLifecycle } from './createAppLifecycle';

/**
 * setImmediate fires after the promise callbacks already queued, so a reply chained to a settled
 * handler has run by then.
 */
const settled = () => new Promise((done) => setImmediate(done));

test.each<[string, unknown]>([
  ['no handler', undefined],
  ['a handler that was cleared', null],
  [
    'a handler that throws',
    () => {
      throw new Error('broken');
    },
  ],
  ['a handler that rejects', () => Promise.reject(new Error('disk full'))],
  ['a handler that gives no promise', () => 'saved'],
])('%s: the host gets exactly one reply', async (_name, handler) => {
  const reply = vi.fn();
  const { bridge, onFlushRequest } = createAppLifecycle(reply);
  if (handler !== undefined) {
    // This first handler never settles. Were it still in force after the second registration, no
    // reply would come.
    bridge.onFlushBeforeQuit(() => new Promise(() => {}));
    bridge.onFlushBeforeQuit(handler as () => unknown);
  }
  onFlushRequest();
  await settled();
  expect(reply).toHaveBeenCalledTimes(1);
});

test('the reply waits until the page has saved', async () => {
  const reply = vi.fn();
  const { bridge, onFlushRequest } = createAppLifecycle(reply);
  // Replaced as soon as the request runs the handler, so the later save() ends the pending
  // promise.
  let save = () => {};
  bridge.onFlushBeforeQuit(
    () =>
      new Promise<void>((done) => {
        save = done;
      }),
  );
  onFlushRequest();
  await settled();
  expect(reply).not.toHaveBeenCalled();
  save();
  await settled();
  expect(reply).toHaveBeenCalledTimes(1);
});
