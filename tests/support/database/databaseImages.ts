// Images of small databases as a browser window finds them in its slots: plain, or encrypted as the server prepares
// them for a download.
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import Database from 'better-sqlite3-multiple-ciphers';

/** An account's database: the smallest schema that an open takes for one, and a table of notes. */
export const ACCOUNT_SCHEMA = `
  CREATE TABLE msemr_encounter (id TEXT PRIMARY KEY);
  CREATE TABLE __pending_changes (id TEXT PRIMARY KEY);
  CREATE TABLE note (body TEXT);`;

export interface ImageOptions {
  /** Encrypts the image under this key. */
  key?: string;
  sql?: string;
}

export function databaseImage({ key, sql = ACCOUNT_SCHEMA }: ImageOptions = {}): Uint8Array {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'database-image-'));
  try {
    const file = path.join(dir, 'image.db');
    const database = new Database(file);
    if (key) {
      for (const pragma of ["cipher='sqlcipher'", 'legacy=4', `key='${key}'`]) database.pragma(pragma);
    }
    database.exec(sql);
    database.close();
    return new Uint8Array(fs.readFileSync(file));
  } finally {
    fs.rmSync(dir, { recursive: true, force: true });
  }
}
