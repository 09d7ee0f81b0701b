/*
 * Exercises the once-only report list against an in-memory store whose early read can fail.
 */
import { expect, it } from 'vitest';
import { reportOnce } from './reportFlags';

function createStore(readFails = false) {
  const values = new Map<string, string>();
  return {
    values,
    earlyGetString: async (key: string) => {
      if (readFails) throw new Error('unreadable');
      return values.get(key) ?? null;
    },
    getString: (key: string) => values.get(key),
    setString: (key: string, value: string) => void values.set(key, value),
  };
}

it('reports a signature once, commas included, and remembers the last twenty', async () => {
  const store = createStore();
  expect(await reportOnce(store, 'k', 'a,b')).toBe(true);
  // The comma was stored as a semicolon; otherwise splitting would give `a` and `b`, and this
  // would report again.
  expect(await reportOnce(store, 'k', 'a,b')).toBe(false);
  // Twenty more entries make 21, so the slice drops the oldest, `a;b`.
  for (let i = 0; i < 20; i++) await reportOnce(store, 'k', `later ${i}`);
  expect(await reportOnce(store, 'k', 'a,b')).toBe(true);
});

it('reports when the list cannot be read', async () => {
  expect(await reportOnce(createStore(true), 'k', 'a')).toBe(true);
});
