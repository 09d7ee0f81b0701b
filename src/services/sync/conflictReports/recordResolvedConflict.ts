// Keeps what met in a conflict and which side won, so that the organisation can review it. The upload takes the entries
// after each sync; one that is too large for it is shortened, and the newest 500 are kept.

import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { getInstallationId } from '../../accounts/records/deviceIdentity';
import type { ValueEquals } from '../conflict/compareValues';
import type { PropertyConflict } from '../conflict/PropertyConflict';
import type { BeforeWriteCheck } from '../syncParts';
import { type SyncConflictItem, syncConflictRowFits } from './syncConflictRowFits';

/**
 * One property of a conflict, as it goes into the row's JSON text. `truncated` appears only where
 * at least one of the four values was cut.
 */
interface ConflictEntry {
  field: string;
  base: unknown;
  client: unknown;
  server: unknown;
  resolved: unknown;
  truncated?: true;
}

/** Lengths to which texts are cut, tried in this order. */
const CONFLICT_VALUE_CUTS: readonly number[] = [65_536, 16_384, 4_096, 1_024, 256];
const MAX_ENTRIES = 500;

const log = logger.child('syncConflictHistory');

/**
 * Drops the properties on which both sides agree, finds a text that fits the upload, then inserts
 * the row and trims the queue in one transaction. It writes nothing when no difference is left or
 * no cut makes the row small enough.
 */
export async function recordResolvedConflict(
  table: string,
  recordId: string,
  conflicts: readonly PropertyConflict[],
  equals: ValueEquals,
  beforeWrite?: BeforeWriteCheck,
): Promise<void> {
  const entries = conflicts
    .filter(({ propertyName, localValue, remoteValue }) => !equals(propertyName, localValue, remoteValue))
    .map(entryOf);
  if (entries.length === 0) return;
  const item: SyncConflictItem = {
    id: crypto.randomUUID(),
    table,
    recordId,
    detectedOn: new Date().toISOString(),
    conflicts: '',
    deviceId: await getInstallationId().catch(() => null),
  };
  // `item.conflicts` is still empty here. `fittingText` measures the item with each candidate text
  // put in its place, so the id, the record and the device count towards the size too.
  const text = fittingText(entries, item);
  if (text === null) {
    log.note('resolved sync conflict too large to upload — not kept', { fields: entries.length });
    return;
  }
  await databaseService.transaction(async (tx) => {
    // Runs inside the transaction and before the insert, so a check that throws keeps the row from
    // being written.
    beforeWrite?.();
    await tx.executeSql(
      `INSERT INTO sync_conflict_queue (id, tableName, recordId, detectedOn, conflicts, deviceId, attempts)
       VALUES (?, ?, ?, ?, ?, ?, 0)`,
      [item.id, table, recordId, item.detectedOn, text, item.deviceId],
    );
    // Rows with the same `detectedOn` are ordered by rowid, so the one inserted later outlives the
    // earlier.
    await tx.executeSql(
      `DELETE FROM sync_conflict_queue WHERE rowid NOT IN
         (SELECT rowid FROM sync_conflict_queue ORDER BY detectedOn DESC, rowid DESC LIMIT ${MAX_ENTRIES})`,
    );
  });
}

/**
 * JSON.stringify leaves out properties that are undefined; null keeps all four values present in
 * the text.
 */
const entryOf = (conflict: PropertyConflict): ConflictEntry => ({
  field: conflict.propertyName,
  base: conflict.baseValue ?? null,
  client: conflict.localValue ?? null,
  server: conflict.remoteValue ?? null,
  resolved: conflict.resolvedValue ?? null,
});

/**
 * Each round cuts the original entries again, not the result of the round before. Only strings get
 * shorter, so a huge object or array can fail at every limit and end in null.
 */
function fittingText(entries: readonly ConflictEntry[], item: SyncConflictItem): string | null {
  const whole = JSON.stringify(entries);
  if (syncConflictRowFits({ ...item, conflicts: whole })) return whole;
  for (const limit of CONFLICT_VALUE_CUTS) {
    const text = JSON.stringify(entries.map((entry) => shortened(entry, limit)));
    if (syncConflictRowFits({ ...item, conflicts: text })) return text;
  }
  return null;
}

function shortened(entry: ConflictEntry, limit: number): ConflictEntry {
  let isCut = false;
  const cut = (value: unknown) => {
    if (typeof value !== 'string' || value.length <= limit) return value;
    isCut = true;
    // With a limit of 65,536 and a text of 65,535 letters followed by an emoji, the last unit kept
    // would be half of the emoji, so the cut falls at 65,535.
    const last = value.charCodeAt(limit - 1);
    // The first half of a surrogate pair means nothing alone.
    return value.slice(0, last >= 0xd800 && last <= 0xdbff ? limit - 1 : limit);
  };
  const { field, base, client, server, resolved } = entry;
  const short = { field, base: cut(base), client: cut(client), server: cut(server), resolved: cut(resolved) };
  return isCut ? { ...short, truncated: true } : short;
}
