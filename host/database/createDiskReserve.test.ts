/*
 * Simulates the disk with stubs that keep the reserve's state in a variable, and calls the
 * adjusting function step by step. The first test walks through the thresholds of free space, the
 * second through a write that fails halfway.
 */
import { expect, test, vi } from 'vitest';
import { createDiskReserve, type ReserveFiles } from './createDiskReserve';

const MEGABYTE = 1024 * 1024;

test('space is held while there is plenty, and given back when there is none', async () => {
  const held: number[] = [];
  let freeMegabytes = 0;
  const files = {
    // One megabyte is 256 blocks of 4096 bytes, so 100 here gives 25600 blocks, or 100 MB free.
    statfs: async () => ({ bavail: freeMegabytes * 256, bsize: MEGABYTE / 256 }),
    access: async () => {
      if (held.length === 0) throw new Error('ENOENT');
    },
    writeFile: async (_file: string, bytes: Uint8Array) => void held.push(bytes.length / MEGABYTE),
    rm: async () => void held.pop(),
  } as unknown as ReserveFiles;
  const adjust = createDiskReserve('/data', files);

  const after: [free: number, held: number[]][] = [];
  // The loop assigns the outer variable that statfs reads. 100 is under the 128 MB needed to take
  // the reserve, but does not release one already held; only 3, under 4 MB, does. 36 is roughly
  // what a release leaves free, and must not cause the space to be taken again.
  for (freeMegabytes of [100, 2000, 2000, 100, 3, 36, 2000]) {
    await adjust();
    after.push([freeMegabytes, [...held]]);
  }
  expect(after).toEqual([
    [100, []],
    [2000, [32]],
    [2000, [32]],
    [100, [32]],
    [3, []],
    [36, []],
    [2000, [32]],
  ]);
});

test('a reserve that a quota cuts short is given back, and not tried again', async () => {
  const quotaExceeded = Object.assign(new Error('disk quota exceeded'), { code: 'EDQUOT' });
  let isPartHeld = false;
  const files = {
    statfs: async () => ({ bavail: 2000, bsize: MEGABYTE }),
    access: async () => {
      if (!isPartHeld) throw new Error('ENOENT');
    },
    writeFile: vi.fn(async () => {
      // The part is there although the write rejects, so the reserve has to be removed after the
      // failure.
      isPartHeld = true;
      throw quotaExceeded;
    }),
    rm: async () => {
      isPartHeld = false;
    },
  };
  const adjust = createDiskReserve('/data', files as unknown as ReserveFiles);

  await adjust();
  await adjust();
  expect(isPartHeld).toBe(false);
  // The second call sees the same plentiful space, but the refusal is remembered and no write is
  // attempted.
  expect(files.writeFile).toHaveBeenCalledOnce();
});
