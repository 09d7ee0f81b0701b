// Whether an old copy has anything left to try, kept per account. Each run of the application looks into it once anyway.

import { getAccountKey } from '../../../../ground/environment/environments';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';

export interface OldCopyState {
  /** The last pass left nothing to try. */
  settled: boolean;
  /** What that pass held, as JSON text. */
  heldNow: string | null;
}

const UNOPENABLE_MS = 60 * 60_000;

const consulted = new Set<string>();
const unopenableSince = new Map<string, number>();

const runKey = (copyId: string): string => `${getAccountKey()}:${copyId}`;
const stateKey = (copyId: string): string => `old_copy_push_state_${getAccountKey()}_${copyId}`;

export async function isOldCopySettled(copyId: string): Promise<boolean> {
  const key = runKey(copyId);
  if (!consulted.has(key)) {
    consulted.add(key);
    return false;
  }
  return (await readOldCopyState(copyId)).settled;
}

export async function readOldCopyState(copyId: string): Promise<OldCopyState> {
  try {
    const { settled, heldNow } = JSON.parse(
      (await preferencesStorage.earlyGetString(stateKey(copyId))) ?? '{}',
    );
    return { settled: settled === true, heldNow: typeof heldNow === 'string' ? heldNow : null };
  } catch {
    return { settled: false, heldNow: null };
  }
}

export function storeOldCopyState(copyId: string, state: OldCopyState): Promise<void> {
  return preferencesStorage.setObjectAsync(stateKey(copyId), state);
}

/** Found absent, or not to be opened, within the last hour. */
export const wasUnopenable = (copyId: string): boolean =>
  Date.now() - (unopenableSince.get(runKey(copyId)) ?? Number.NEGATIVE_INFINITY) < UNOPENABLE_MS;

export function noteUnopenable(copyId: string): void {
  unopenableSince.set(runKey(copyId), Date.now());
}
