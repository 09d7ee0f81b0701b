// @vitest-environment jsdom
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useSingleFlight } from './useSingleFlight';

test('presses share one run; a failed run may be tried again, a successful one never runs twice', async () => {
  const run = renderHook(() => useSingleFlight()).result.current;
  const save = vi
    .fn<() => Promise<string>>()
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue('saved');
  // The second press gets the promise of the first, so both reject after one call.
  const [first, second] = await Promise.allSettled([run(save), run(save)]);
  expect([first.status, second.status]).toEqual(['rejected', 'rejected']);
  expect(save).toHaveBeenCalledTimes(1);
  // The failure cleared the remembered promise, so this press calls `save` again; the next one
  // gets the kept result, which makes two calls in all.
  await expect(run(save)).resolves.toBe('saved');
  await expect(run(save)).resolves.toBe('saved');
  expect(save).toHaveBeenCalledTimes(2);
});
