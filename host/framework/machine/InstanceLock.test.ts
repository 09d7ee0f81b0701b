/*
 * Tries `InstanceLock` on real folders and a real second process, since a lock that outlives or
 * dies with its holder can't be shown within one. The later tests let single file calls throw and
 * expect the lock to be granted all the same.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import fs from 'node:fs';
import path from 'node:path';
import { build } from 'esbuild';
import { afterAll, expect, test, vi } from 'vitest';
import { InstanceLock, type LaunchNote } from './InstanceLock';

/**
 * `mkdtempSync` doesn't create '.cache', which must exist. Under the working directory, the bundle
 * below finds its external packages, which Node looks for upwards from the importing file.
 */
const dir = fs.mkdtempSync(path.join(process.cwd(), '.cache', 'lock-'));
afterAll(() => fs.rmSync(dir, { recursive: true }));

test('a killed process frees the lock, and a launch that comes second leaves a note', async () => {
  const userDataDir = path.join(dir, 'data');
  const outfile = path.join(dir, 'holder.mjs');
  await build({
    stdin: {
      contents: `import { InstanceLock } from './InstanceLock';
        process.send(new InstanceLock(${JSON.stringify(userDataDir)}, (note) => process.send(note)).request());
        setInterval(() => {}, 1000);`,
      resolveDir: import.meta.dirname,
    },
    outfile,
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  // The holder's first message is the result of its request; each later one is a note.
  const holder = fork(outfile);
  expect((await once(holder, 'message'))[0]).toBe(true);

  const noted = once(holder, 'message') as Promise<[LaunchNote]>;
  const second = new InstanceLock(userDataDir, () => {});
  // The second refusal leaves no further note, as `noteLeft` is set by then.
  expect([second.request(), second.request()]).toEqual([false, false]);
  expect((await noted)[0].workingDirectory).toBe(process.cwd());

  holder.kill('SIGKILL');
  await once(holder, 'exit');
  expect(second.request()).toBe(true);
});

test('a folder that other users of the machine could enter is closed to them', () => {
  const open = path.join(dir, 'open');
  fs.mkdirSync(open, { mode: 0o755 });
  new InstanceLock(open, () => {}).request();
  expect(fs.statSync(open).mode & 0o077).toBe(0);
});

test('the application starts where its folder takes no data, to say so in its window', () => {
  // `rmSync` is the first call of `watchLaunches`, so it throws when the lock is already held.
  const remove = vi.spyOn(fs, 'rmSync').mockImplementation(() => {
    throw new Error('EROFS: read-only file system');
  });
  expect(new InstanceLock(path.join(dir, 'readOnly'), () => {}).request()).toBe(true);
  // `afterAll` needs the real `rmSync`.
  remove.mockRestore();
});

test('the application starts where the system watches no more folders', () => {
  // Makes `watchLaunches` fall back to `fs.watchFile`.
  const watch = vi.spyOn(fs, 'watch').mockImplementation(() => {
    throw new Error('ENOSPC: System limit for number of file watchers reached');
  });
  expect(new InstanceLock(path.join(dir, 'unwatched'), () => {}).request()).toBe(true);
  watch.mockRestore();
});
