/*
 * Checks the order, isolation and sharing of calls with work that settles within microtasks, so no
 * timers are needed. Order is read from a log, sharing from object identity and a mock's call
 * count.
 */
import { expect, test, vi } from 'vitest';
import { createSerialQueue } from './createSerialQueue';
import { singleFlight } from './singleFlight';

test('a serial queue starts work only after everything before it has settled', async () => {
  const inOrder = createSerialQueue();
  const log: string[] = [];
  const failing = inOrder(async () => {
    log.push('a starts');
    // Gives up the turn midway; without the queue, b would be logged before 'a ends'.
    await Promise.resolve();
    log.push('a ends');
    throw new Error('a');
  });
  const second = inOrder(() => log.push('b'));
  await expect(failing).rejects.toThrow('a');
  await second;
  expect(log).toEqual(['a starts', 'a ends', 'b']);
});

test('a serial queue hands no work the answer of the work before it', async () => {
  const inOrder = createSerialQueue();
  const read = async (fallback = 'own default') => fallback;
  await inOrder(() => 'earlier answer');
  // The default applies only when the work is called without an argument; handed straight to
  // `then`, `read` would get 'earlier answer'.
  expect(await inOrder(read)).toBe('own default');
});

test('a single flight is shared while it runs, per key, and started anew after it', async () => {
  const work = vi.fn(async (id: string) => {
    if (id === 'broken') throw new Error(id);
    return { id };
  });
  const load = singleFlight(work, (id) => id);
  const [first, shared, other] = await Promise.all([load('a'), load('a'), load('b')]);
  expect(shared).toBe(first);
  expect(other).toEqual({ id: 'b' });
  expect(work).toHaveBeenCalledTimes(2);
  expect(await load('a')).not.toBe(first);
  await expect(load('broken')).rejects.toThrow('broken');
  await expect(load('broken')).rejects.toThrow('broken');
  // One shared a, b, a again, and broken twice, since a failure is not kept either.
  expect(work).toHaveBeenCalledTimes(5);
});
