// @vitest-environment jsdom
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useMultiSelectChips } from './useMultiSelectChips';

test('a selection follows the options that are left, and one option has none', () => {
  const { result, rerender } = renderHook(({ options }) => useMultiSelectChips(options), {
    initialProps: { options: ['a', 'b', 'c'] },
  });
  act(() => {
    result.current.toggle('a');
    result.current.toggle('c');
  });
  // 'c' is gone from the options, so it is pruned and 'a' stays.
  rerender({ options: ['a', 'b'] });
  expect([...result.current.selected]).toEqual(['a']);
  // Below two options the selection is pruned against an empty list, so even 'a', which is still
  // offered, drops out; toggling it changes nothing visible.
  rerender({ options: ['a'] });
  expect([result.current.showChips, result.current.selected.size]).toEqual([false, 0]);
  act(() => result.current.toggle('a'));
  expect(result.current.selected.size).toBe(0);
});
