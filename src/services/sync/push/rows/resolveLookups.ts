// Finds out for rows that a change refers to whether this device or the organisation holds them. One question to the
// server serves every change that waits for the same row.

import { INACTIVE_AWARE_LOOKUP_TABLES } from '../../../../database/tables/navPropertyBindings';
import { logger } from '../../../../ground/logger/logger';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';
import { resolveColumnMap } from '../../pull/writes/columnMaps';
import { warnOnce } from '../refusals/warnOnce';
import { LookupCheckUnavailable } from './LookupCheckUnavailable';
import { type LookupReference, type LookupScope, type LookupVerdict, lookupKey } from './lookupScopes';
import { chunkIds, isInactiveStatecode, readServerRecords, recordEntries } from './readServerRecords';

/** Called for each row that the organisation holds and this device lacks. */
export type KeepServerRow = (table: string, id: string) => Promise<void>;

/**
 * What one call of `resolveLookups` hands to its helpers. The scope holds the verdicts and failure
 * counts that outlive the call.
 */
interface LookupCheck {
  scope: LookupScope;
  keep?: KeepServerRow;
  /** The check's number, for the failures that it counts. */
  number: number;
  /**
   * Asked again after reads: a stale check neither uses what it read locally nor counts its
   * failures.
   */
  isStale: () => boolean;
}

/**
 * From the third counted failure on, `keepsFailing` is true for a key; the warning comes at
 * exactly the third.
 */
const LASTING_FAILURES = 3;

const log = logger.child('Sync');
/**
 * Shared by all scopes, so a later check has a higher number whichever scope it belongs to.
 */
let checks = 0;

/** By key. A reference whose table this database doesn't have gets no verdict: nothing can be said against it. */
export async function resolveLookups(
  references: readonly LookupReference[],
  options: Omit<LookupCheck, 'number'>,
): Promise<Map<string, LookupVerdict | Promise<LookupVerdict>>> {
  const check: LookupCheck = { ...options, number: ++checks };
  const { verdicts } = check.scope;
  const found = new Map<string, LookupVerdict | Promise<LookupVerdict>>();
  const openByTable = new Map<string, LookupReference[]>();
  // A stored verdict may still be a running promise; it is handed on as it is, so the same row
  // isn't asked for twice.
  for (const reference of references) {
    const { table, key } = reference;
    const known = verdicts.get(key);
    if (known) found.set(key, known);
    else openByTable.set(table, [...(openByTable.get(table) ?? []), reference]);
  }
  const groups = [...openByTable];
  // The results stand in the order of `groups`, which the index below relies on. If one table's
  // read rejects, the whole call rejects before the server is asked anything.
  const presentKeys = await Promise.all(groups.map(([table, open]) => readPresentKeys(table, open, check)));
  for (const [index, [table, open]] of groups.entries()) {
    const present = presentKeys[index];
    if (!present) continue;
    const unknown = new Map<string, string>();
    for (const { key, id } of open) {
      // Another change may have asked meanwhile.
      const known = present.has(key) ? 'held' : verdicts.get(key);
      if (known) found.set(key, known);
      else unknown.set(key, id);
    }
    if (unknown.size === 0) continue;
    // Not awaited: the map is returned with promises in it, and the tables are asked side by side.
    // Two references with one key share a single entry in `unknown`, hence one id in the question.
    const answers = askOrganisation(table, unknown, check);
    for (const key of unknown.keys()) found.set(key, rememberVerdict(check.scope, key, answers));
  }
  return found;
}

export const keepsFailing = ({ failures }: LookupScope, key: string): boolean =>
  (failures.get(key)?.failures ?? 0) >= LASTING_FAILURES;

/** Has the keys of those of the table's rows that this database holds; null when it doesn't have the table. */
export async function readPresentKeys(
  table: string,
  references: readonly LookupReference[],
  check: Omit<LookupCheck, 'keep'>,
): Promise<ReadonlySet<string> | null> {
  const { scope, isStale } = check;
  try {
    if (!(await hasTable(scope, table))) return null;
    const held = await scope.readHeldKeys(references);
    if (isStale()) throw new LookupCheckUnavailable(table);
    return held;
  } catch (error) {
    // These two already say what happened and are not counted. Any other error counts against
    // every key of the group, since the read was for all of them.
    if (error instanceof SyncCancelledError || error instanceof LookupCheckUnavailable) throw error;
    if (isStale()) throw new LookupCheckUnavailable(table);
    const keys = references.map(({ key }) => key);
    countFailures(table, keys, 'local', check);
    throw new LookupCheckUnavailable(
      table,
      keys.some((key) => keepsFailing(scope, key)),
      true,
    );
  }
}

/**
 * Throws when the columns can't be read instead of answering false: false would leave the
 * references without a verdict, as if the table didn't exist.
 */
async function hasTable({ db, isOpenDatabase }: LookupScope, table: string): Promise<boolean> {
  if (isOpenDatabase) {
    const { outcome } = await resolveColumnMap(table);
    if (outcome === 'unavailable') throw new Error(`the columns of ${table} could not be read`);
    return outcome === 'resolved';
  }
  const tables = await db.executeSql("SELECT 1 FROM sqlite_master WHERE type = 'table' AND name = ?", [
    table,
  ]);
  return tables.length > 0;
}

async function askOrganisation(
  table: string,
  ids: ReadonlyMap<string, string>,
  check: LookupCheck,
): Promise<Map<string, LookupVerdict>> {
  const batches = chunkIds([...ids.values()]);
  const answers = await readServerRecords(table, ['statecode'], batches, '[sync] lookup check', true);
  // One failed batch fails the table's whole check. With 45 ids in batches of 20, 20 and 5, rows
  // of the lost batch would otherwise pass for absent.
  if (answers.includes(null)) {
    if (!check.isStale()) countFailures(table, [...ids.keys()], 'organization', check);
    throw new LookupCheckUnavailable(table);
  }
  // Every id starts as absent because the answers leave out rows that weren't found; only rows
  // that came back change that.
  const verdicts = new Map<string, LookupVerdict>([...ids.keys()].map((key) => [key, 'absent']));
  for (const [id, { statecode }] of answers.flatMap((answer) => recordEntries(answer ?? {}))) {
    const isInactive = INACTIVE_AWARE_LOOKUP_TABLES.has(table) && isInactiveStatecode(statecode);
    verdicts.set(lookupKey(table, id), isInactive ? 'inactive' : 'held');
  }
  // Each `keep` is awaited before the verdicts are returned, so nobody hears "held" before the row
  // has been handed over. If one rejects, `rememberVerdict` turns that into
  // `LookupCheckUnavailable`.
  for (const [key, verdict] of verdicts) {
    const id = ids.get(key);
    if (verdict === 'held' && id !== undefined) await check.keep?.(table, id);
  }
  return verdicts;
}

/** Keeps the running check for whoever asks meanwhile, and afterwards its verdict unless the row is held. */
function rememberVerdict(
  { verdicts }: LookupScope,
  key: string,
  answers: Promise<Map<string, LookupVerdict>>,
): Promise<LookupVerdict> {
  const verdict = answers.then(
    (byKey) => byKey.get(key) ?? 'absent',
    (error) => {
      if (error instanceof LookupCheckUnavailable) throw error;
      throw new LookupCheckUnavailable(key.slice(0, key.indexOf(':')));
    },
  );
  // Stored before anything is awaited, so a check that asks next finds the running promise.
  verdicts.set(key, verdict);
  // A held row's entry is deleted, so the next check looks in the database again. A failure is
  // deleted too and can be retried. The second handler only keeps this branch from rejecting
  // unhandled; callers still get the rejection from `verdict`.
  verdict.then(
    (found) => {
      if (found === 'held') verdicts.delete(key);
      else verdicts.set(key, found);
    },
    () => verdicts.delete(key),
  );
  return verdict;
}

/**
 * Counts overlapping checks once, by storing the latest number given out. If checks 4 and 5 both
 * run and 4 fails, `countedAt` becomes 5, so the failure of 5 is skipped and 6 is the next that
 * can count.
 */
function countFailures(
  table: string,
  keys: readonly string[],
  failedRead: 'local' | 'organization',
  { scope, number }: Pick<LookupCheck, 'scope' | 'number'>,
): void {
  for (const key of keys) {
    const known = scope.failures.get(key) ?? { failures: 0, countedAt: 0 };
    if (known.countedAt >= number) continue;
    const failures = known.failures + 1;
    scope.failures.set(key, { failures, countedAt: checks });
    if (failures !== LASTING_FAILURES) continue;
    warnOnce(
      log,
      `${scope.name} ${key} keeps failing`,
      '[sync] the check whether this organization holds a row a change refers to keeps failing; the change stays queued',
      { table, ...referencedId(table, key), failures, failedRead },
    );
  }
}

/** A person's id never goes into the log. */
export const referencedId = (table: string, key: string): { referencedId?: string } =>
  table === 'contact' ? {} : { referencedId: key.slice(table.length + 1) };
