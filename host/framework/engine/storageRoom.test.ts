import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { DISK_RESERVE, secureStorageForStart } from './storageRoom';

const profile = fs.mkdtempSync(path.join(os.tmpdir(), 'storage-room-'));
const storage = path.join(profile, 'Default', 'Local Storage');
const draft = path.join(storage, 'draft');
const reserve = path.join(profile, DISK_RESERVE);

afterEach(() => {
  vi.restoreAllMocks();
  fs.rmSync(profile, { recursive: true, force: true });
});

test('the storage outlives starts on a full device, whatever the engine makes in its place', () => {
  fs.mkdirSync(storage, { recursive: true });
  expect(secureStorageForStart(profile)).toBeNull();
  fs.writeFileSync(draft, 'typed');
  fs.writeFileSync(reserve, 'space');

  const refusal = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' });
  const write = vi.spyOn(fs, 'writeFileSync').mockImplementation(() => {
    if (fs.existsSync(reserve)) throw refusal;
  });
  expect(secureStorageForStart(profile)).toBeNull();
  write.mockImplementation(() => {
    throw refusal;
  });
  for (let start = 0; start < 2; start += 1) {
    expect(secureStorageForStart(profile)).toBe('ENOSPC');
    expect(fs.existsSync(storage)).toBe(false);
    fs.mkdirSync(storage);
  }
  write.mockRestore();

  expect(secureStorageForStart(profile)).toBeNull();
  expect(fs.readFileSync(draft, 'utf8')).toBe('typed');
  expect(fs.readdirSync(profile)).toEqual(['Default']);
});
