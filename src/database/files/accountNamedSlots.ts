// An older layout can leave an account's database in slots named after the account. These functions bring it
// into the slots named after the environment, which are the ones that an open reads.
import { getAccountKey } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { bytesEqual } from '../base/bytesEqual';
import { blobKeyForEnv, envSlotKeysForAccount, plainKeyForEnv, slotOwnersKey } from './slotKeys';
import { slotStore } from './slotStore';
import { ownersOf, removeSlotWithOwners, slotDeleteVerdict, withSharedSlots } from './slots';

export type MoveOutcome = 'none' | 'moved' | 'kept';

interface SlotMove {
  from: string;
  to: string;
  bytes: Uint8Array;
}

const log = logger.child('DatabaseService.web');

export async function moveAccountNamedSlotsToOpened(accountKey: string): Promise<MoveOutcome> {
  const target = envSlotKeysForAccount(accountKey);
  const plain = plainKeyForEnv(accountKey);
  if (accountKey !== getAccountKey() || plain === target.plain) return 'none';
  return withSharedSlots(async () => {
    const moves = [
      ...(await planMove(plain, target.plain)),
      ...(await planMove(blobKeyForEnv(accountKey), target.blob)),
    ];
    if (moves.length === 0) return 'none';
    for (const slot of [target.plain, target.blob]) {
      if (!(await mayReplace(slot, accountKey, moves, target.blob))) return 'kept';
    }
    // Every write comes before the first deletion: a run that stops in between has lost nothing.
    for (const { to } of moves) await slotStore.write(slotOwnersKey(to), [accountKey]);
    for (const { to, bytes } of moves) await slotStore.write(to, bytes);
    for (const { from } of moves) await removeSlotWithOwners(from);
    return 'moved';
  });
}

async function planMove(from: string, to: string): Promise<SlotMove[]> {
  const bytes = await slotStore.readBytes(from);
  return bytes ? [{ from, to, bytes }] : [];
}

/** Only an empty slot, the same bytes, or a download beside a moved database may be replaced. */
async function mayReplace(
  slot: string,
  accountKey: string,
  moves: SlotMove[],
  blobSlot: string,
): Promise<boolean> {
  const present = await slotStore.readBytes(slot);
  if (!present) return true;
  const owners = await ownersOf(slot);
  if (!owners || owners.some((owner) => owner !== accountKey)) return false;
  const move = moves.find(({ to }) => to === slot);
  if (move ? !bytesEqual(present, move.bytes) : slot !== blobSlot) return false;
  return (await slotDeleteVerdict(slot, [accountKey])) === 'free';
}

export async function moveAccountNamedSlotsLogged(
  accountKey: string,
  site: string,
): Promise<MoveOutcome | 'failed'> {
  try {
    const outcome = await moveAccountNamedSlotsToOpened(accountKey);
    if (outcome === 'moved') log.info(`${site}: moved an adopted database into the slots the open reads`);
    if (outcome === 'kept') {
      log.note(`${site}: an adopted database is kept where it is — the slots the open reads hold other data`);
    }
    return outcome;
  } catch (error) {
    log.warn(
      `${site}: could not move an adopted database into the slots the open reads — every source slot kept`,
      error,
    );
    return 'failed';
  }
}

/** Whether an account-named slot, other than the environment-named ones, holds data. */
export async function accountNamedSlotsHoldBytes(accountKey: string): Promise<boolean> {
  const shared = Object.values(envSlotKeysForAccount(accountKey));
  for (const slot of [plainKeyForEnv(accountKey), blobKeyForEnv(accountKey)]) {
    if (!shared.includes(slot) && (await slotStore.readBytes(slot))) return true;
  }
  return false;
}
