// Account operations wait for their turn. By then another account may be open, or a remote wipe may have removed the one
// that they were asked for: they ask here before they write anything.
import type { AccountKey } from '../../../config/environmentKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { currentWipeGeneration, isAccountRemoved, wipedSince } from '../records/accountMarks';

export interface OpenAccountAtCall {
  readonly accountKey: AccountKey;
  readonly wipeGeneration: number;
  /** It was wiped since the call, or is removed. */
  isGone(): boolean;
  /** It is neither gone nor was another account opened. */
  isStillOpen(): boolean;
}

/** To be taken before the operation is queued. */
export function openAccountAtCall(): OpenAccountAtCall {
  const accountKey = getAccountKey();
  const wipeGeneration = currentWipeGeneration();
  const isGone = () => wipedSince(accountKey, wipeGeneration) || isAccountRemoved(accountKey);
  return {
    accountKey,
    wipeGeneration,
    isGone,
    isStillOpen: () => getAccountKey() === accountKey && !isGone(),
  };
}
