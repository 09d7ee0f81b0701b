// Earlier versions stored the database key in two parts, or a PIN next to it. Once the whole key can be told it is stored
// whole; a part that nothing completes yet stays as it is for a later PIN entry.
import type { AccountKey } from '../../../config/environmentKeys';
import { dbKeyStorageKey, STORAGE_KEYS } from '../../../config/storageKeys';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { withAccountLifecycle } from '../../../services/accounts/accountLifecycle';
import { accountKeyOfEntry } from '../../../services/accounts/records/accountLists';
import { readPinFlag } from '../../../services/accounts/signIn/deviceGate';
import { openAccountAtCall } from '../../../services/accounts/signIn/openAccountAtCall';
import {
  isFourDigitPin,
  resolveWholeKeyFromStoredState,
} from '../../../services/accounts/signIn/splitKeyConversion';
import { loadHiddenAccounts, loadStoredAccounts } from '../../../services/accounts/signIn/storedAccounts';
import { derivePinFromFullKey, keyByteLength } from '../../../services/auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../../services/auth/keys/databaseKeyService';
import { devicePinService } from '../../../services/auth/unlock/devicePinService';

const { DATABASE_KEY, DATABASE_KEY_SPLIT, DATABASE_KEY_WHOLE, PIN_VALUE } = STORAGE_KEYS;

const log = logger.child('AuthStore');

/**
 * Reads all stored forms at once, works out the whole key, makes sure that the PIN is known by its
 * own hash, and only then rewrites the slots. Each early return leaves the key entries as they
 * were, so a later start or PIN entry can try again.
 */
export function normaliseKeyLayout(): Promise<void> {
  // Taken at the call, since the work below may run later. If another account is open by then, the
  // check stops it from writing into the wrong slot.
  const account = openAccountAtCall();
  return withAccountLifecycle(async () => {
    if (!account.isStillOpen()) {
      log.info('initialize: the account changed or was removed before its key migration ran — skipped');
      return;
    }
    const accountSlot = dbKeyStorageKey(account.accountKey);
    const [accountKey, unscopedKey, pinValue, isSplit, isWhole, hasPinFlag] = await Promise.all([
      secureStorage.get(accountSlot),
      secureStorage.get(DATABASE_KEY),
      secureStorage.get(PIN_VALUE),
      databaseKeyService.isSplit(),
      databaseKeyService.isWhole(),
      readPinFlag(),
    ]);
    // Looked up only when the two entries differ; an unscoped key equal to the account's own needs
    // no search.
    const isAnothers =
      unscopedKey !== accountKey && (await isKeyOfAnotherAccount(unscopedKey, account.accountKey));
    // Another account's key is replaced by null. With an empty account slot and the first
    // account's key in the unscoped entry, both candidates are null, no whole key results, and
    // nothing is written.
    const wholeKey = resolveWholeKeyFromStoredState([accountKey, isAnothers ? null : unscopedKey], pinValue);
    if (!wholeKey) {
      if (isSplit || accountKey || unscopedKey) warnIncompleteKey(accountKey, unscopedKey, isSplit);
      return;
    }
    const isPinInUse = isSplit || Boolean(pinValue) || hasPinFlag === true;
    // The PIN comes before the key: once the key is whole, nothing in its form asks for a PIN any
    // more. A split key without a stored PIN value still yields its PIN from the whole key.
    if (isPinInUse && !(await takeOverPin(pinValue || derivePinFromFullKey(wholeKey)))) return;
    // Comes after the PIN step, so that an old PIN is taken over even where the key is already
    // whole. In the usual case it spares the writes below.
    if (accountKey === wholeKey && unscopedKey === wholeKey && !isSplit && isWhole) return;

    if (accountKey !== wholeKey) await secureStorage.set(accountSlot, wholeKey);
    if (unscopedKey !== wholeKey) await secureStorage.set(DATABASE_KEY, wholeKey);
    await secureStorage.set(DATABASE_KEY_WHOLE, 'true');
    // The split mark goes last. If the app stops before this, the next start still finds isSplit
    // true, passes the check above and writes everything again.
    await secureStorage.remove(DATABASE_KEY_SPLIT);
    log.info('initialize: normalised the active account to the WHOLE key in both slots');
  });
}

/** An app that stopped in the middle of a switch left the earlier account's key in the unscoped entry. */
async function isKeyOfAnotherAccount(key: string | null, accountKey: AccountKey): Promise<boolean> {
  if (!key) return false;
  for (const entry of [...(await loadStoredAccounts()), ...(await loadHiddenAccounts())]) {
    const otherKey = accountKeyOfEntry(entry);
    // The account's own slot is skipped, since a match there says nothing about another owner.
    // Hidden accounts are searched as well, because their keys are still stored.
    if (otherKey !== accountKey && (await secureStorage.get(dbKeyStorageKey(otherKey))) === key) return true;
  }
  return false;
}

/** Gives whether the device knows a PIN by its own hash afterwards: before that the key keeps its old form. */
async function takeOverPin(pin: string): Promise<boolean> {
  // A device PIN that exists already wins, and the older one is neither compared nor stored.
  if (await devicePinService.hasDevicePin()) return true;
  if (!isFourDigitPin(pin)) return false;
  // Stored before the old value is removed, so a failure here leaves the old PIN in place. A
  // failed removal is ignored, as the device PIN already answers from then on.
  await devicePinService.setDevicePin(pin);
  await secureStorage.remove(PIN_VALUE).catch(() => undefined);
  log.info('initialize: migrated split/legacy PIN → device PIN (whole-key DB)');
  return true;
}

function warnIncompleteKey(accountKey: string | null, unscopedKey: string | null, isSplit: boolean): void {
  log.warn('initialize: no whole key can be told from the stored state — a PIN entry can still complete it', {
    accountKeyBytes: keyByteLength(accountKey ?? ''),
    unscopedKeyBytes: keyByteLength(unscopedKey ?? ''),
    isSplit,
  });
}
