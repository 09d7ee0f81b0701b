// May an account's database be deleted? Only when it is proved free of work that has not reached the server, or
// when the caller names a reason for which such work may go. Whatever cannot be read or counted is kept.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { logger } from '../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../ground/logger/logRecord';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { databaseParts } from '../base/databaseParts';
import { recordKeptCopyReason } from '../base/keptCopyReasons';
import type { SqlRunner } from '../base/types';
import { DEVICE_TABLES, type DeviceTable } from '../tables/schema/deviceTables';
import { probeAccountDatabasePresence } from './accountDatabasePresence';
import { UnsyncedWorkKeptError } from './custodyErrors';

export type DiscardReason =
  | 'sign-out-confirmed'
  | 'remote-wipe'
  | 'account-deleted'
  | 'user-start-over'
  /** Built by a support session, in which nothing may be changed. */
  | 'support-session-ended';

export interface DiscardOptions {
  /** Why unsynced work may be lost; absent, it must be proved that there is none. */
  discardUnsyncedWork?: DiscardReason;
}

export interface CustodyOptions extends DiscardOptions {
  /** The deletion also removes parked copies of the worker's file. */
  removesParkedCopies?: boolean;
  /** Counts the one file that is being deleted. */
  countFile?: () => Promise<number | null>;
}

export type UnsyncedWorkVerdict = 'work' | 'unknown' | 'clean';

/** The name under which signatures are kept until their submit stands is this and the session's id. */
export const KEPT_SIGNATURES_PREFIX = 'SubmitSignatures:';

/** To be read from. Without those of a submit that has failed: they are drawn anew, or still there, for the next one. */
export const KEPT_SIGNATURES = `AppLocalVariable
  WHERE variable_name LIKE '${KEPT_SIGNATURES_PREFIX}%' AND variable_value NOT LIKE '%"failedAtMs":%'`;

const log = logger.child('DatabaseService.web');

let hasWarned = false;

/** Queued changes, signatures and signed notes that the server hasn't got yet, or null when the database cannot tell. */
export async function countDatabaseUnsyncedWork(db: SqlRunner): Promise<number | null> {
  try {
    const tables = (
      await db.executeSql<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table'")
    ).map(({ name }) => name);
    if (!tables.includes('__pending_changes')) return tables.every(isBookkeepingTable) ? 0 : null;
    let total = (await countRows(db, '__pending_changes')) + (await countKeptSignatures(db));
    for (const table of DEVICE_TABLES) {
      if (tables.includes(table.name)) total += await countUnsentRows(db, table);
    }
    return Number.isFinite(total) ? total : null;
  } catch {
    return null;
  }
}

/** Of submits that were interrupted, or still run. */
export async function countKeptSignatures(db: SqlRunner): Promise<number> {
  try {
    return await countRows(db, KEPT_SIGNATURES);
  } catch (error) {
    // Before the first download there is no such table yet. It is counted too often to ask for the table each time.
    const tables = await db.executeSql("SELECT 1 FROM sqlite_master WHERE name = 'AppLocalVariable'");
    if (tables.length > 0) throw error;
    return 0;
  }
}

const isBookkeepingTable = (name: string) =>
  name === 'AppLocalVariable' || name === '_migrations' || name.startsWith('sqlite_');

/** Tables of older databases do not record refusals: all of their rows count. */
async function countUnsentRows(db: SqlRunner, { name, unsent }: DeviceTable): Promise<number> {
  if (typeof unsent === 'boolean') return unsent ? countRows(db, name) : 0;
  try {
    return await countRows(db, `${name} WHERE ${unsent}`);
  } catch {
    return countRows(db, name);
  }
}

async function countRows(db: SqlRunner, source: string): Promise<number> {
  const [row] = await db.executeSql<{ n: number }>(`SELECT count(*) AS n FROM ${source}`);
  return Number(row?.n);
}

/** Whether the count noted when the account was last left says, or may say, that work is waiting. */
export async function hasParkedPendingWork(accountKey: string): Promise<boolean> {
  const key = `${STORAGE_KEYS.PARKED_PENDING}_${accountKey}`;
  const stored = await preferencesStorage.earlyGetString(key).catch(() => 'unknown');
  return [preferencesStorage.getString(key), stored].some((value) => Boolean(value) && value !== '0');
}

export async function classifyUnsyncedWork(
  accountKey: string,
  options: CustodyOptions = {},
): Promise<UnsyncedWorkVerdict> {
  if (await hasParkedPendingWork(accountKey)) return 'work';
  const { countFile } = options;
  if (countFile) return verdictOf(countFile);
  const presence = await probeAccountDatabasePresence(accountKey);
  if (presence === 'none') return 'clean';
  if (options.removesParkedCopies && presence !== 'live-only') return 'unknown';
  return verdictOf(async () => databaseParts.countUnsyncedWorkInFile(accountKey));
}

async function verdictOf(count: () => Promise<number | null>): Promise<UnsyncedWorkVerdict> {
  const rows = await count().catch(() => null);
  if (rows === null) return 'unknown';
  return rows > 0 ? 'work' : 'clean';
}

export async function isProvenClean(accountKey: string): Promise<boolean> {
  return (await classifyUnsyncedWork(accountKey)) === 'clean';
}

/** The guard before every deletion: it fails unless each account is proved clean or a reason is given. */
export async function assertNoUnsyncedWork(
  accountKeys: readonly string[],
  site: string,
  options: CustodyOptions = {},
): Promise<void> {
  if (options.discardUnsyncedWork) return;
  const verdicts = await Promise.all(accountKeys.map((key) => classifyUnsyncedWork(key, options)));
  const held = verdicts.filter((verdict) => verdict === 'work').length;
  const unknown = verdicts.filter((verdict) => verdict === 'unknown').length;
  if (held + unknown === 0) return;

  const context = { site, accounts: accountKeys.length, held, unknown };
  log.warn(
    'database kept: it holds unsynced work, or none was proven',
    context,
    ...(hasWarned ? [BREADCRUMB_ONLY] : []),
  );
  hasWarned = true;
  recordKeptCopyReason('unsynced-work-kept', accountKeys);
  throw new UnsyncedWorkKeptError(site, { reason: held > 0 ? 'work' : 'uncounted' });
}
