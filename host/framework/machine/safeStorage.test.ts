/*
 * Checks sealing and opening together with the rules for finding, creating and moving the key,
 * against a real directory and a keystore in memory. A restart is played by calling start again:
 * the new SealingKey shares nothing with the earlier one but dir and the keystore that is passed
 * in. Tests steer the fake keystore by replacing its reach function or setting hidesEntries
 * between two starts, so the order of those assignments and the starts is what each such case is
 * about.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Keystore, NoKeystoreError } from './keystores';
import { SealingKey, type SealingKeyOptions } from './SealingKey';
import { createSafeStorage } from './safeStorage';

let dir: string;

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'seal-'));
});
afterEach(() => {
  // One test installs fake timers; left in place, they would hold up the timers of the tests after
  // it.
  vi.useRealTimers();
  fs.rmSync(dir, { recursive: true });
});

const placeFile = () => path.join(dir, 'sealing-key.json');
/**
 * Reads the file anew on each call, so it can be polled until the place changes.
 */
const place = () => JSON.parse(fs.readFileSync(placeFile(), 'utf8')).place;

/** The application after a start: nothing is remembered but what the disk and the keystore hold. */
const start = (keystore: Keystore, options: Partial<SealingKeyOptions> = {}) =>
  createSafeStorage(new SealingKey({ dataDir: dir, keystore, mayUseFile: true, log: () => {}, ...options }));

/** A keystore whose user can refuse to unlock it, or take their time. */
function fakeKeystore() {
  const entries = new Map<string, string>();
  const service = {
    entries,
    /** Entries of a locked keystore look missing until something is written. */
    hidesEntries: false,
    questions: 0,
    // Replaced by tests to refuse or to hang. The methods look it up on service at each call, so a
    // replacement also affects a storage that was started before.
    reach: async () => {},
    async read(entry: string) {
      // Counted before reach is awaited, so a question that is refused or never answered counts
      // too.
      service.questions += 1;
      await service.reach();
      // A hidden entry and an absent one both give null, so the caller can't tell them apart from
      // this answer.
      return (!service.hidesEntries && entries.get(entry)) || null;
    },
    async write(text: string) {
      service.questions += 1;
      await service.reach();
      service.hidesEntries = false;
      entries.set(`entry ${entries.size}`, text);
      // The size has grown by now: the first write stores under "entry 0", size becomes 1, and 1 -
      // 1 names the same entry.
      return `entry ${entries.size - 1}`;
    },
  };
  return service;
}
const refuse = async () => {
  throw new Error('locked');
};
const miss = async () => {
  throw new NoKeystoreError('no keyring');
};

test('without any keystore, a file holds the key of made-up data, and nothing that of real people', async () => {
  // The overrides follow the spread, so both calls fail with NoKeystoreError, which means no
  // keystore at all, unlike the plain error of refuse.
  const keystore = { ...fakeKeystore(), read: miss, write: miss };
  const installed = start(keystore, { mayUseFile: false });
  expect(await installed.isEncryptionAvailable()).toBe(false);
  await expect(installed.encryptString('geheim')).rejects.toThrow();
  expect(fs.existsSync(placeFile())).toBe(false);

  const sealed = await start(keystore).encryptString('geheim ü');
  expect(await start(keystore).decryptString(sealed)).toBe('geheim ü');
  // The mask drops the file type bits from the mode; what remains has to be read and write for the
  // owner alone.
  expect(fs.statSync(placeFile()).mode & 0o777).toBe(0o600);
});

test('a key in a file moves to the keystore once there is one', async () => {
  const sealed = await start({ read: miss, write: miss }).encryptString('geheim');
  const keystore = fakeKeystore();
  // mayUseFile is false here, yet the key that already lies in the file still has to open the
  // value: the option must not cut off existing data.
  expect(await start(keystore, { mayUseFile: false }).decryptString(sealed)).toBe('geheim');
  // Polled, because decryptString may resolve before the move is finished.
  await vi.waitFor(() => expect(place()).toBe('keystore'));
  // The text that the keystore now holds must be gone from the file, or the move would have
  // protected nothing.
  expect(fs.readFileSync(placeFile(), 'utf8')).not.toContain([...keystore.entries.values()][0]);
  expect(await start(keystore).decryptString(sealed)).toBe('geheim');
});

test('a keystore that is out of reach, also at the very first start, is no reason for another key', async () => {
  const keystore = fakeKeystore();
  const { reach } = keystore;
  keystore.reach = refuse;
  expect(await start(keystore).isEncryptionAvailable()).toBe(false);
  // A refused first start leaves no trace on disk, so the next one begins afresh.
  expect(fs.existsSync(placeFile())).toBe(false);

  keystore.reach = reach;
  const sealed = await start(keystore).encryptString('geheim');
  keystore.reach = refuse;
  expect(await start(keystore).isEncryptionAvailable()).toBe(false);
  keystore.reach = reach;
  // The entry exists but reads as null, as with a refused unlock. Only a write clears
  // hidesEntries, so the value opens only if the start writes something and then reads the old
  // entry again.
  keystore.hidesEntries = true;
  expect(await start(keystore).decryptString(sealed)).toBe('geheim');
});

test('a new keystore gets a new key: what the old one sealed stays shut', async () => {
  const sealed = await start(fakeKeystore()).encryptString('geheim');
  // Empty, while the file in dir still names the entry in the first keystore.
  const keystore = fakeKeystore();
  const moved = start(keystore);
  await expect(moved.decryptString(sealed)).rejects.toThrow();
  const again = await moved.encryptString('neu');
  // A further start has to find the new key, so it was stored and not just kept in memory.
  expect(await start(keystore).decryptString(again)).toBe('neu');
});

test('all who wait share one question to the user, and a refusal holds for a while', async () => {
  vi.useFakeTimers();
  const keystore = fakeKeystore();
  const storage = start(keystore);
  let answer = () => {};
  // Hangs until answer is called, like a prompt that nobody has looked at.
  keystore.reach = () => new Promise<void>((resolve) => (answer = resolve));
  const waiting = [storage.isEncryptionAvailable(), storage.isEncryptionAvailable()];
  await vi.advanceTimersByTimeAsync(170_000);
  // The plain string wins the race only while neither promise has settled, so after 170 seconds
  // both are still open.
  expect(await Promise.race([...waiting, 'still waiting'])).toBe('still waiting');
  await vi.advanceTimersByTimeAsync(10_000);
  // Asked at 180 seconds, when the wait is over: it gets false as well, without a second question.
  waiting.push(storage.isEncryptionAvailable());
  await vi.advanceTimersByTimeAsync(1);
  expect(await Promise.all(waiting)).toEqual([false, false, false]);
  expect(keystore.questions).toBe(1);
  // The user comes back to the keystore's window.
  keystore.reach = async () => {};
  // Settles the one question that was asked at the start; its late answer still makes the key
  // available.
  answer();
  await vi.waitFor(async () => expect(await storage.isEncryptionAvailable()).toBe(true));

  keystore.reach = refuse;
  const refused = start(keystore);
  keystore.questions = 0;
  for (let read = 0; read < 3; read++) expect(await refused.isEncryptionAvailable()).toBe(false);
  expect(keystore.questions).toBe(1);
  keystore.reach = async () => {};
  // The three reads above shared one refusal; 31 seconds later it has lapsed and the keystore is
  // asked again.
  await vi.advanceTimersByTimeAsync(31_000);
  expect(await refused.isEncryptionAvailable()).toBe(true);
});

test('another user-data directory of the same user leaves the key alone', async () => {
  const keystore = fakeKeystore();
  const sealed = await start(keystore).encryptString('geheim');
  // Has its own place file, so its key must become a further entry and not replace the first one.
  await start(keystore, { dataDir: path.join(dir, 'practice') }).encryptString('x');
  expect(await start(keystore).decryptString(sealed)).toBe('geheim');
});

test.each([
  ['an entry of its own', '{"place":"keystore","entry":"mine"}', 'mine'],
  ['the entry that all folders shared', '{"place":"keystore"}', 'vima-aba'],
])('what an earlier version has sealed opens with the key in %s', async (_case, storedPlace, entry) => {
  const keystore = fakeKeystore();
  fs.writeFileSync(placeFile(), storedPlace);
  keystore.entries.set(entry, Buffer.alloc(32, 1).toString('base64'));
  // A stored sample and not one sealed here: if decryptString stops reading this layout, the test
  // fails, although sealing and opening might still agree with each other.
  const sealed = Buffer.from('djFlYXJsaWVyIHRleHRmgy34g2DkGayQgvmckx39Ij7WkelH3YRT', 'base64');
  const storage = start(keystore);
  expect(await storage.isEncryptionAvailable()).toBe(true);
  expect(await storage.decryptString(sealed)).toBe('geheim ü');
  // Still one entry: the old key was used where it lay, and no new one was written.
  expect(keystore.entries.size).toBe(1);
});

test('no text is sealed twice in the same way, also after another start', async () => {
  const keystore = fakeKeystore();
  const storage = start(keystore);
  const sealed: Buffer[] = [];
  // Twice from one instance and once after a restart, so a nonce counted up from a fixed start
  // would show as a repeat.
  for (const each of [storage, storage, start(keystore)]) sealed.push(await each.encryptString('geheim'));
  expect(new Set(sealed.map((text) => text.toString('hex'))).size).toBe(3);
});

test('a changed value does not open', async () => {
  const keystore = fakeKeystore();
  const sealed = await start(keystore).encryptString('geheim');
  // Flips the lowest bit of the last byte, which belongs to the encrypted text, so the
  // authentication tag no longer fits.
  sealed[sealed.length - 1] = (sealed.at(-1) ?? 0) ^ 1;
  await expect(start(keystore).decryptString(sealed)).rejects.toThrow();
  // Fails earlier than the case above: the first two bytes are "te" and not the version mark.
  await expect(start(keystore).decryptString(Buffer.from('text'))).rejects.toThrow();
});
