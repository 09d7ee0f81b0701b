// Names of the slots that keep database images, and of the records beside them. Stored names never change.
import { ACCOUNT_KEY_SEP } from '../../config/environmentKeys';
import { getEnvironmentName } from '../../ground/environment/environments';
import { hashedIdentity } from '../../ground/ids/hashedIdentity';

/** The sealed database of the layout that had one account per browser. */
export const PLAIN_DB_KEY = 'database.plain.bytes';
/** The downloaded image of that layout. */
export const INITIAL_BLOB_KEY = 'initial-sync.encrypted.db';
/** Owner entry of a slot whose bytes cannot be attributed. */
export const UNKNOWN_SLOT_OWNER = '?';

/** The sealed in-memory database of an environment or account. */
export const plainKeyForEnv = (key: string): string => `${PLAIN_DB_KEY}::${key}`;

/** A downloaded encrypted image for an environment or account. */
export const blobKeyForEnv = (key: string): string => `${INITIAL_BLOB_KEY}::${key}`;

/** The slots that the open reads and the persist writes. */
export const activePlainSlot = (): string => plainKeyForEnv(getEnvironmentName());
export const activeBlobSlot = (): string => blobKeyForEnv(getEnvironmentName());

export const slotOwnersKey = (slot: string): string => `db_slot_owners_v1::${slot}`;

export const accountRemovedAtKey = (accountKey: string): string =>
  `db_account_removed_at_v1::${hashedIdentity(accountKey)}`;

export const newRemovalMark = (): string => crypto.randomUUID();

/** The slots that accounts of one server environment share. */
export function envSlotKeysForAccount(accountKey: string): { plain: string; blob: string } {
  const end = accountKey.lastIndexOf(ACCOUNT_KEY_SEP);
  const environment = end < 0 ? accountKey : accountKey.slice(0, end);
  return { plain: plainKeyForEnv(environment), blob: blobKeyForEnv(environment) };
}

/** The owners that a record names, or null when the record is damaged. */
export function readSlotOwners(value: unknown): string[] | null {
  return Array.isArray(value) && value.every((owner) => typeof owner === 'string') ? value : null;
}
