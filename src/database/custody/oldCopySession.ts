// Lets the push of an old copy read and trim the pre-multi-account database without opening it as the account's
// own. A write is stored only while the slot still holds what this session read or wrote last.

import { logger } from '../../ground/logger/logger';
import { bytesEqual } from '../base/bytesEqual';
import type { SqlCommand, SqlRunner } from '../base/types';
import { type MemoryDatabase, memoryRunner, openMemoryImage } from '../files/memoryEngine';
import type { SealKeys } from '../files/SealKeys';
import { deriveSessionSealKey, isSealedPayload, sealImage, unsealImage } from '../files/sealedPayload';
import { PLAIN_DB_KEY } from '../files/slotKeys';
import { slotStore } from '../files/slotStore';
import { withSharedSlots } from '../files/slots';

/**
 * Raised when the session's key has changed, and also when the slot has become empty.
 */
const NOT_THIS_SESSIONS = "the old copy is no longer this session's";

const log = logger.child('DatabaseService.web');

export interface OldCopyHandle {
  readonly id: string;
  readonly db: SqlRunner;
  /** Runs the statements in one transaction and stores the result. */
  write(commands: SqlCommand[]): Promise<void>;
  /** Stores nothing. */
  close(): void;
}

/** "absent" when there is no old copy, null when this session's key does not open it. */
export async function openOldCopy(keys: SealKeys): Promise<OldCopyHandle | 'absent' | null> {
  const payload = await slotStore.readBytes(PLAIN_DB_KEY);
  if (!payload) return 'absent';
  // The key is kept as it is now, so that later checks can tell whether the session has changed.
  const { sessionDbKey } = keys;
  // A payload that is not sealed also answers null, although a copy exists: only 'absent' means
  // that there is none.
  if (!sessionDbKey || !isSealedPayload(payload)) return null;
  const sealKey = await deriveSessionSealKey(sessionDbKey);
  let image: Uint8Array;
  try {
    image = await unsealImage(payload, sealKey);
  } catch {
    return null;
  }
  // Reads the key afresh on every call. It turns false once the key is cleared or replaced, and
  // writes are then refused.
  const isSameSession = () => keys.sessionDbKey === sessionDbKey;
  return new OldCopySession(await openMemoryImage(image), sealKey, payload, isSameSession);
}

class OldCopySession implements OldCopyHandle {
  readonly id = PLAIN_DB_KEY;
  readonly db: SqlRunner;
  /**
   * True while the database in memory is ahead of the slot.
   */
  private hasUnsavedWrite = false;

  constructor(
    private readonly database: MemoryDatabase,
    private readonly sealKey: CryptoKey,
    private lastPayload: Uint8Array,
    private readonly isSameSession: () => boolean,
  ) {
    this.db = memoryRunner(database);
  }

  async write(commands: SqlCommand[]): Promise<void> {
    if (this.hasUnsavedWrite) {
      throw new Error('an earlier write to the old copy was not saved: it takes no more writes');
    }
    if (!this.isSameSession()) throw new Error(NOT_THIS_SESSIONS);
    // A failed transaction throws here, before the flag is set, so the session can still take
    // another write.
    this.runTransaction(commands);
    // Set before sealing and cleared only after storing. If either fails, the change stays in
    // memory, and a later write would store it along with its own although the caller was told
    // that it had failed.
    this.hasUnsavedWrite = true;
    const payload = await sealImage(this.database.export(), this.sealKey);
    await withSharedSlots(() => this.replace(payload));
    // Moves on only after the slot was written, so that the next write compares against what is
    // really stored.
    this.lastPayload = payload;
    this.hasUnsavedWrite = false;
  }

  close(): void {
    this.database.close();
  }

  private runTransaction(commands: SqlCommand[]): void {
    try {
      this.database.run('BEGIN');
      for (const [sql, params] of commands) this.database.run(sql, params);
      this.database.run('COMMIT');
    } catch (error) {
      // The ROLLBACK can fail too, for instance when BEGIN never succeeded. That is only logged,
      // so the caller gets the error that caused it.
      try {
        this.database.run('ROLLBACK');
      } catch (rollbackError) {
        log.note('[DB] old copy: ROLLBACK failed after a failed write', rollbackError);
      }
      throw error;
    }
  }

  private async replace(payload: Uint8Array): Promise<void> {
    const stored = await slotStore.readBytes(PLAIN_DB_KEY);
    // Checked again because the session may have changed while the image was being sealed.
    if (!stored || !this.isSameSession()) throw new Error(NOT_THIS_SESSIONS);
    // If two sessions open the same payload and the first stores a new one, the second finds bytes
    // other than those it read and stops, instead of undoing the first one's write.
    if (!bytesEqual(stored, this.lastPayload)) {
      throw new Error('the old copy was rewritten since it was opened: this write would overwrite it');
    }
    await slotStore.write(PLAIN_DB_KEY, payload);
  }
}
