// Lets the open account go on working on the device for a day after the identity provider refused its session. While
// the mode holds nothing that needs the server runs, and a banner asks for a sign-in as the same person. It needs a
// credential slot that can be pointed back at that person; the client of this platform has none.

import { STORAGE_KEYS } from '../../../config/storageKeys';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { getAccountKey } from '../../../ground/environment/environments';
import { registerStoreReset } from '../../../ground/platform/StoreResetRegistry';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { isAccountRemoved } from '../../accounts/records/accountMarks';
import { supportSessionId } from '../../accounts/records/supportSession';
import { auth0Service } from '../provider/auth0Service';
import { provenAt } from './sessionProven';

const VALIDITY_MS = 24 * 60 * 60_000;

export interface DeadSessionMode {
  accountKey: string;
  /** E-mail of the account's owner. */
  owner: string;
  /** In milliseconds since the epoch. */
  expiresAt: number;
}

let mode: DeadSessionMode | null = null;
const listeners = new Set<() => void>();

/** The record of the open account, or null. */
export function getDeadSessionMode(): DeadSessionMode | null {
  return mode?.accountKey === getAccountKey() ? mode : null;
}

/** Calls the listener after every change; the result ends that. */
export function subscribeDeadSessionMode(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function canEnterDeadSessionMode(accountKey: string, owner: string | null | undefined): boolean {
  return (
    Boolean(owner) &&
    !supportSessionId() &&
    auth0Service.canRepointCredentialSlot() &&
    auth0Service.isSessionRefusedByAuth0() &&
    !isAccountRemoved(accountKey) &&
    !isWipeOwed(accountKey) &&
    Date.now() < provenAt(accountKey) + VALIDITY_MS
  );
}

/** Whether the mode holds afterwards. For callers outside this program. */
export function enterDeadSessionMode(
  accountKey: string,
  owner: string | null | undefined,
  reason: string,
): boolean {
  if (mode?.accountKey === accountKey) return true;
  if (!owner || !canEnterDeadSessionMode(accountKey, owner)) return false;
  changeMode({ accountKey, owner, expiresAt: provenAt(accountKey) + VALIDITY_MS });
  analyticsService.track('dead_session_mode_entered', { reason });
  return true;
}

export function clearDeadSessionMode(): void {
  if (mode) changeMode(null);
}

function changeMode(next: DeadSessionMode | null): void {
  mode = next;
  for (const listener of [...listeners]) listener();
}

/** A list that can't be read counts as owing a wipe. */
function isWipeOwed(accountKey: string): boolean {
  try {
    const owed = preferencesStorage.getObject<{ accountKey?: string }[]>(STORAGE_KEYS.OWED_WIPE_CLEANUP);
    if (!owed) return Boolean(preferencesStorage.getString(STORAGE_KEYS.OWED_WIPE_CLEANUP));
    return owed.some((wipe) => wipe?.accountKey === accountKey);
  } catch {
    return true;
  }
}

registerStoreReset('deadSessionMode', clearDeadSessionMode);
