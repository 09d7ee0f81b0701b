// The key that secrets are sealed with. It lives in the machine's keystore. A keystore that doesn't answer, or whose user
// hasn't unlocked it yet, is out of reach: never a reason for a new key, which would make every sealed value unreadable.
// Each user-data directory has a key of its own: the user's keystore is one for all of them.

import { randomBytes } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';
import { type Keystore, NoKeystoreError } from './keystores';

const PLACE_FILE = 'sealing-key.json';
const KEY_BYTES = 32;

/** Whoever started the program may be away when the keyring asks. Who asks later is refused until the answer is there. */
const PATIENCE_MS = 3 * 60_000;
/** A user who has refused to unlock the keyring is left alone for a while. */
const PAUSE_MS = 30_000;

/** Shared by the directories whose place names no entry of their own. */
const SHARED_ENTRY = 'vima-aba';

type Place = { place: 'keystore'; entry?: string } | { place: 'file'; key: string };

export interface SealingKeyOptions {
  dataDir: string;
  keystore: Keystore;
  /**
   * Without any keystore, a file holds the key: whoever has the disk then has the secrets. Only for made-up data. A key
   * that lies in a file already goes on being used until a keystore takes it.
   */
  mayUseFile: boolean;
  log?(line: string): void;
}

export class SealingKey {
  private search: { key: Promise<Buffer>; askedAt: number; failedAt?: number } | null = null;

  constructor(private readonly options: SealingKeyOptions) {}

  /** Rejects when the keystore is out of reach. All who ask meanwhile wait for the same answer. */
  async get(): Promise<Buffer> {
    if (this.search?.failedAt && Date.now() - this.search.failedAt > PAUSE_MS) this.search = null;
    this.search ??= this.start();
    const { key, askedAt } = this.search;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const impatience = new Promise<never>((_, reject) => {
      const refuse = () => reject(new Error('The keystore has not answered yet'));
      timer = setTimeout(refuse, Math.max(0, askedAt + PATIENCE_MS - Date.now()));
    });
    return Promise.race([key, impatience]).finally(() => clearTimeout(timer));
  }

  private start(): NonNullable<SealingKey['search']> {
    const search: NonNullable<SealingKey['search']> = { key: this.find(), askedAt: Date.now() };
    search.key.catch((error: Error) => {
      search.failedAt = Date.now();
      this.log(error.message);
    });
    return search;
  }

  private async find(): Promise<Buffer> {
    const { keystore } = this.options;
    const file = this.placeFile();
    const known: Place | null = fs.existsSync(file) ? JSON.parse(fs.readFileSync(file, 'utf8')) : null;
    if (known?.place === 'file') {
      this.moveToKeystore(known.key);
      return Buffer.from(known.key, 'base64');
    }
    const entry = known && (known.entry ?? SHARED_ENTRY);
    const found = entry && (await keystore.read(entry));
    if (found) return Buffer.from(found, 'base64');

    const key = randomBytes(KEY_BYTES);
    const place = await this.store(key.toString('base64'), known === null);
    // Some keystores show nothing of what they hold until something is written.
    const foundLate = entry && (await keystore.read(entry));
    if (foundLate) return Buffer.from(foundLate, 'base64');
    if (entry) this.log('the keystore holds no key for this folder: what was sealed with it is lost');
    this.remember(place);
    return key;
  }

  private async store(key: string, isFirst: boolean): Promise<Place> {
    const { keystore, mayUseFile } = this.options;
    try {
      const entry = await keystore.write(key);
      if ((await keystore.read(entry)) !== key) throw new Error('The keystore gives back another key');
      return { place: 'keystore', entry };
    } catch (error) {
      if (!(error instanceof NoKeystoreError) || !mayUseFile || !isFirst) throw error;
      this.log(`${error.message}: secrets are sealed with ${PLACE_FILE}`);
      return { place: 'file', key };
    }
  }

  /** Nobody waits for it: the keystore may ask its user first. */
  private moveToKeystore(key: string): void {
    this.store(key, false)
      .then((place) => this.remember(place))
      .catch((error: Error) => {
        if (!this.options.mayUseFile) this.log(`${error.message}: whoever has this disk has its secrets`);
      });
  }

  private remember(place: Place): void {
    const file = this.placeFile();
    fs.mkdirSync(path.dirname(file), { recursive: true });
    // On the disk before anything is sealed: a power cut that took the key would take every secret.
    fs.writeFileSync(`${file}.tmp`, JSON.stringify(place), { mode: 0o600, flush: true });
    fs.renameSync(`${file}.tmp`, file);
  }

  private placeFile(): string {
    return path.join(this.options.dataDir, PLACE_FILE);
  }

  private log(line: string): void {
    (this.options.log ?? console.log)(`[keystore] ${line}`);
  }
}
