// Brings the database that an older layout kept for an account under its current names. Only bytes that are proved to be
// this account's move, and nothing is overwritten: whatever is in doubt stays where it is, to be adopted or sent to
// support later.

import { dbKeyStorageKey, userIdStorageKey } from '../../../config/storageKeys';
import { bytesEqual } from '../../../database/base/bytesEqual';
import { accountNamedSlotsHoldBytes } from '../../../database/files/accountNamedSlots';
import {
  blobKeyForEnv,
  envSlotKeysForAccount,
  plainKeyForEnv,
  slotOwnersKey,
} from '../../../database/files/slotKeys';
import { slotStore } from '../../../database/files/slotStore';
import {
  ownersOf,
  removeSlotWithOwners,
  slotDeleteVerdict,
  withSharedSlots,
} from '../../../database/files/slots';
import { getAccountKey, isAccountKeyResolved } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { movedCheckKey } from '../repair/movedDatabaseMarks';
import { holdWorkerFile, opensWorkerFile } from './adoptionWorkerFiles';

/** "blocked": the old entry must be kept. "none": nothing was found under any of its keys. */
export type AdoptionOutcome = 'adopted' | 'blocked' | 'none';

/**
 * What the two slots under one key held when read: `plain` the database, `blob` the download
 * beside it. Null means there is nothing to move from that slot.
 */
interface Slots {
  plain: Uint8Array | null;
  blob: Uint8Array | null;
}

/**
 * Read once, before any decision. The moves write these same bytes later and do not read the
 * source slot again.
 */
interface Source extends Slots {
  key: string;
  serverKey: string | null;
}

interface Move {
  /** Absent when the bytes lie in the right slot already and only their owner is recorded. */
  from?: string;
  to: string;
  bytes: Uint8Array;
}

/**
 * Both helpers put the same prefix before a message; `note` serves checks that could not be made,
 * `warn` mostly a refusal that was decided.
 */
const log = logger.child('InitialSyncService.web');
const warn = (message: string, ...values: unknown[]): void =>
  log.warn(`adoptLegacyAccountState: ${message}`, ...values);
const note = (message: string, ...values: unknown[]): void =>
  log.note(`adoptLegacyAccountState: ${message}`, ...values);

/** The first source is the old entry's own key; the others are shared with the accounts of its environment. */
export function adoptLegacyAccountState(
  sources: readonly string[],
  target: string,
): Promise<AdoptionOutcome> {
  // Checks and moves share a single `withSharedSlots` call, so the decision and the writes that
  // rest on it are not split over two.
  return withSharedSlots(() => new Adoption(sources, target).run());
}

/**
 * One instance serves one call. `run` takes the sources in order and stops at the first that
 * settles the matter; both adopting paths check everything first and write only inside `applying`.
 */
class Adoption {
  private readonly targetSlots: { plain: string; blob: string };
  /** Who may own the slots for their bytes to be this account's. */
  private readonly ownKeys: string[];

  constructor(
    private readonly sources: readonly string[],
    private readonly target: string,
  ) {
    this.targetSlots = envSlotKeysForAccount(target);
    // The first source counts as this account's earlier name, so a record naming it is no
    // obstacle. The shared keys are left out on purpose: an owner by such a name proves nothing
    // about this account. An empty source list just gives the target twice.
    this.ownKeys = [target, sources[0] ?? target];
  }

  async run(): Promise<AdoptionOutcome> {
    // Asked once for all sources before any slot is read, because a worker file under a later
    // source must also stop the move of an earlier one.
    if (await holdWorkerFile(this.sources, this.target)) {
      warn('a source holds a desktop database file, which is not moved — keeping the legacy row');
      return 'blocked';
    }
    for (const key of this.sources) {
      if (key === this.target) continue;
      const source = await readSource(key);
      // A server key alone is enough to go on: under the entry's own key it is still copied, while
      // `adoptShared` passes over it.
      if (!source.serverKey && !source.plain && !source.blob) continue;
      // Only `adoptShared` can answer "next". Once the entry's own key holds anything, its outcome
      // is final and the shared keys are not tried.
      const outcome = key === this.sources[0] ? await this.adoptOwn(source) : await this.adoptShared(source);
      if (outcome !== 'next') return outcome;
    }
    return 'none';
  }

  // --- The entry's own key --------------------------------------------------------------------------

  private async adoptOwn(source: Source): Promise<AdoptionOutcome> {
    let moves: Move[] | null;
    try {
      // Planning only reads. A refusal or a failed read at this point therefore leaves every slot
      // and secret as it was.
      moves = await this.planOwnMoves(source);
    } catch (error) {
      note("the target's slots could not be read — keeping the legacy row", error);
      return 'blocked';
    }
    if (!moves) return 'blocked';
    // An empty plan touches no slot, so the worker file does not matter then and the secrets are
    // still copied.
    if (moves.length > 0 && (await opensWorkerFile(this.target))) {
      warn('the target opens a desktop database file, not the slots — keeping every slot and the legacy row');
      return 'blocked';
    }
    const planned = moves;
    return applying(async () => {
      // The key goes first and the owner records second, so that bytes arriving in a target slot
      // already have both. If a later write fails, the next attempt finds slots it can recognise
      // as this account's.
      await this.copySecrets(source);
      for (const { to } of planned) await this.recordOwner(to);
      const moving = planned.filter(({ from }) => from !== undefined);
      // The plan lists blob before plain. Reversing it writes the database first and the download
      // last, while the loop below deletes the download first. A stop between the two deletions
      // leaves the source with only its database and the target with both, which is the state
      // `planOwnMoves` knows how to resume.
      for (const { to, bytes } of moving.toReversed()) await slotStore.write(to, bytes);
      for (const { from } of moving) await removeSlotWithOwners(from as string);
    });
  }

  /** Null when something is in the way. */
  private async planOwnMoves(source: Source): Promise<Move[] | null> {
    if (await this.hasOtherServerKey(source)) return null;
    if (await accountNamedSlotsHoldBytes(this.target)) return null;
    const present = await readSlots(this.targetSlots);
    const moves: Move[] = [];
    for (const kind of ['blob', 'plain'] as const) {
      const from = slotsOf(source.key)[kind];
      const to = this.targetSlots[kind];
      const bytes = source[kind];
      const occupied = present[kind];
      // Two different keys can lead to the same slot name. Such bytes must not be written and then
      // removed, as that would delete the only copy, so the move has no `from` and just records
      // the owner.
      if (from === to) {
        if (!bytes) continue;
        if (!(await this.isFree(to))) return null;
        moves.push({ to, bytes });
      } else if (bytes) {
        // An occupied target passes only if it holds the very same bytes and its owners allow it,
        // as after a stop between writing and deleting. Writing them again then changes nothing.
        if (occupied && !(bytesEqual(occupied, bytes) && (await this.isFree(to)))) return null;
        moves.push({ from, to, bytes });
      } else if (occupied) {
        // An adoption that stopped half-way has moved the download, and not yet the database beside it.
        if (kind !== 'blob' || !isSame(present.plain, source.plain)) return null;
        // Equal databases alone do not show whose download this is, so both target slots must also
        // be free for this account.
        if (!(await this.isFree(this.targetSlots.plain)) || !(await this.isFree(to))) return null;
      }
    }
    return moves;
  }

  // --- A key shared by the accounts of an environment -----------------------------------------------

  private async adoptShared(source: Source): Promise<AdoptionOutcome | 'next'> {
    if (!source.plain && !source.blob) {
      note('a shared server key with no stored database is not moved — trying the next source');
      return 'next';
    }
    const sourceSlots = slotsOf(source.key);
    // Judged by the database slot alone; `moveShared` uses the answer to decide whether any bytes
    // have to travel.
    const isSameSlot = sourceSlots.plain === this.targetSlots.plain;
    if (!(await this.isTargetOpenTo(source, isSameSlot))) return 'blocked';
    if (!(await this.isProvenOwn(source))) return 'blocked';
    const openAccount = getAccountKey();
    // With another account open, the shared slot may be the one in use. The target itself or one
    // of the source keys being open is no hindrance, and neither is an account key that is not
    // resolved yet.
    if (isAccountKeyResolved() && openAccount !== this.target && !this.sources.includes(openAccount)) {
      note(
        'another account is active — a shared server slot is not moved; keeping every slot and the legacy row',
      );
      return 'blocked';
    }
    if (await opensWorkerFile(this.target)) {
      warn(
        'the target opens a desktop database file, not the shared slots — keeping every slot and the legacy row',
      );
      return 'blocked';
    }
    return applying(() => this.moveShared(source, isSameSlot));
  }

  private async isTargetOpenTo(source: Source, isSameSlot: boolean): Promise<boolean> {
    if (await this.hasOtherServerKey(source)) return false;
    if (await accountNamedSlotsHoldBytes(this.target)) return false;
    const present = await readSlots(this.targetSlots);
    // A source without a download makes any download at the target count as in the way, since
    // `isSame` is false for null. `isBlobMovedAlready` may then still excuse it.
    const isBlobInTheWay = present.blob !== null && !isSame(present.blob, source.blob);
    if (isBlobInTheWay && !(await this.isBlobMovedAlready(source, present))) return false;
    if (present.plain && !isSame(present.plain, source.plain)) return false;
    // When the slot is the same, its owners are checked by `isProvenOwn`, so asking here would
    // only repeat that.
    return isSameSlot || (await this.areTargetSlotsFree(present));
  }

  /** An earlier adoption stopped after it had moved the download. */
  private async isBlobMovedAlready(source: Source, present: Slots): Promise<boolean> {
    // Needs a database on both sides and a download only at the target. Whether the two databases
    // are equal is checked by the caller on its next line.
    if (source.blob || !present.blob || !source.plain || !present.plain) return false;
    try {
      return (await this.isFree(this.targetSlots.blob)) && (await this.isFree(this.targetSlots.plain));
    } catch (error) {
      note("the target's owners record could not be read — not carrying on", error);
      return false;
    }
  }

  private async areTargetSlotsFree(present: Slots): Promise<boolean> {
    try {
      for (const kind of ['blob', 'plain'] as const) {
        const slot = this.targetSlots[kind];
        // An empty slot can still have an owners record, which recording a new owner would
        // overwrite. With target "t" and first source "old", the owners "t" and "old" pass and so
        // does an empty list, but "t" and "x" fail, and so does a record that yields no list.
        const isFree = present[kind]
          ? await this.isFree(slot)
          : ((await ownersOf(slot))?.every((owner) => this.ownKeys.includes(owner)) ?? false);
        if (!isFree) return false;
      }
      return true;
    } catch (error) {
      note("the target slots' owners record could not be read — not carrying on", error);
      return false;
    }
  }

  /**
   * Looks only at the slots that gave bytes. One slot that is not free, or one record that can't
   * be read, is enough to refuse the whole source.
   */
  private async isProvenOwn(source: Source): Promise<boolean> {
    const slots = slotsOf(source.key);
    const held = (['blob', 'plain'] as const).filter((kind) => source[kind]).map((kind) => slots[kind]);
    let isProven = true;
    try {
      for (const slot of held) if (!(await this.isFree(slot))) isProven = false;
    } catch (error) {
      note("a shared slot's owners record could not be read — not proven", error);
      isProven = false;
    }
    if (!isProven) {
      warn("a shared server slot is not proven this account's — keeping every slot and the legacy row");
    }
    return isProven;
  }

  private async moveShared(source: Source, isSameSlot: boolean): Promise<void> {
    const from = slotsOf(source.key);
    const owners = isSameSlot ? await ownersOf(this.targetSlots.plain) : null;
    // Exactly one owner, the target, means an earlier run or the account itself has claimed the
    // slot. Owners "t" and "old" do not count as that, so the database is still marked as moved.
    const isOwnedAlready = owners?.length === 1 && owners[0] === this.target;
    const movesDatabase = source.plain !== null && !isOwnedAlready;
    // Must come before `recordOwner`. If the record were written first and the mark failed, the
    // next attempt would see the target as sole owner, take the database for claimed and never set
    // the mark.
    if (movesDatabase && isSameSlot) await this.markMovedDatabase();
    const kinds = (['plain', 'blob'] as const).filter((kind) => source[kind]);
    for (const kind of kinds) await this.recordOwner(this.targetSlots[kind]);
    await this.copySecrets(source);
    // The bytes lie where they belong. Going on would write them to their own slot and then remove
    // them from it.
    if (isSameSlot) return;
    for (const kind of kinds) await slotStore.write(this.targetSlots[kind], source[kind] as Uint8Array);
    for (const kind of kinds) await slotStore.remove(from[kind]);
    await slotStore.remove(slotOwnersKey(from.plain));
    await slotStore.remove(slotOwnersKey(from.blob));
    if (movesDatabase) await this.markMovedDatabase();
  }

  // --- Shared steps -----------------------------------------------------------------------------------

  private async hasOtherServerKey({ serverKey }: Source): Promise<boolean> {
    // A target without a key is open to any source. A target with one accepts only the same key:
    // if it has "k1" and the source has null, that counts as another key, because a database moved
    // in could not be matched to it.
    const targetKey = await secureStorage.getStrict(dbKeyStorageKey(this.target));
    return Boolean(targetKey) && targetKey !== serverKey;
  }

  private async isFree(slot: string): Promise<boolean> {
    // Any verdict but "free" counts as not free. A rejected read is passed on, and the callers in
    // the checks turn it into a refusal.
    return (await slotDeleteVerdict(slot, this.ownKeys)) === 'free';
  }

  private recordOwner(slot: string): Promise<void> {
    // Replaces the whole record with the target alone. Earlier owners are forgotten, so call it
    // only once the checks have passed.
    return slotStore.write(slotOwnersKey(slot), [this.target]);
  }

  /** The next cycle counts the changes that the database came with. */
  private markMovedDatabase(): Promise<void> {
    return preferencesStorage.setStringAsync(movedCheckKey(this.target), 'true');
  }

  private async copySecrets({ key, serverKey }: Source): Promise<void> {
    // Cannot replace a different key, since both paths have run `hasOtherServerKey` before. A
    // value missing at the source leaves the target's as it is, and the source keeps its own
    // copies.
    if (serverKey) await secureStorage.set(dbKeyStorageKey(this.target), serverKey);
    const userId = await secureStorage.getStrict(userIdStorageKey(key));
    if (userId) await secureStorage.set(userIdStorageKey(this.target), userId);
  }
}

/**
 * The source names come from these two functions and the target names from
 * `envSlotKeysForAccount`, which is why the two sets are compared and not assumed to differ.
 */
const slotsOf = (key: string) => ({ plain: plainKeyForEnv(key), blob: blobKeyForEnv(key) });

async function readSlots({ plain, blob }: { plain: string; blob: string }): Promise<Slots> {
  return { plain: await slotStore.readBytes(plain), blob: await slotStore.readBytes(blob) };
}

async function readSource(key: string): Promise<Source> {
  return {
    key,
    serverKey: await secureStorage.getStrict(dbKeyStorageKey(key)),
    ...(await readSlots(slotsOf(key))),
  };
}

/**
 * Two empty slots are not "the same" here: absence proves nothing about whose bytes were there.
 */
const isSame = (a: Uint8Array | null, b: Uint8Array | null): boolean =>
  a !== null && b !== null && bytesEqual(a, b);

/** Every write comes before the first deletion: what fails half-way has lost nothing. */
async function applying(work: () => Promise<void>): Promise<AdoptionOutcome> {
  // Nothing is rolled back on failure. What was written stays, and "blocked" keeps the old entry
  // so that a later call can try again.
  try {
    await work();
    return 'adopted';
  } catch (error) {
    warn('move failed — keeping the legacy row:', error);
    return 'blocked';
  }
}
