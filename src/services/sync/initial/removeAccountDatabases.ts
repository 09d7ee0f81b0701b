// Deletes accounts' local databases: for a start over, a disconnect and a remote wipe. Nothing goes that is not proved
// free of unsynced work, unless the caller names a reason; whatever stays is reported, so that its key stays too.

import { ACCOUNT_KEY_SEP } from '../../../config/environmentKeys';
import { withAccountClosedEverywhere } from '../../../database/custody/accountLocks';
import { assertNoUnsyncedWork, type DiscardOptions } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import { type DeleteOutcome, deleteDesktopDbFiles } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import {
  accountRemovedAtKey,
  blobKeyForEnv,
  envSlotKeysForAccount,
  INITIAL_BLOB_KEY,
  newRemovalMark,
  PLAIN_DB_KEY,
  plainKeyForEnv,
  slotOwnersKey,
  UNKNOWN_SLOT_OWNER,
} from '../../../database/files/slotKeys';
import { slotStore } from '../../../database/files/slotStore';
import {
  deleteSlotUnlessHeldForOthers,
  ownersOf,
  removeSlotWithOwners,
  withSharedSlots,
} from '../../../database/files/slots';
import {
  recordWorkerFileDeleteOutcome,
  workerFileLiveKept,
  workerFileParkedKept,
} from '../../../database/files/workerFileOutcomes';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { clearEnvPrefs, clearEnvStorage, clearMovedDatabaseMarks } from './clearAccountStorage';
import { mixedSharedSlotKeptError } from './initialSyncErrors';

export interface ResetOptions extends DiscardOptions {
  /** Parked copies go as well. */
  purgeParkedBackups?: boolean;
}

const log = logger.child('InitialSyncService.web');

// --- Start over ---------------------------------------------------------------------------------

/** Of the open account, whose worker file the caller has deleted. "kept": its flags and key must stay. */
export async function reset(options: ResetOptions = {}): Promise<'reset' | 'kept'> {
  // Read once, before the first await, so that every step below works on the same account even if
  // another one is opened meanwhile.
  const accountKey = getAccountKey();
  const environment = getEnvironmentName();
  const fileName = dbFilenameForEnv(accountKey);
  // Comes before the first deletion, so a refusal leaves everything in place. The spread stands
  // first, so what is said here about parked copies wins over a value in the options.
  await assertNoUnsyncedWork([accountKey], 'initialSyncService.reset', {
    ...options,
    removesParkedCopies: options.purgeParkedBackups,
  });
  const hasLiveFile = isDesktopDbAvailable() && workerFileLiveKept(fileName);
  // The order matters: with a live file still there, `clearEnvStorage` isn't called at all, and
  // the flags stay with the file they describe.
  if (hasLiveFile || !(await clearEnvStorage(environment, [accountKey], accountKey))) {
    return kept('the database could not be fully deleted — keeping its sync flags with it');
  }
  if (!(await deleteAccountNamedSlots(accountKey, options))) return 'kept';
  // Comes after the two exits above, so a database kept there still has the account's preferences.
  if (accountKey !== environment) await clearEnvPrefs(accountKey);
  // A failure here is only logged and doesn't change the result, unlike one with the plain slot
  // below.
  await slotStore.remove(INITIAL_BLOB_KEY).catch((error) => {
    log.warn(`reset: failed to delete legacy unscoped slot "${INITIAL_BLOB_KEY}":`, error);
  });
  if (!(await deleteLegacyPlainSlot(options))) return 'kept';
  // Asked last, because a parked copy holds up nothing else: the rest is gone by now, and only the
  // account's key must outlive the reset.
  if (isDesktopDbAvailable() && workerFileParkedKept(fileName)) {
    return kept("a parked database copy could not be fully deleted — keeping the account's key for it");
  }
  return 'reset';
}

function kept(reason: string): 'kept' {
  log.warn(`reset: ${reason}`);
  return 'kept';
}

/**
 * Gives false both when a slot was kept and when the deletion threw. `reset` turns either into
 * "kept".
 */
async function deleteAccountNamedSlots(accountKey: string, options: ResetOptions): Promise<boolean> {
  const consequence =
    "reporting the reset kept, with the account's sync flags (the server's are already cleared)";
  try {
    if (await databaseService.deleteAccountNamedSlotsIfClean(accountKey, 'reset', options)) return true;
    log.warn(
      'reset: an account-named slot was kept (the line above says which; the other may be gone) — ' +
        consequence,
    );
  } catch (error) {
    log.warn(`reset: the account-named slots could not be deleted — ${consequence}:`, error);
  }
  return false;
}

/**
 * True means that the reset may go on, not that the slot is gone. Deleted gives true; kept without
 * a reason to discard gives true; kept despite a reason gives false. An error gives false in
 * either case, since nobody knows then what is left.
 */
async function deleteLegacyPlainSlot(options: ResetOptions): Promise<boolean> {
  try {
    const isDeleted = await databaseService.deleteLegacyPlainSlotIfClean('reset', options);
    // Without a reason to discard it, the slot is somebody's data and none of this reset's business.
    if (isDeleted || !options.discardUnsyncedWork) return true;
    log.warn('reset: the pre-multi-account database slot was kept — reporting the reset kept');
  } catch (error) {
    log.warn(
      `reset: failed to delete legacy unscoped slot "${PLAIN_DB_KEY}" — reporting the reset kept:`,
      error,
    );
  }
  return false;
}

// --- Disconnect ---------------------------------------------------------------------------------

/** Gives the accounts of which something stayed. */
export async function resetEnvs(
  accountKeys: readonly string[],
  options: DiscardOptions = {},
): Promise<string[]> {
  // One check for the whole list before the first deletion, so a refusal leaves all the accounts
  // as they were.
  await assertNoUnsyncedWork(accountKeys, 'initialSyncService.resetEnvs', {
    ...options,
    removesParkedCopies: true,
  });
  const keptKeys: string[] = [];
  for (const key of accountKeys) {
    // The whole list goes along with the key, since accounts that leave together may share a slot.
    const reason = await removeDatabase(key, accountKeys);
    if (reason !== null) {
      log.warn(`resetEnvs: ${reason}`);
      keptKeys.push(key);
    } else if (options.discardUnsyncedWork !== 'remote-wipe') {
      // Secrets go only after the database has gone, as a file that stayed would be unreadable
      // without its key. A failure here is logged, but the account isn't reported as kept. For a
      // remote wipe this step is left out.
      await secureStorage.removeEnvScoped(key).catch((error) => {
        log.warn(`resetEnvs: failed to remove per-env secure keys for "${key}":`, error);
      });
    }
  }
  return keptKeys;
}

/** Null when everything is gone, else what was kept. */
async function removeDatabase(key: string, accountKeys: readonly string[]): Promise<string | null> {
  // The files come first. "live-kept" ends the removal before slots and flags are touched;
  // "parked-kept" lets it go on and is reported at the end.
  const outcome = await deleteWorkerFiles(key);
  if (outcome === 'live-kept') {
    return "a database file could not be fully deleted — keeping what is left with that account's flags and key";
  }
  if (!(await clearEnvStorage(key, accountKeys))) {
    return "a database slot could not be deleted — keeping that account's flags and key with it";
  }
  return outcome === 'parked-kept'
    ? "a parked database copy could not be fully deleted — keeping that account's key for what is left"
    : null;
}

async function deleteWorkerFiles(key: string): Promise<DeleteOutcome> {
  if (!isDesktopDbAvailable()) return 'deleted';
  const fileName = dbFilenameForEnv(key);
  // An error counts as the worst outcome: the live file is taken to be still there, so flags and
  // key are kept for it.
  const outcome = await deleteDesktopDbFiles(fileName, { includeParked: true }).catch((error) => {
    log.warn(`resetEnvs: the worker database for "${key}" could not be deleted:`, error);
    return 'live-kept' as const;
  });
  // Noted under the file name, by which `reset` also asks what was kept.
  recordWorkerFileDeleteOutcome(fileName, outcome);
  return outcome;
}

// --- Remote wipe --------------------------------------------------------------------------------

/** Fails when anything stays that may be the account's. Its secrets are left to the wipe. */
export async function deleteEnvStorageStrict(key: string, options: DiscardOptions = {}): Promise<void> {
  await assertNoUnsyncedWork([key], 'initialSyncService.deleteEnvStorageStrict', {
    ...options,
    removesParkedCopies: true,
  });
  // All deletions run inside this callback, while the account is closed. The first throw ends it,
  // so the steps after it don't run and the call rejects.
  await withAccountClosedEverywhere(key, async () => {
    for (const slot of [blobKeyForEnv(key), plainKeyForEnv(key)]) {
      // An unproven owner fails the wipe, since the bytes may be this account's. A slot proved to
      // be another's is left and the wipe goes on.
      const outcome = await deleteSlotUnlessHeldForOthers(slot, [key]);
      if (outcome === 'kept-unproven') throw mixedSharedSlotKeptError();
      if (outcome === 'kept-for-others') {
        log.warn("remote wipe: a shared slot holds another account's kept database — left for its owner");
      }
    }
    await slotStore.remove(INITIAL_BLOB_KEY);
    // This slot is only looked at, not deleted: no owner is looked up for it, so bytes in it may
    // be this account's, and the wipe must not pass as done.
    if (await slotStore.readBytes(PLAIN_DB_KEY)) throw mixedSharedSlotKeptError();
    // A key without the separator is an environment's, whose slots the loop above has already
    // dealt with.
    if (key.includes(ACCOUNT_KEY_SEP)) await withSharedSlots(() => removeFromEnvironmentSlots(key));
    // Last, so that the marks are still there if anything before has thrown.
    await clearMovedDatabaseMarks(key, 'remote wipe');
  });
}

async function removeFromEnvironmentSlots(key: string): Promise<void> {
  // Windows that still have the account in memory must not write it back.
  await slotStore.write(accountRemovedAtKey(key), newRemovalMark());
  for (const slot of Object.values(envSlotKeysForAccount(key))) {
    // An empty slot may still have its record of owners, which goes too. This also lets a repeated
    // wipe get past a slot that an earlier try emptied.
    if (!(await slotStore.readBytes(slot))) {
      await slotStore.remove(slotOwnersKey(slot));
      continue;
    }
    const owners = await ownersOf(slot);
    const isSharedWithOthers = owners?.includes(key) && owners.length > 1;
    // For key `a`: owners `[a]` lets the slot be removed, `[b]` leaves it alone, `[a, b]` throws.
    // An empty or missing list, or one with the unknown owner, throws too, since nothing then
    // shows that the slot isn't `a`'s.
    if (!owners?.length || owners.includes(UNKNOWN_SLOT_OWNER) || isSharedWithOthers) {
      throw mixedSharedSlotKeptError();
    }
    if (owners.includes(key)) await removeSlotWithOwners(slot);
  }
}
