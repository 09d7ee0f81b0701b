// The key that secrets are sealed with. It lives in the machine's keystore service; where there is none,
// in a file that only the user can read. Once chosen, the place stays: a keystore that doesn't answer
// today is out of reach, never a reason for a new key, which would make every sealed value unreadable.
// Each user-data directory has a key of its own: the user's keystore is one for all of them.

import { execFileSync } from 'node:child_process';
import { randomBytes, randomUUID } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';

export interface Keystore {
  /** The entry's text; null when the keystore holds none. Throws when it is out of reach. */
  read(entry: string): string | null;
  write(entry: string, text: string): void;
}

const PLACE_FILE = 'sealing-key.json';
const KEY_BYTES = 32;
const KEYSTORE_TIMEOUT_MS = 30_000;

/** Shared by the directories whose place names no entry of their own. */
const SHARED_ENTRY = 'vima-aba';

type Place = { place: 'keystore'; entry?: string } | { place: 'file'; key: string };

export class SealingKey {
  private key: Buffer | null = null;

  constructor(
    private readonly dataDir: string,
    private readonly keystore: Keystore | null,
    private readonly log: (line: string) => void = console.log,
  ) {}

  /** Throws when the keystore that holds the key is out of reach. */
  get(): Buffer {
    this.key ??= this.find();
    return this.key;
  }

  private find(): Buffer {
    const file = path.join(this.dataDir, PLACE_FILE);
    const known: Place | null = fs.existsSync(file) ? JSON.parse(fs.readFileSync(file, 'utf8')) : null;
    if (known?.place === 'file') return Buffer.from(known.key, 'base64');
    if (known?.place === 'keystore') {
      const text = this.keystore?.read(known.entry ?? SHARED_ENTRY);
      if (!text) throw new Error('The keystore does not give the sealing key');
      return Buffer.from(text, 'base64');
    }
    const key = randomBytes(KEY_BYTES);
    const place = this.store(key.toString('base64'));
    fs.mkdirSync(this.dataDir, { recursive: true });
    // On the disk before anything is sealed: a power cut that took the key would take every secret.
    fs.writeFileSync(`${file}.tmp`, JSON.stringify(place), { mode: 0o600, flush: true });
    fs.renameSync(`${file}.tmp`, file);
    return key;
  }

  private store(key: string): Place {
    const entry = `${SHARED_ENTRY}-${randomUUID()}`;
    try {
      this.keystore?.write(entry, key);
      if (this.keystore?.read(entry) === key) return { place: 'keystore', entry };
    } catch {
      // No keystore service runs for this user.
    }
    this.log(`[keystore] this machine has no keystore service; secrets are sealed with ${PLACE_FILE}`);
    return { place: 'file', key };
  }
}

/** The secret service of Linux desktops, through its command-line tool. */
export const secretService: Keystore = {
  read(entry) {
    const text = secretTool(['lookup', 'application', entry]);
    return text === '' ? null : text;
  },
  write(entry, text) {
    secretTool(['store', '--label=Vima ABA', 'application', entry], text);
  },
};

function secretTool(args: string[], input = ''): string {
  const options = { input, encoding: 'utf8', timeout: KEYSTORE_TIMEOUT_MS, stdio: 'pipe' } as const;
  return execFileSync('secret-tool', args, options).trim();
}
