// Deletes the current account's slots as far as custody allows: a slot that holds another account's data, or whose
// owners cannot be told, stays as it is, and the log says why.
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { probeDesktopDbFile } from '../files/desktopDb';
import {
  activeBlobSlot,
  activePlainSlot,
  blobKeyForEnv,
  envSlotKeysForAccount,
  INITIAL_BLOB_KEY,
  PLAIN_DB_KEY,
  plainKeyForEnv,
} from '../files/slotKeys';
import { slotStore } from '../files/slotStore';
import {
  deleteSlotUnlessHeldForOthers,
  deleteSlotUnlessHeldForOthersLocked,
  slotHeldForOthers,
  withSharedSlots,
} from '../files/slots';
import { liveFilesOf, parkedFilesOf } from './accountDatabasePresence';
import { sharedSlotUnprovenError, UnsyncedWorkKeptError } from './custodyErrors';
import type { LegacySlots } from './LegacySlots';
import type { StoredSlotCounter } from './StoredSlotCounter';
import type { DiscardOptions } from './unsyncedWork';

const log = logger.child('DatabaseService.web');

/**
 * A method whose name ends in `Locked` doesn't take the shared-slot lock itself: its caller must
 * already be inside `withSharedSlots`.
 */
export class SlotRemoval {
  constructor(
    private readonly counter: StoredSlotCounter,
    private readonly legacy: LegacySlots,
  ) {}

  /** Drops a slot of the open path, or logs why not; fails when the database slot itself cannot be attributed. */
  async deleteActiveSlotUnlessOthers(slot: string, site: string, isProvenOwn = false): Promise<void> {
    const outcome = await deleteSlotUnlessHeldForOthers(slot, [getAccountKey()], { provenOwn: isProvenOwn });
    if (outcome === 'kept-for-others') {
      log.warn(`${site}: the shared slot holds another account's kept data — kept, not deleted`);
    }
    if (outcome === 'kept-unproven') {
      log.warn(
        `${site}: the shared slot's owners record cannot say whose bytes it holds — kept, not deleted`,
      );
      // Only the database slot stops the caller. An unproven blob slot is logged and left, and so
      // is either slot when it holds another account's data.
      if (slot === activePlainSlot()) throw sharedSlotUnprovenError(site);
    }
  }

  /** True when both slots named after the account are gone. */
  async deleteAccountNamedSlotsIfClean(
    accountKey: string,
    site: string,
    options: DiscardOptions = {},
  ): Promise<boolean> {
    const plain = plainKeyForEnv(accountKey);
    // The account-named key is the one the account uses anyway, so there is no separate slot to
    // remove, and this one is left untouched.
    if (plain === envSlotKeysForAccount(accountKey).plain) return true;
    return withSharedSlots(async () => {
      // Any discard reason skips the count and stands for 0. Otherwise a slot that can't be
      // counted gives null, which isn't 0 either, and is kept like one with unsynced rows.
      const unsyncedRows = options.discardUnsyncedWork ? 0 : await this.counter.countStoredSlot(plain);
      if (unsyncedRows !== 0) {
        log.warn(
          `${site}: an adopted database in the account-named slot could not be counted clean — keeping it`,
          { unsyncedRows },
        );
        return false;
      }
      // The sealed slot goes first, and the blob only after it: if the sealed slot must stay, both
      // stay. The other way round can happen, with the sealed slot deleted and the blob kept, and
      // that also gives false.
      const verdict = await deleteSlotUnlessHeldForOthersLocked(plain, [accountKey]);
      if (verdict !== 'deleted') {
        log.warn(
          `${site}: the account-named sealed slot's owners record does not prove it this account's (${verdict}) — keeping both slots`,
        );
        return false;
      }
      const blobVerdict = await deleteSlotUnlessHeldForOthersLocked(blobKeyForEnv(accountKey), [accountKey]);
      if (blobVerdict === 'deleted') return true;
      log.warn(
        `${site}: the account-named blob's owners record does not prove it this account's (${blobVerdict}) — keeping the blob; the sealed slot beside it counted clean and is deleted`,
      );
      return false;
    });
  }

  _wipePersistedBytes(site: string, options: DiscardOptions = {}): Promise<void> {
    return withSharedSlots(() => this.wipePersistedBytesLocked(site, options));
  }

  /**
   * The order matters: every check that can refuse the whole removal comes before the first
   * deletion. After that, a slot kept for another account is only logged and the rest goes on.
   */
  async wipePersistedBytesLocked(site: string, options: DiscardOptions = {}): Promise<void> {
    const isWipe = options.discardUnsyncedWork === 'remote-wipe';
    // Checked ahead of everything else, because `deleteLegacyPlainSlotIfCleanLocked` would refuse
    // a remote wipe for the same reason only after the active slots were gone. An uncountable slot
    // gives null and refuses too.
    if (isWipe && (await this.counter.countStoredSlot(PLAIN_DB_KEY)) !== 0) {
      log.warn(
        `${site}: the pre-multi-account database slot names no account — kept, the wipe stays owed, nothing deleted`,
      );
      throw sharedSlotUnprovenError(site);
    }
    if (!options.discardUnsyncedWork) await this.refuseIfSealedSlotHoldsWork(site);

    const accountKeys = [getAccountKey()];
    // Deleted before the blob, so that an owners record that proves nothing ends the run while all
    // the slots are still there.
    const plain = await deleteSlotUnlessHeldForOthersLocked(activePlainSlot(), accountKeys);
    if (plain === 'kept-unproven') {
      log.warn(
        `${site}: the shared slot's owners record cannot say whose database it holds — kept, nothing deleted`,
      );
      throw sharedSlotUnprovenError(site);
    }
    if (plain === 'kept-for-others') {
      log.warn(`${site}: the shared slot holds another account's kept database — kept, not deleted`);
    }
    if ((await deleteSlotUnlessHeldForOthersLocked(activeBlobSlot(), accountKeys)) !== 'deleted') {
      log.warn(`${site}: the shared blob slot may hold another account's copy — kept, not deleted`);
    }
    // The result isn't used: an old database that is kept here doesn't make the removal fail.
    await this.legacy.deleteLegacyPlainSlotIfCleanLocked(site, options);
    await slotStore.remove(INITIAL_BLOB_KEY);
  }

  /** Fails when the active sealed slot holds work of this account, or may hold some. */
  async refuseIfSealedSlotHoldsWork(site: string): Promise<void> {
    const slot = activePlainSlot();
    // An empty slot has nothing to lose, and one held for others isn't this account's work; the
    // deletion that follows makes its own ownership check.
    if (!(await slotStore.readBytes(slot)) || (await slotHeldForOthers(slot, [getAccountKey()]))) return;
    const unsyncedRows = await this.counter.countStoredSlot(slot);
    // 0 passes, 3 fails with the reason 'work', and null, when the slot couldn't be counted, fails
    // with 'uncounted'.
    if (unsyncedRows === 0) return;
    log.warn(
      `${site}: the sealed copy beside the worker's file holds unsynced work or could not be counted — kept`,
      { unsyncedRows },
    );
    throw new UnsyncedWorkKeptError(site, { reason: unsyncedRows === null ? 'uncounted' : 'work' });
  }

  /** Whether any file of the account's set is on disk; a probe that fails counts as present. */
  async workerFilePresent(name: string): Promise<boolean> {
    try {
      // Parked files count as well as live ones, and the first one found settles it.
      for (const file of [...liveFilesOf(name), ...parkedFilesOf(name)]) {
        if ((await probeDesktopDbFile(file)).exists) return true;
      }
      return false;
    } catch {
      // An unknown state must not be reported as absence, or a caller could take the database for
      // gone while its file is still on disk.
      log.note('deleteDatabase: the worker file could not be checked — treated as present');
      return true;
    }
  }
}
