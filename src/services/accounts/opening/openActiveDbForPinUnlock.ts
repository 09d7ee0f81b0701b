// Opens the open account's database after the PIN was accepted. Each step up tries another key; a step that can't tell
// whether the key is wrong stops with everything left as it is. Only the last one lets the database service delete an
// unreadable copy, and that deletes nothing that may hold unsynced work.

import { dbKeyStorageKey } from '../../../config/storageKeys';
import { DB_OPEN_RETRY_BUDGET_MS, isDatabaseFailureCode } from '../../../database/base/openFailures';
import { databaseService } from '../../../database/databaseService';
import { getAccountKey, getConfig } from '../../../ground/environment/environments';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { assertBearerMatchesSlot } from '../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../auth/identity/identityErrors';
import { repointSlotToOpenAccount } from '../../auth/identity/repointSlotToOpenAccount';
import { readSlotIdentity } from '../../auth/identity/slotIdentity';
import { isFullLengthKey } from '../../auth/keys/databaseKeyParts';
import { databaseKeyService } from '../../auth/keys/databaseKeyService';
import { fetchServerDatabaseKey } from '../../auth/keys/fetchServerDatabaseKey';
import { primeWebSessionDatabaseKey } from '../../auth/keys/webSessionDatabaseKey';
import { auth0Service } from '../../auth/provider/auth0Service';
import { probeReachable } from '../../http/probeReachable';
import { initialSyncService } from '../../sync/initial/initialSyncService';
import {
  captureKeySlotSnapshot,
  type KeySlotSnapshot,
  type MismatchStage,
  reportDatabaseKeyMismatch,
} from '../signIn/databaseKeyMismatch';
import { openAtTerminalRung, type TerminalOutcome } from './openAtTerminalRung';
import { openFailureOf, openMarkersOf } from './openFailureOf';

/** The failures that another key may cure. */
const KEY_SUSPECT_WORDS = [
  'DATABASE_KEY_MISMATCH',
  'DATABASE_KEY_CORRUPT',
  'DATABASE_OPEN_FAILED',
  'DATABASE_OPEN_TIMEOUT',
];

/**
 * Only 'opened' means that the database can be used, and 'resync' asks the caller to build a fresh
 * one. The blocked outcomes ask for neither and must not be treated as a reason to build again.
 */
export type PinUnlockOutcome =
  | TerminalOutcome
  /** Offline; nothing was changed. */
  | 'blocked'
  | 'blocked-timeout'
  | 'blocked-identity';

/** Null: the database is open. */
type Failure = { error: unknown; message: string } | null;

const log = logger.child('AuthStore');

/**
 * Goes from harmless to drastic: the current key, the same key once more after a timeout, the
 * account's stored key, the server's key, and at last the open that may delete. For example, a
 * DATABASE_KEY_MISMATCH with a spoiled account slot passes the timeout checks, finds no help in
 * that slot, stores the server's key and returns 'opened' when that one fits.
 */
export async function openActiveDbForPinUnlock(site: string): Promise<PinUnlockOutcome> {
  let failure = await attempt();
  if (!failure) return 'opened';
  if (openMarkersOf(failure.error).brevanLegacyDeclined) {
    log.note(`${site}: the pre-multi-account database is not brought into use — building fresh`);
    return 'resync';
  }
  // Taken before any key is re-applied or stored, so that a later report describes the slots as
  // they were when the open failed.
  const snapshot = await captureKeySlotSnapshot();
  // A timeout says nothing about the key, so the same key gets a second try with its own time
  // budget before anything else is considered.
  if (isTimeout(failure)) {
    failure = await attempt({ openBudgetMs: DB_OPEN_RETRY_BUDGET_MS });
    if (!failure) {
      log.info(`${site}: the first open was slow; the same key opened the database`);
      return 'opened';
    }
  }
  // Asked before the general failure code, because an error may carry both and the marker gives
  // the more precise outcome.
  if (openMarkersOf(failure.error).brevanAnotherAccountKept) return 'blocked-another-account';
  if (isDatabaseFailureCode(openFailureOf(failure.error))) return 'blocked-no-copy';
  // After two timeouts there is still no verdict on the key. Returning here keeps a slow device
  // from reaching the open that may delete.
  if (isTimeout(failure)) return 'blocked-timeout';

  // A string from here on is a final outcome; an object is the failure that remains after the keys
  // were tried.
  const tried = isKeySuspect(failure) ? await tryOtherKeys(site, failure, snapshot) : failure;
  if (typeof tried === 'string') return tried;
  // Offline a deleted copy could not be downloaded again, so the last step is not entered without
  // a reachable server.
  if (!(await probeReachable())) {
    void reportDatabaseKeyMismatch(site, 'blocked-offline', tried.message, snapshot);
    return 'blocked';
  }
  return openOrDelete(site, tried.message, snapshot);
}

/**
 * Returns an outcome when the matter is settled, otherwise the latest failure, so that the caller
 * goes on with the reason that counts now. The stored key comes first because it needs no network.
 */
async function tryOtherKeys(
  site: string,
  first: NonNullable<Failure>,
  snapshot: KeySlotSnapshot | null,
): Promise<PinUnlockOutcome | NonNullable<Failure>> {
  let failure = first;
  // Reads the failure at the time of the call. On a recovery it has not been reassigned yet, so
  // the report carries the error that the new key cured.
  const report = (stage: MismatchStage) =>
    void reportDatabaseKeyMismatch(site, stage, failure.message, snapshot);

  if (await reapplyAccountStoredKey(site)) {
    const next = await attempt();
    if (!next) {
      report('recovered-with-account-key');
      return 'opened';
    }
    failure = next;
    // A failure that no key can cure goes back at once, and the server is not asked for a key.
    if (!isKeySuspect(failure)) return failure;
  }
  // The credential slot has to point at the open account before its key is fetched. A slot that
  // belongs to someone else ends the ladder, since that person's token would ask for the wrong
  // key.
  const slot = await repointSlotToOpenAccount(getAccountKey(), site);
  const serverKey = slot.kind === 'foreign' ? 'blocked-identity' : await refetchAuthoritativeServerKey(site);
  if (serverKey === 'blocked-identity') {
    report('blocked-identity');
    return 'blocked-identity';
  }
  if (serverKey === 'applied') {
    const next = await attempt();
    if (!next) {
      report('recovered-with-server-key');
      return 'opened';
    }
    failure = next;
  }
  return failure;
}

async function openOrDelete(
  site: string,
  failureMessage: string,
  snapshot: KeySlotSnapshot | null,
): Promise<PinUnlockOutcome> {
  // This and the next answer describe the copy on the device, so both are fetched before the open
  // below, which may delete it.
  const holdsOnlyLegacyCopy = await databaseService.holdsOnlyLegacyCopy();
  // Undefined stands for an answer that could not be read, so the report can tell it from a sync
  // that never completed.
  const hadCompletedSync = await initialSyncService.hasCompletedInitialSync().catch(() => undefined);
  const { result, stage } = await openAtTerminalRung(site, failureMessage, holdsOnlyLegacyCopy);
  if (stage && !holdsOnlyLegacyCopy) {
    void reportDatabaseKeyMismatch(site, stage, failureMessage, snapshot, hadCompletedSync);
  }
  return result;
}

/**
 * Turns every failed open into a value instead of a rejection, so the ladder can compare failures.
 * It takes no key: a step that wants another one tried has to put it into the key service first.
 */
async function attempt(options: { openBudgetMs?: number } = {}): Promise<Failure> {
  try {
    await primeWebSessionDatabaseKey();
    await databaseService.initializeFromDownload({ allowDeleteOnFailure: false, ...options });
    return null;
  } catch (error) {
    return { error, message: errorMessage(error, '') };
  }
}

/** True when the account's own slot held another key, which is now the one to open with. */
async function reapplyAccountStoredKey(site: string): Promise<boolean> {
  try {
    const accountKey = getAccountKey();
    const stored = await secureStorage.get(dbKeyStorageKey(accountKey));
    // An equal key would only repeat the failure just seen, so it counts as nothing new.
    if (!isFullLengthKey(stored) || stored === (await databaseKeyService.getOpenKey())) return false;
    await databaseKeyService.activateAccountKey(accountKey, { identity: 'preserve' });
    return true;
  } catch (error) {
    log.warn(`${site}: could not re-apply the account's own stored key:`, errorMessage(error));
    // A slot that cannot be read is no reason to stop: false sends the ladder on to the server's
    // key.
    return false;
  }
}

/**
 * 'none' lets the ladder go on with the failure it has, 'applied' calls for another attempt, and
 * 'blocked-identity' ends it.
 */
async function refetchAuthoritativeServerKey(site: string): Promise<'none' | 'applied' | 'blocked-identity'> {
  try {
    if (!(await probeReachable())) {
      log.info(`${site}: offline — skipping the authoritative server-key re-fetch`);
      return 'none';
    }
    const slot = await readSlotIdentity(getAccountKey());
    if (slot.kind === 'foreign') return 'blocked-identity';
    const token = await auth0Service.getAccessToken();
    if (!token) return 'none';
    // Has to come before the fetch: a token of another person would bring, and then store, a key
    // that does not belong to this account.
    assertBearerMatchesSlot(slot, token);
    const { databaseKey } = await fetchServerDatabaseKey(getConfig().apiBaseUrl, token);
    if (!isFullLengthKey(databaseKey) || databaseKey === (await databaseKeyService.getOpenKey()))
      return 'none';
    // Stored before 'applied' is returned, because the next attempt opens with what the key
    // service holds.
    await databaseKeyService.storeWhole(databaseKey);
    return 'applied';
  } catch (error) {
    // Must not become 'none' like other errors, for then the ladder would go on towards the open
    // that may delete while someone else's credentials are in the slot.
    if (error instanceof SlotIdentityMismatchError) return 'blocked-identity';
    log.warn(`${site}: authoritative server-key re-fetch failed:`, errorMessage(error));
    return 'none';
  }
}

const isTimeout = ({ message }: NonNullable<Failure>) => message.includes('DATABASE_OPEN_TIMEOUT');
const isKeySuspect = ({ message }: NonNullable<Failure>) =>
  KEY_SUSPECT_WORDS.some((word) => message.includes(word));
