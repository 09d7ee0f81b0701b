/*
 * Runs a loader that fails once, then yields a small object whose methods use `this`, to follow
 * calls through failure and retry.
 */
import { expect, test } from 'vitest';
import { laterCalls } from './laterCalls';

test('calls wait for a part that loads later, and a part that could not be loaded is tried again', async () => {
  const drafts = {
    saved: ['from before'],
    save(text: string) {
      this.saved.push(text);
      return this.saved.length;
    },
    clear() {
      this.saved.length = 0;
    },
  };
  const failures = [new Error('the bundle can’t be read')];
  const later = laterCalls(async () => {
    const failure = failures.pop();
    if (failure) throw failure;
    return drafts;
  });

  await expect(later.save('lost')).rejects.toThrow('can’t be read');
  const calls = [later.clear(), later.save('first'), later.save('second')];
  // Each call still awaits its load, so nothing has reached `drafts`.
  expect(drafts.saved).toEqual(['from before']);
  // `clear` runs first, so the saves return 1 and 2, not 2 and 3.
  expect(await Promise.all(calls)).toEqual([undefined, 1, 2]);
  expect(drafts.saved).toEqual(['first', 'second']);
});
