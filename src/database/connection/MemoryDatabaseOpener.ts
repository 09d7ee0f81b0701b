// Opens an account's database in memory from the browser's slots: a downloaded image first, then the sealed copy of
// an earlier run, and an empty database only when nothing is stored. Each doubt ends the open with the copy kept.
import { logger } from '../../ground/logger/logger';
import { DATABASE_STORAGE, DATABASE_UNREADABLE, isStorageFullError, openFailure } from '../base/openFailures';
import { ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE } from '../custody/custodyMessages';
import type { LegacyClaim, LegacySlots } from '../custody/LegacySlots';
import type { SlotRemoval } from '../custody/SlotRemoval';
import type { StoredSlotCounter } from '../custody/StoredSlotCounter';
import { assertNoUnsyncedWork } from '../custody/unsyncedWork';
import { moveAccountNamedSlotsLogged } from '../files/accountNamedSlots';
import {
  createMemoryDatabase,
  loadMemoryEngine,
  type MemoryDatabase,
  memoryRunner,
  openMemoryImage,
} from '../files/memoryEngine';
import type { OpenedPayload, SealKeys } from '../files/SealKeys';
import type { ServerImageKeys } from '../files/ServerImageKeys';
import { isPlainSqlite } from '../files/sealedPayload';
import { decryptServerImage } from '../files/serverImage';
import { activeBlobSlot, activePlainSlot } from '../files/slotKeys';
import { slotStore } from '../files/slotStore';
import {
  deleteSlotUnlessHeldForOthersLocked,
  slotHeldForOthers,
  withSharedSlots,
  writeOwnedSlot,
} from '../files/slots';
import { createLocalVariableTable } from '../tables/localVariables';
import type { DatabaseConnection } from './DatabaseConnection';
import type { DatabasePersistence } from './DatabasePersistence';

/**
 * A stored copy that opens but lacks this table is refused, though only when a session key is set;
 * see `openStored`.
 */
const CORE_TABLE = 'msemr_encounter';

const log = logger.child('DatabaseService.web');

export interface MemoryOpenOptions {
  /** An unreadable stored copy may be deleted, once it is proved free of unsynced work. */
  allowDeleteOnFailure?: boolean;
  /** Fails instead of opening a copy that opens without the key, or building an empty database. */
  requireOpenKey?: boolean;
}

export interface MemoryOpenerParts {
  connection: DatabaseConnection;
  persistence: DatabasePersistence;
  keys: SealKeys;
  serverKeys: ServerImageKeys;
  counter: StoredSlotCounter;
  legacy: LegacySlots;
  removal: SlotRemoval;
}

/**
 * Each successful path ends in `adopt`, which puts the database on the connection. A path that
 * gives up throws, so `open` never resolves without an adopted database.
 */
export class MemoryDatabaseOpener {
  constructor(private readonly parts: MemoryOpenerParts) {}

  /** `isFileUnread`: the account may have a worker file, so that an empty database in its place would be wrong. */
  async open(accountKey: string, options: MemoryOpenOptions, isFileUnread = false): Promise<void> {
    // Deletion is the default: a caller who needs an unreadable copy kept must pass `false`, since
    // leaving the option out counts as consent.
    const mayDelete = options.allowDeleteOnFailure ?? true;
    // Must come before any slot is read. A database still under its old name would leave the
    // active slots looking empty, and the open could end with an empty database beside it.
    if ((await moveAccountNamedSlotsLogged(accountKey, 'web open')) === 'failed') {
      throw openFailure(
        'DATABASE_OPEN_FAILED: a stored database could not be moved into the slots this account opens — every copy kept, no verdict on the key',
        { brevanOpenFailure: DATABASE_UNREADABLE, brevanDataPreserved: true },
      );
    }
    await refuseSlotOfOthers(accountKey);
    // Without it no stored copy could be read, and each would pass for a damaged one.
    await loadMemoryEngine();
    // The verdict is held back until both active slots have been read: a download or a stored
    // payload wins over it, and only `refuseAfterClaim` looks at it.
    const claim = await this.parts.legacy.claimLegacySlotsAtOpen(mayDelete);

    // The download goes first because replaying it overwrites the stored slot. Null means that
    // there is none or that it was dropped in favour of the stored copy, which is then read below.
    const download = await this.readReplayableDownload();
    if (download) return this.replayDownload(accountKey, download, options);
    const payload = await slotStore.readBytes(activePlainSlot());
    if (payload) return this.openStored(accountKey, payload, mayDelete, options);
    // Returns only for the verdict 'none'; with any other the open ends here, before an empty
    // database can be built.
    refuseAfterClaim(claim, mayDelete);
    if (isFileUnread) {
      throw openFailure(
        'DATABASE_OPEN_FAILED: the database file could not be looked for, and nothing else is stored — no verdict on the key',
        { brevanOpenFailure: DATABASE_UNREADABLE, brevanDataPreserved: true },
      );
    }
    // An empty database would open under any key, so it can't serve a caller who wants the key
    // proved.
    if (options.requireOpenKey) {
      throw openFailure('DATABASE_FILE_MISSING: nothing stored for this key to open');
    }
    // No persist is scheduled here: the empty database stays in memory, and the slots stay empty
    // until something else saves it.
    const database = await createMemoryDatabase();
    await createLocalVariableTable(memoryRunner(database));
    this.adopt(accountKey, database);
    log.info('opened empty in-memory DB');
  }

  /**
   * Nothing is awaited between the check and the two assignments, so the wanted account can't
   * change in between.
   */
  private adopt(accountKey: string, database: MemoryDatabase): void {
    try {
      this.parts.connection.assertStillWanted(accountKey);
    } catch (error) {
      // The connection doesn't know this database yet, so nobody else could close it.
      database.close();
      throw error;
    }
    this.parts.connection.openedFor = accountKey;
    this.parts.connection.db = database;
  }

  // --- Downloaded image -------------------------------------------------------------------------

  /** The downloaded image, unless the copy that it would replace may hold unsynced work. */
  private async readReplayableDownload(): Promise<Uint8Array | null> {
    const download = await slotStore.readBytes(activeBlobSlot());
    // Only an exact 0 lets the download through. With 3 unsynced changes, or any result other than
    // a number, the stored copy stays and the download goes. Without a download nothing is
    // counted.
    if (!download || (await this.parts.counter.countStoredSlot(activePlainSlot())) === 0) return download;
    log.warn(
      'a stored database is in the slot a downloaded copy would replace and could not be counted clean — keeping it, dropping the downloaded copy',
    );
    // Left in its slot, the download would be found again at the next open, and would replace the
    // stored copy as soon as that one counted 0.
    await this.parts.removal.deleteActiveSlotUnlessOthers(
      activeBlobSlot(),
      'web open: downloaded copy not replayed',
    );
    return null;
  }

  private async replayDownload(
    accountKey: string,
    download: Uint8Array,
    options: MemoryOpenOptions,
  ): Promise<void> {
    const image = await this.decryptDownload(download, options);
    // Opened before anything is written, so that an image that isn't SQLite can't overwrite the
    // stored copy.
    const database = await this.openDownload(image);
    try {
      const { payload } = await this.parts.keys._sealDbBytes(image);
      // Decrypting, opening and sealing all take time, and the account may have been given up
      // meanwhile; its image must not be written then. `adopt` checks once more, because the write
      // and the deletion are awaited too.
      this.parts.connection.assertStillWanted(accountKey);
      // Stored first, deleted second: if the write fails, the download is still in its slot for
      // the next open. The other order could lose both.
      await writeOwnedSlot(activePlainSlot(), payload);
      await this.parts.removal.deleteActiveSlotUnlessOthers(
        activeBlobSlot(),
        'web open: downloaded copy replayed',
        true,
      );
    } catch (error) {
      database.close();
      throw error;
    }
    // Outside the `try`, because `adopt` closes the database itself when it refuses.
    this.adopt(accountKey, database);
    log.info('opened DB from downloaded blob');
  }

  private async decryptDownload(download: Uint8Array, options: MemoryOpenOptions): Promise<Uint8Array> {
    if (isPlainSqlite(download)) {
      // An image that is plain SQLite opens with any key or none, so it proves nothing about this
      // one. The refusal leaves the download in its slot.
      if (options.requireOpenKey) {
        throw openFailure('DATABASE_OPEN_UNPROVEN: the blob database opens without this key');
      }
      log.info(`blob is already plain SQLite (${download.length} bytes) — no decryption needed`);
      return download;
    }
    log.info(`encrypted blob found (${download.length} bytes) — decrypting`);
    return this._decryptServerBlob(download);
  }

  /**
   * The key is asked for only here, as a plain image needs none. A failure ends the open with the
   * download kept; only an image that decrypts and then doesn't open is dropped, in
   * `openDownload`.
   */
  async _decryptServerBlob(download: Uint8Array): Promise<Uint8Array> {
    return decryptServerImage(download, await this.parts.serverKeys.keyForDownloadedImage());
  }

  private async openDownload(image: Uint8Array): Promise<MemoryDatabase> {
    try {
      return await openAccountImage(image);
    } catch (error) {
      log.warn(
        "the downloaded copy does not open as SQLite — dropping it (the server's copy), the stored slot untouched",
      );
      // The open still fails with the original error. The next one finds no download and goes on
      // to the stored copy.
      await this.parts.removal.deleteActiveSlotUnlessOthers(
        activeBlobSlot(),
        'web open: downloaded copy unreadable',
        true,
      );
      throw error;
    }
  }

  // --- Sealed copy of an earlier run ------------------------------------------------------------

  private async openStored(
    accountKey: string,
    payload: Uint8Array,
    mayDelete: boolean,
    options: MemoryOpenOptions,
  ): Promise<void> {
    const { keys, persistence } = this.parts;
    const opened = await this.unseal(accountKey, payload, mayDelete);
    // Either the payload was not yet sealed as it should be, or the session has no key at all. In
    // both cases the opening says nothing about the key, and the stored copy is left as it is.
    if (options.requireOpenKey && (opened.needsSeal || !keys.sessionDbKey)) {
      throw openFailure('DATABASE_OPEN_UNPROVEN: the persisted database opens without this key');
    }
    const database = await this.openStoredImage(accountKey, opened.image, mayDelete);
    // Adopted before the schema is checked, because the guard in `failWithoutCoreSchema` needs the
    // database open; that method takes it off the connection again.
    this.adopt(accountKey, database);
    if (keys.sessionDbKey && !hasCoreSchema(database)) {
      // A payload that needs no new seal was opened with the session's key, which proves it the
      // account's own. One that still needs sealing gives no such proof, and the removal is told
      // so.
      await this.failWithoutCoreSchema(accountKey, database, mayDelete, !opened.needsSeal);
    }
    log.info(`opened persisted DB${opened.needsSeal ? ' (migrating seal)' : ''}`);
    if (!opened.needsSeal) return;
    // Noted before the persist is scheduled, so that it already stands when the persist runs, and
    // only if there is a key to seal with.
    if (keys.sessionDbKey) keys.oweLegacyPurge();
    persistence.schedulePersist();
  }

  /**
   * Three outcomes: an opened payload is returned, a throw means unreadable and may lead to
   * deletion, and null means that the key isn't there yet. Null says nothing against the copy, so
   * it is kept even where deletion is allowed.
   */
  private async unseal(accountKey: string, payload: Uint8Array, mayDelete: boolean): Promise<OpenedPayload> {
    let opened: OpenedPayload | null;
    try {
      opened = await this.parts.keys._openDbBytes(payload);
    } catch {
      if (!mayDelete) throw openFailure('DATABASE_OPEN_FAILED: sealed DB did not open with this key');
      log.warn('persisted DB payload unreadable — deleting it only if the guard proves it clean');
      await this.deleteIfProvenClean(accountKey, 'web open: payload unreadable');
      // Reached only when the guard let the deletion go ahead; otherwise the guard's own error
      // ends the open.
      throw openFailure('DATABASE_OPEN_FAILED: persisted DB payload unreadable');
    }
    if (opened) return opened;
    log.warn('sealed DB left in place — no sealing key available yet');
    throw openFailure('DATABASE_OPEN_FAILED: sealing key not available yet');
  }

  private async openStoredImage(
    accountKey: string,
    image: Uint8Array,
    mayDelete: boolean,
  ): Promise<MemoryDatabase> {
    try {
      return await openAccountImage(image);
    } catch (error) {
      log.warn('DB bytes failed to open as SQLite — deleting them only if the guard proves them clean');
      if (mayDelete) await this.deleteIfProvenClean(accountKey, 'web open: unreadable bytes');
      throw error;
    }
  }

  private async deleteIfProvenClean(accountKey: string, site: string): Promise<void> {
    // Must stay ahead of the removal: when it throws, the slot is not touched.
    await assertNoUnsyncedWork([accountKey], site);
    await this.parts.removal.deleteActiveSlotUnlessOthers(activePlainSlot(), site);
  }

  /** The guard runs while the database is open, so that it can count what is in it. */
  private async failWithoutCoreSchema(
    accountKey: string,
    database: MemoryDatabase,
    mayDelete: boolean,
    isProvenOwn: boolean,
  ): Promise<never> {
    const site = 'web open: no core schema';
    log.warn('persisted DB has no core schema (dev/mock residue) — failing the open');
    try {
      if (mayDelete) await assertNoUnsyncedWork([accountKey], site);
    } finally {
      // In `finally`, so that the connection doesn't keep a closed database when the guard throws.
      // In that case the removal below is skipped and the stored copy stays.
      database.close();
      this.parts.connection.db = null;
    }
    if (mayDelete) {
      await this.parts.removal.deleteActiveSlotUnlessOthers(activePlainSlot(), site, isProvenOwn);
    }
    throw openFailure('DATABASE_OPEN_FAILED: persisted DB lacks core schema');
  }
}

/**
 * Callers take a throw from here as proof of an unreadable image and may delete the copy. A
 * failure to create the local table is therefore only logged.
 */
async function openAccountImage(image: Uint8Array): Promise<MemoryDatabase> {
  const database = await openMemoryImage(image);
  try {
    await createLocalVariableTable(memoryRunner(database));
  } catch (error) {
    log.warn('ensureLocalOnlyTables: could not ensure AppLocalVariable:', error);
  }
  return database;
}

function hasCoreSchema(database: MemoryDatabase): boolean {
  try {
    const tables = database.query("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", [
      CORE_TABLE,
    ]);
    return tables.length > 0;
  } catch {
    // A query that fails counts as a missing schema, so the open fails rather than going on with
    // such a database.
    return false;
  }
}

/** The environment's slots are shared by its accounts: another account's kept database bars the way. */
function refuseSlotOfOthers(accountKey: string): Promise<void> {
  // The check and the deletion share one hold of the slots, so the holder can't change between
  // them. Only the downloaded copy is removed; the other account's database stays.
  return withSharedSlots(async () => {
    if (!(await slotHeldForOthers(activePlainSlot(), [accountKey]))) return;
    await deleteSlotUnlessHeldForOthersLocked(activeBlobSlot(), [accountKey], { provenOwn: true });
    log.warn(
      "the shared slot holds another account's kept database — not opening, overwriting or deleting it",
    );
    throw openFailure(ANOTHER_ACCOUNT_DATA_KEPT_MESSAGE, {
      brevanOpenFailure: DATABASE_UNREADABLE,
      brevanDataPreserved: true,
      brevanAnotherAccountKept: true,
    });
  });
}

/** Nothing is stored for the account; a database of the old layout decides how the open ends, if it does. */
function refuseAfterClaim({ verdict, error }: LegacyClaim, mayDelete: boolean): void {
  if (verdict === 'none') return;
  if (verdict === 'no-key') {
    log.warn('legacy sealed DB left in place — no sealing key available yet');
    throw openFailure('DATABASE_OPEN_FAILED: sealing key not available yet');
  }
  // With deletion allowed, 'uncountable' and 'failed' both pass these two checks and end in
  // DATABASE_NOT_PROVISIONED below. With it refused, each gets an error that says the data was
  // kept.
  if (verdict === 'uncountable' && !mayDelete) {
    throw openFailure('DATABASE_OPEN_FAILED: sealed DB did not open with this key');
  }
  if (verdict === 'failed' && !mayDelete) {
    // The defaults let a missing error, or one without these fields, pass through the test as
    // empty text. A name of 'QuotaExceededError' with no message still matches and is reported as
    // full storage.
    const { name = '', message = '' } = (error ?? {}) as Partial<Error>;
    throw isStorageFullError(error) || /QuotaExceeded/i.test(name + message)
      ? openFailure(
          'DATABASE_OPEN_FAILED: device storage refused the stored database slots — kept, no verdict on the key',
          { brevanOpenFailure: DATABASE_STORAGE, brevanDataPreserved: true },
        )
      : openFailure(
          'DATABASE_OPEN_FAILED: the stored database slots could not be read — kept, no verdict on the key',
          { brevanOpenFailure: DATABASE_UNREADABLE, brevanDataPreserved: true },
        );
  }
  throw openFailure(
    'DATABASE_NOT_PROVISIONED: the pre-multi-account database is not brought into use — building fresh',
    { brevanLegacyDeclined: true },
  );
}
