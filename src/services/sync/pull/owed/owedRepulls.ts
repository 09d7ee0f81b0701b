// The tables that the open account is owed a full re-pull of, and how long each that keeps failing must wait. A set
// that can't be read is never replaced; changes of the set are made one after another.

import { STORAGE_KEYS } from '../../../../config/storageKeys';
import type { OwedRepull } from '../../../../database/base/owedRepulls';
import { envKey } from '../../../../ground/environment/accountStorageNames';
import { logger } from '../../../../ground/logger/logger';
import { preferencesStorage } from '../../../../ground/storage/preferencesStorage';
import { createSerialQueue } from '../../../../shared/calls/createSerialQueue';
import { parseJson, parseJsonFields } from '../../../../shared/text/parseJson';
import { repairsStrandedConfig, STRANDED_CONFIG_COLUMNS } from '../../repair/strandedConfigRepair';

export interface RepullBackoff {
  attempts: number;
  /** Milliseconds since the epoch; null when the next sync may try again. */
  nextAttemptAt: number | null;
}

type Backoffs = Record<string, RepullBackoff>;

const ATTEMPTS_WITHOUT_DELAY = 2;
const FIRST_DELAY_MS = 30 * 60_000;
const LONGEST_DELAY_MS = 2 * 60 * 60_000;

const log = logger.child('Sync');
const changeInOrder = createSerialQueue();

const owedKey = () => envKey(STORAGE_KEYS.PENDING_FULL_REPULL_TABLES);
const backoffKey = () => envKey(STORAGE_KEYS.PENDING_FULL_REPULL_BACKOFF);

// --- The owed set -------------------------------------------------------------------------------

/** From the copy of the preferences in memory. */
export function owedRepulls(): OwedRepull[] {
  return parseOwed(preferencesStorage.getString(owedKey()));
}

/** From storage itself; null when it can't be read. */
export async function loadOwedRepulls(): Promise<OwedRepull[] | null> {
  try {
    return parseOwed(await preferencesStorage.earlyGetString(owedKey()));
  } catch (error) {
    log.warn('[sync] full re-pull: reading the owed set from storage failed', error);
    return null;
  }
}

/** A table that is owed already takes the new entry. */
export function oweFullRepull(entries: readonly OwedRepull[]): Promise<void> {
  return changeInOrder(() => owe(entries, () => true));
}

export function oweFullRepullIfNotOwed(entries: readonly OwedRepull[]): Promise<void> {
  return changeInOrder(() =>
    owe(entries, ({ table }, owed) => !owed.some((present) => present.table === table)),
  );
}

export function clearOwedRepull(table: string): Promise<void> {
  return changeInOrder(async () => {
    await forgetBackoffs([table]);
    const owed = await loadOwedRepulls();
    if (owed?.some((entry) => entry.table === table)) {
      await storeOwed(owed.filter((entry) => entry.table !== table));
    }
  });
}

async function owe(
  entries: readonly OwedRepull[],
  isWanted: (entry: OwedRepull, owed: readonly OwedRepull[]) => boolean,
): Promise<void> {
  if (entries.length === 0) return;
  const owed = await loadOwedRepulls();
  if (!owed) {
    log.note('[sync] full re-pull: not owing a table while the owed set is unreadable');
    return;
  }
  const added = entries.filter((entry) => isWanted(entry, owed));
  if (added.length === 0) return;
  await forgetBackoffs(added.map(({ table }) => table));
  const byTable = new Map(owed.map((entry) => [entry.table, entry]));
  for (const entry of added) byTable.set(entry.table, joined(entry, byTable.get(entry.table)));
  await storeOwed([...byTable.values()]);
}

/**
 * Who doesn't ask for the repair of stranded configuration neither orders one nor takes back one that is owed. A table that is
 * owed for its rows stays so: they bring the column too, and an entry that awaits a column says that all rows are here.
 */
function joined(entry: OwedRepull, present: OwedRepull | undefined): OwedRepull {
  const awaitedColumn = present?.awaitedColumn === null ? null : entry.awaitedColumn;
  const repairsConfig = entry.repairsConfig ?? (present !== undefined && repairsStrandedConfig(present));
  const owed = { ...entry, awaitedColumn };
  return entry.table in STRANDED_CONFIG_COLUMNS ? { ...owed, repairsConfig } : owed;
}

async function storeOwed(owed: readonly OwedRepull[]): Promise<void> {
  try {
    await preferencesStorage.setObjectAsync(owedKey(), owed);
  } catch (error) {
    log.warn('[sync] full re-pull: storing the owed set failed', error);
  }
}

/** Earlier versions stored bare table names. */
function parseOwed(stored: string | null | undefined): OwedRepull[] {
  const list = parseJson(stored);
  if (!Array.isArray(list)) return [];
  return list.flatMap((item: unknown) => {
    if (typeof item === 'string') return [{ table: item, awaitedColumn: null }];
    const { table, awaitedColumn, repairsConfig } = (item ?? {}) as Partial<OwedRepull>;
    if (typeof table !== 'string') return [];
    return [
      {
        table,
        awaitedColumn: typeof awaitedColumn === 'string' ? awaitedColumn : null,
        ...(typeof repairsConfig === 'boolean' && { repairsConfig }),
      },
    ];
  });
}

// --- The back-off -------------------------------------------------------------------------------

function repullBackoffDelay(attempts: number): number {
  if (attempts <= ATTEMPTS_WITHOUT_DELAY) return 0;
  return Math.min(FIRST_DELAY_MS * 2 ** (attempts - ATTEMPTS_WITHOUT_DELAY - 1), LONGEST_DELAY_MS);
}

export function isRepullDue(table: string, now: number): boolean {
  const backoff = parseBackoffs(preferencesStorage.getString(backoffKey()))[table];
  if (!backoff || backoff.nextAttemptAt === null || now >= backoff.nextAttemptAt) return true;
  // A clock that was set back must not hold the table longer than its delay.
  return backoff.nextAttemptAt - now > repullBackoffDelay(backoff.attempts);
}

export function recordRepullAttempt(table: string, now: number): Promise<RepullBackoff> {
  return changeInOrder(async () => {
    const backoffs = (await loadBackoffs()) ?? parseBackoffs(preferencesStorage.getString(backoffKey()));
    const attempts = (backoffs[table]?.attempts ?? 0) + 1;
    const delay = repullBackoffDelay(attempts);
    const backoff = { attempts, nextAttemptAt: delay > 0 ? now + delay : null };
    await storeBackoffs({ ...backoffs, [table]: backoff });
    return backoff;
  });
}

/** Counts an attempt, and says for the log what follows from it. */
export async function owedRepullStatusText(table: string): Promise<string> {
  const { attempts } = await recordRepullAttempt(table, Date.now());
  const minutes = Math.round(repullBackoffDelay(attempts) / 60_000);
  const next = minutes > 0 ? `not retrying for ${minutes}min` : 'retrying next cycle';
  return `still owed after ${attempts} attempt(s), ${next}`;
}

async function forgetBackoffs(tables: readonly string[]): Promise<void> {
  const backoffs = await loadBackoffs();
  if (!backoffs) return;
  await storeBackoffs(
    Object.fromEntries(Object.entries(backoffs).filter(([table]) => !tables.includes(table))),
  );
}

async function loadBackoffs(): Promise<Backoffs | null> {
  try {
    return parseBackoffs(await preferencesStorage.earlyGetString(backoffKey()));
  } catch (error) {
    log.warn('[sync] full re-pull: reading the backoff from storage failed', error);
    return null;
  }
}

async function storeBackoffs(backoffs: Backoffs): Promise<void> {
  const text = JSON.stringify(backoffs);
  if (text === (preferencesStorage.getString(backoffKey()) ?? '{}')) return;
  try {
    await preferencesStorage.setStringAsync(backoffKey(), text);
  } catch (error) {
    log.warn('[sync] full re-pull: storing the backoff failed', error);
  }
}

function parseBackoffs(stored: string | null | undefined): Backoffs {
  return Object.fromEntries(
    Object.entries(parseJsonFields(stored) ?? {}).flatMap(([table, value]) => {
      if (typeof value !== 'object' || value === null) return [];
      const { attempts, nextAttemptAt } = value as Partial<RepullBackoff>;
      const isCount = Number.isInteger(attempts) && Number(attempts) > 0;
      const backoff: RepullBackoff = {
        attempts: isCount ? Number(attempts) : 0,
        nextAttemptAt: typeof nextAttemptAt === 'number' ? nextAttemptAt : null,
      };
      return [[table, backoff]];
    }),
  );
}
