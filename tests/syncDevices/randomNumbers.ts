// Random numbers that a printed seed brings back.

export interface RandomNumbers {
  /** From 0 up to, not including, 1. */
  next(): number;
  /**
   * A whole number from 0 to limit - 1, so a limit of 1 gives only 0.
   */
  below(limit: number): number;
  chance(probability: number): boolean;
  pick<T>(items: readonly T[]): T;
}

export function randomNumbers(seed: number): RandomNumbers {
  let state = seed >>> 0;
  const next = () => {
    // The odd step, modulo 2^32, takes the state through every 32-bit value before it repeats.
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
  const below = (limit: number) => Math.floor(next() * limit);
  return {
    next,
    below,
    // A probability of 0 never holds and 1 always does, since next stays below 1.
    chance: (probability) => next() < probability,
    pick<T>(items: readonly T[]): T {
      if (items.length === 0) throw new Error('There is nothing to pick from');
      return items[below(items.length)] as T;
    },
  };
}
