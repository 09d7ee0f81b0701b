// Why copies of databases stayed on the device in this run, instead of being opened or deleted. Copies sent to support
// name the reasons; nothing here outlives the run.

import { getAccountKey } from '../../ground/environment/environments';

export const KEPT_COPY_REASON_TEXTS = {
  'open-wrong-key': "database won't open: wrong key",
  'open-timeout': 'open timed out',
  'open-locked': 'database locked by another connection',
  'storage-full': 'storage full',
  'client-build-failed': 'client build failed',
  'unsynced-work-kept': 'kept: holds unsynced work',
  'sync-failed': 'sync failed',
  'user-send': 'user chose Send to support',
  'user-start-over': 'user chose Start over',
  'sign-out-anyway': 'user chose Sign Out Anyway with unsynced work',
  'sign-out-old-copy': 'user signed out: old copy could not be opened',
  'delete-account': 'user deleted the account: data not proven synced',
} as const;

export const INCOMPLETE_COPY_TEXT = 'Incomplete copy: database file missing, only -wal/-shm/-journal sent';
export const NO_USABLE_KEY_TEXT = "No usable key on this device: use the account's server key.";

export type KeptCopyReason = keyof typeof KEPT_COPY_REASON_TEXTS;

/** Each code once, in the order in which it was first recorded. */
const reasonsByAccount = new Map<string, string[]>();
const latestByAccount = new Map<string, string>();

/** For the open account alone when no account is named. */
export function recordKeptCopyReason(
  reason: string,
  accountKeys: readonly string[] = [getAccountKey()],
): void {
  for (const accountKey of accountKeys) {
    const reasons = reasonsByAccount.get(accountKey) ?? [];
    if (!reasons.includes(reason)) reasonsByAccount.set(accountKey, [...reasons, reason]);
    latestByAccount.set(accountKey, reason);
  }
}

export function latestKeptCopyReason(accountKey: string): string | null {
  return latestByAccount.get(accountKey) ?? null;
}

export function keptCopyReasonsFor(accountKey: string): readonly string[] {
  return reasonsByAccount.get(accountKey) ?? [];
}

/** The code itself when it has no text of its own. */
export function keptCopyReasonText(reason: string): string {
  return KEPT_COPY_REASON_TEXTS[reason as KeptCopyReason] ?? reason;
}
