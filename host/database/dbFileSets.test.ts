/*
 * Exercises deleting, probing and parking of a database file set on real files in a fresh
 * temporary directory. `put` creates parts of the set by suffix, `failing` builds a file system in
 * which chosen operations fail for chosen suffixes, and `left` shows what is still on disk. Steps
 * within a test build on the files that earlier steps left, so their order matters.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { deleteFileSet, type FileSetFs, parkFileSet, probeFileSet } from './dbFileSets';

const PARKED = '.pre-redownload.bak';
let dir: string;
let base: string;

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'file-sets-'));
  base = path.join(dir, 'a.db');
});
afterEach(() => fs.rmSync(dir, { recursive: true, force: true }));

/**
 * The base file gets an empty suffix, so its content is `content of ` alone: the 11 bytes that the
 * sizes below expect.
 */
function put(...suffixes: string[]): void {
  for (const suffix of suffixes) fs.writeFileSync(base + suffix, `content of ${suffix}`);
}
/**
 * The base comes out as the empty string and sorts first; `-wal` with the parked suffix sorts
 * before the parked base because `-` precedes `.`.
 */
const left = () =>
  fs
    .readdirSync(dir)
    .map((name) => name.slice('a.db'.length))
    .sort();

/** The real file system, in which the operations on these file names fail. */
function failing(operation: keyof FileSetFs, ...suffixes: string[]): FileSetFs {
  const real = fs[operation] as (file: string, ...rest: unknown[]) => unknown;
  return {
    ...fs,
    [operation]: (file: string, ...rest: unknown[]) => {
      // Only the first argument counts, so a rename fails by its source: `-shm` plus the parked
      // suffix blocks the way back but not the way there.
      if (suffixes.includes(file.slice(base.length)))
        throw Object.assign(new Error(`EPERM: ${file}`), { code: 'EPERM' });
      return real(file, ...rest);
    },
  };
}

it('deletes whole sets, and stops at the first part that stays', () => {
  expect(deleteFileSet(fs, base, true)).toEqual({});
  put('', '-wal', '-shm', '-journal', PARKED, `-wal${PARKED}`);
  expect(deleteFileSet(failing('unlinkSync', '-shm'), base, true)).toEqual({
    stopped: 'live',
    code: 'EPERM',
  });
  expect(left()).toEqual(['', '-journal', '-shm', `-wal${PARKED}`, PARKED]);
  expect(deleteFileSet(fs, base, false)).toEqual({});
  expect(left()).toEqual([`-wal${PARKED}`, PARKED]);
  // The live parts are gone by now; their ENOENT is passed over, and the parked base is what stops
  // it.
  expect(deleteFileSet(failing('unlinkSync', PARKED), base, true)).toEqual({
    stopped: 'parked',
    code: 'EPERM',
  });
  expect(deleteFileSet(fs, base, true)).toEqual({});
  expect(left()).toEqual([]);
});

it('takes only absence for absence', () => {
  fs.writeFileSync(`${base}-wal`, Buffer.alloc(4096));
  expect(probeFileSet(fs, base)).toEqual({ exists: false, sizeBytes: 0, walBytes: 4096, journalBytes: 0 });
  put('');
  // An unreadable sidecar gives null, not 0, whereas an unreadable base throws.
  expect(probeFileSet(failing('statSync', '-journal'), base)).toMatchObject({
    exists: true,
    sizeBytes: 11,
    mtimeMs: expect.any(Number),
    journalBytes: null,
  });
  expect(() => probeFileSet(failing('statSync', ''), base)).toThrow(/^exists probe failed: EPERM$/);
});

it('parks a set under other names and refuses to touch an earlier one', () => {
  expect(parkFileSet(fs, base)).toEqual({ action: 'absent' });
  put('', '-wal');
  expect(parkFileSet(fs, base)).toEqual({ action: 'parked', sizeBytes: 11 });
  expect(left()).toEqual([`-wal${PARKED}`, PARKED]);

  put('', '-wal');
  // A parked sidecar alone must be enough for the refusal.
  fs.rmSync(base + PARKED);
  expect(() => parkFileSet(fs, base)).toThrow(
    expect.objectContaining({
      code: 'PARK_EXISTS',
      message: 'park refused: an earlier .pre-redownload.bak exists — keeping both',
    }),
  );
  expect(left()).toEqual(['', '-wal', `-wal${PARKED}`]);
});

it.each([
  [['-shm'], { action: 'absent' }],
  [['-journal'], { action: 'stopped', at: 'base', code: 'ENOENT', stranded: [] }],
])('finds no base but %j', (suffixes, result) => {
  put(...suffixes);
  // Without a base only `-wal` and `-journal` are looked for, so a lone `-shm` counts as absent.
  expect(parkFileSet(fs, base)).toEqual(result);
  expect(left()).toEqual(suffixes);
});

it('moves a half-parked set back, and names what it could not', () => {
  put('', '-wal', '-shm', '-journal');
  expect(parkFileSet(failing('renameSync', '-journal'), base)).toEqual({
    action: 'stopped',
    at: '-journal',
    code: 'EPERM',
    stranded: [],
  });
  expect(left()).toEqual(['', '-journal', '-shm', '-wal']);
  // The base is renamed last, so all three sidecars are parked when it fails, and only `-shm`
  // cannot return.
  expect(parkFileSet(failing('renameSync', '', `-shm${PARKED}`), base)).toEqual({
    action: 'stopped',
    at: 'base',
    code: 'EPERM',
    stranded: ['-shm'],
  });
  expect(left()).toEqual(['', '-journal', `-shm${PARKED}`, '-wal']);
});

it('reports a base that cannot be read without moving anything or naming a path', () => {
  put('', '-wal');
  // The simulated error carries the full path in its message, so this shows that the message is
  // replaced.
  expect(() => parkFileSet(failing('statSync', ''), base)).toThrow(
    expect.objectContaining({ code: 'EPERM', message: expect.not.stringContaining(dir) }),
  );
  expect(left()).toEqual(['', '-wal']);
});
