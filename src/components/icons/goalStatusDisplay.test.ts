/*
 * Checks which label, colour and icon a stored status text leads to, including texts that no table
 * lists.
 */
import { expect, test } from 'vitest';
import { goalStatusDisplay, goalStatusDisplayFromLifecycle } from './goalStatusDisplay';
import { DeactivatedStatusIcon } from './statusIcons';

test('older spellings of a stored status are shown as that status', () => {
  expect(goalStatusDisplayFromLifecycle('')).toBeNull();
  expect(goalStatusDisplayFromLifecycle('Canceled')).toEqual({
    label: 'Deactivated',
    color: '#939393',
    Icon: DeactivatedStatusIcon,
  });
  expect(goalStatusDisplayFromLifecycle('FutureUnconfigured')?.label).toBe('Future (unconfigured)');
});

// Every plain object inherits a `toString`, so a lookup without an own-key check would find a
// function here.
test('an unknown status keeps its own text', () => {
  expect(goalStatusDisplay('toString').label).toBe('toString');
});
