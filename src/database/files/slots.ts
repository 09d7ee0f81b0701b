// Whose bytes a slot holds, and what may therefore happen to them. Accounts of one server environment share its
// slots, so every write, move and delete reads the owners record first, and any doubt keeps the bytes.
import { ACCOUNT_KEY_SEP } from '../../config/environmentKeys';
import { getAccountKey } from '../../ground/environment/environments';
import { createSerialQueue } from '../../shared/calls/createSerialQueue';
import {
  accountRemovedAtKey,
  blobKeyForEnv,
  plainKeyForEnv,
  readSlotOwners,
  slotOwnersKey,
  UNKNOWN_SLOT_OWNER,
} from './slotKeys';
import { slotStore } from './slotStore';

const SHARED_SLOTS_LOCK = 'brevan-vima.shared-db-slots';

export type SlotVerdict = 'free' | 'others' | 'unproven';
export type SlotDeleteOutcome = 'deleted' | 'kept-for-others' | 'kept-unproven';

const inWindowOrder = createSerialQueue();

/**
 * Runs the work as the only one, in any window, that reads and changes slots. Not re-entrant: functions named
 * "Locked" are for callers that already run inside it.
 */
export function withSharedSlots<T>(work: () => Promise<T>): Promise<T> {
  return inWindowOrder(() => {
    const locks = (globalThis.navigator as Partial<Navigator> | undefined)?.locks;
    return locks ? locks.request(SHARED_SLOTS_LOCK, { mode: 'exclusive' }, work) : work();
  });
}

/** The accounts on record for a slot: nobody for a missing record, null for a damaged one. */
export async function ownersOf(slot: string): Promise<string[] | null> {
  const record = await slotStore.read(slotOwnersKey(slot));
  return record === undefined ? [] : readSlotOwners(record);
}

/** `isProvenOwn`: the caller knows from elsewhere that an unrecorded slot is these accounts'. */
export async function slotDeleteVerdict(
  slot: string,
  accountKeys: readonly string[],
  isProvenOwn = false,
): Promise<SlotVerdict> {
  const owners = await ownersOf(slot);
  if (!(await slotStore.readBytes(slot))) return 'free';
  if (!owners) return 'unproven';
  if (owners.length === 0) return isProvenOwn || isNamedForOneOf(slot, accountKeys) ? 'free' : 'unproven';
  const outside = owners.filter((owner) => !accountKeys.includes(owner));
  if (outside.length === 0) return 'free';
  return outside.length < owners.length || outside.includes(UNKNOWN_SLOT_OWNER) ? 'unproven' : 'others';
}

function isNamedForOneOf(slot: string, accountKeys: readonly string[]): boolean {
  return accountKeys.some(
    (key) => key.includes(ACCOUNT_KEY_SEP) && (slot === plainKeyForEnv(key) || slot === blobKeyForEnv(key)),
  );
}

/** Whether the slot holds data that belongs, on record, to other accounts only. */
export async function slotHeldForOthers(slot: string, accountKeys: readonly string[]): Promise<boolean> {
  const owners = (await ownersOf(slot)) ?? [];
  if (owners.length === 0 || owners.includes(UNKNOWN_SLOT_OWNER)) return false;
  if (owners.some((owner) => accountKeys.includes(owner))) return false;
  return (await slotStore.readBytes(slot)) !== null;
}

export function deleteSlotUnlessHeldForOthers(
  slot: string,
  accountKeys: readonly string[],
  options: { provenOwn?: boolean } = {},
): Promise<SlotDeleteOutcome> {
  return withSharedSlots(() => deleteSlotUnlessHeldForOthersLocked(slot, accountKeys, options));
}

export async function deleteSlotUnlessHeldForOthersLocked(
  slot: string,
  accountKeys: readonly string[],
  options: { provenOwn?: boolean } = {},
): Promise<SlotDeleteOutcome> {
  const verdict = await slotDeleteVerdict(slot, accountKeys, options.provenOwn === true);
  if (verdict === 'others') return 'kept-for-others';
  if (verdict === 'unproven') return 'kept-unproven';
  await removeSlotWithOwners(slot);
  return 'deleted';
}

export async function removeSlotWithOwners(slot: string): Promise<void> {
  await slotStore.remove(slot);
  await slotStore.remove(slotOwnersKey(slot));
}

/** The account's removal mark as this window read it when it last opened the account. */
let openedRemovalMark: unknown = null;

export async function rememberRemovalMark(accountKey: string): Promise<void> {
  openedRemovalMark = (await slotStore.read(accountRemovedAtKey(accountKey))) ?? null;
}

/** Stores the current account's bytes, unless another account's data is there or the account was removed. */
export function writeOwnedSlot(slot: string, bytes: Uint8Array): Promise<void> {
  return withSharedSlots(() => writeOwnedSlotLocked(slot, bytes));
}

async function writeOwnedSlotLocked(slot: string, bytes: Uint8Array): Promise<void> {
  const accountKey = getAccountKey();
  const removalMark = (await slotStore.read(accountRemovedAtKey(accountKey))) ?? null;
  if (removalMark !== openedRemovalMark) {
    throw new Error('this account was removed from the device after this window opened it');
  }
  if (await slotHeldForOthers(slot, [accountKey])) {
    throw new Error("the shared slot holds another account's kept database — not overwriting it");
  }
  // Until the bytes are replaced, the record names the earlier owners too: a run that stops in between leaves
  // a record under which nobody's bytes are deleted.
  const earlier = (await slotStore.readBytes(slot)) ? await recordedOwners(slot) : [];
  if (!earlier.includes(accountKey)) await slotStore.write(slotOwnersKey(slot), [...earlier, accountKey]);
  await slotStore.write(slot, bytes);
  await slotStore.write(slotOwnersKey(slot), [accountKey]);
}

async function recordedOwners(slot: string): Promise<string[]> {
  const owners = await ownersOf(slot);
  return owners && owners.length > 0 ? owners : [UNKNOWN_SLOT_OWNER];
}
