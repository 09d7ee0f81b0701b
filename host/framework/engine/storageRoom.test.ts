/*
 * Runs `secureStorageForStart` on a real temporary profile and fakes only the file calls that have
 * to fail. The first test leads one profile through a row of starts, so its steps depend on their
 * order; the second lets the opening of the trial file fail.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { DISK_RESERVE, secureStorageForStart } from './storageRoom';

const profile = fs.mkdtempSync(path.join(os.tmpdir(), 'storage-room-'));
const storage = path.join(profile, 'Default', 'Local Storage');
const draft = path.join(storage, 'draft');
const reserve = path.join(profile, DISK_RESERVE);
const START = { profileDir: profile, obstacle: null };

afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(profile, { recursive: true, force: true });
});

test('the storage outlives starts on a full device, whatever the engine makes in its place', () => {
  fs.mkdirSync(storage, { recursive: true });
  expect(secureStorageForStart(profile)).toEqual(START);
  fs.writeFileSync(draft, 'typed');
  fs.writeFileSync(reserve, 'space');

  const refusal = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  // Writing fails only while the reserve exists: the first trial ends in ENOSPC, the reserve is
  // deleted, and the second trial passes.
  const write = vi.spyOn(fs, 'writeFileSync').mockImplementation(() => {
    if (fs.existsSync(reserve)) throw refusal;
  });
  expect(secureStorageForStart(profile)).toEqual(START);
  write.mockImplementation(() => {
    throw refusal;
  });
  for (let start = 0; start < 2; start += 1) {
    expect(secureStorageForStart(profile)).toEqual({ ...START, obstacle: 'ENOSPC' });
    expect(fs.existsSync(storage)).toBe(false);
    // Plays the engine, which makes an empty storage in the free place. The next start has to
    // delete it before the one put aside can return.
    fs.mkdirSync(storage);
  }
  write.mockRestore();

  expect(secureStorageForStart(profile)).toEqual(START);
  expect(fs.readFileSync(draft, 'utf8')).toBe('typed');
  // Neither the trial file nor the reserve is left.
  expect(fs.readdirSync(profile)).toEqual(['Default']);
});

test('in a folder that takes no change the storage stays, and the engine starts elsewhere', () => {
  fs.mkdirSync(storage, { recursive: true });
  vi.spyOn(fs, 'openSync').mockImplementation(() => {
    throw Object.assign(new Error('read-only file system'), { code: 'EROFS' });
  });
  const { profileDir, obstacle } = secureStorageForStart(profile);
  expect([obstacle, profileDir === profile, fs.existsSync(storage)]).toEqual(['EROFS', false, true]);
  // Lies outside the profile, so `afterEach` doesn't reach it.
  fs.rmSync(profileDir, { recursive: true });
});
