// The queued changes of an old copy, and which of them may be sent at all: only what provably is still the user's intent.

import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import type { PendingChange, SqlRow } from '../../../../database/base/types';
import type { OldCopyHandle } from '../../../../database/custody/oldCopySession';
import { parseDirtyFields } from '../../../../database/queue/mergePendingChange';
import { PUSH_TABLE_PRIORITY } from '../../../../database/tables/syncedTables';
import { isUsableEtag, normalizeEtag } from '../../../../shared/ids/entityTags';
import { columnClassOf } from '../../status/columnClasses';
import { SESSION_OBSERVATION_TABLES, SESSION_SHELL_TABLES } from '../order/pushTables';
import { brevanPushOrgId, rowVersionFromEtag } from '../platform/brevanPushRoute';
import type { OldCopyHoldReason } from './oldCopyRecords';

/** A queued change with its row in the copy; older copies lack the later columns of the queue. */
export interface OldCopyChange
  extends Pick<PendingChange, 'id' | 'tableName' | 'recordId' | 'operation'>,
    Partial<Pick<PendingChange, 'dirtyFields' | 'baseValues' | 'deletedFromSessionId'>> {
  /**
   * Null for a delete, and for any other change whose row is missing or can't be read.
   */
  row: SqlRow | null;
}

interface BaseVersion {
  /** The change knows what it was made from. */
  present: boolean;
  /**
   * Null with present set means that a base was recorded but gives no usable version.
   */
  version: string | null;
}

/**
 * For these tables a delete is always held, and a change without a base is never sent on the
 * strength of its dirty fields.
 */
const CLINICAL_TABLES: readonly string[] = [
  ...SESSION_OBSERVATION_TABLES,
  ...SESSION_SHELL_TABLES,
  'kvt_attestation',
];

export async function readOldCopyChanges(copy: OldCopyHandle): Promise<OldCopyChange[]> {
  const changes = await copy.db.executeSql<OldCopyChange>(
    'SELECT * FROM __pending_changes ORDER BY createdAt ASC',
  );
  // Promise.all keeps the queue's order, whichever row is read first.
  return Promise.all(
    changes.map(async (change) => ({
      ...change,
      row: change.operation === 'delete' ? null : await readOldCopyRow(copy, change),
    })),
  );
}

/** Null when the change may be tried. */
export function classifyOldCopyChange(change: OldCopyChange): OldCopyHoldReason | null {
  const { tableName: table, operation, row } = change;
  const isClinical = CLINICAL_TABLES.includes(table);
  const base = baseVersionOf(change);
  if (operation === 'delete') {
    if (isClinical) return 'clinical-delete';
    // A delete has no row to compare with, so its base must name a version.
    return base.version === null ? 'no-base' : null;
  }
  if (!row) return 'no-local-row';
  const version = versionOf(row);
  // An insert without a version may be tried; one that has a version goes through the same checks
  // as an update.
  if (version === null) return operation === 'insert' ? null : 'no-version';
  // With an organisation id for this route, the version must also convert to a row version.
  if (brevanPushOrgId() !== null && rowVersionFromEtag(version) === null) return 'no-version';
  // Base 5 and row 5 pass; base 5 and row 6 disagree. A base without a usable version disagrees
  // too, as the row's version is not null here.
  if (base.present) return base.version === version ? null : 'version-disagrees';
  const dirty = parseDirtyFields(change.dirtyFields ?? null);
  const isHarmless =
    table in PUSH_TABLE_PRIORITY &&
    !isClinical &&
    dirty !== null &&
    dirty.length > 0 &&
    dirty.every((column) => columnClassOf(column) === 'other');
  return isHarmless ? null : 'no-base-clinical';
}

/** The version that a server row or a row of the copy has from the server. */
export function versionOf(row: Readonly<Record<string, unknown>>): string | null {
  const versions = [row['@odata.etag'], row.version].map((value) =>
    typeof value === 'string' ? normalizeEtag(value) : null,
  );
  // The etag goes before the version column, which serves only when the etag is missing or
  // unusable.
  return versions.find(isUsableEtag) ?? null;
}

export function baseVersionOf({ baseValues }: OldCopyChange): BaseVersion {
  if (!baseValues) return { present: false, version: null };
  try {
    const base: unknown = JSON.parse(baseValues);
    // A base without a version key counts as none, which leaves the dirty fields to decide.
    if (typeof base !== 'object' || base === null || !('version' in base)) {
      return { present: false, version: null };
    }
    return { present: true, version: versionOf({ version: base.version }) };
  } catch {
    // Unreadable JSON still counts as a base, so the change is held and doesn't fall back to its
    // dirty fields.
    return { present: true, version: null };
  }
}

async function readOldCopyRow(
  { db }: OldCopyHandle,
  { tableName, recordId }: OldCopyChange,
): Promise<SqlRow | null> {
  // The name comes from the copy's queue and goes into the SQL text, so anything but word
  // characters is treated as a missing row.
  if (!/^\w+$/.test(tableName)) return null;
  try {
    const [row] = await db.executeSql<SqlRow>(
      `SELECT * FROM main.${quoteIdentifier(tableName)} WHERE id = ?`,
      [recordId],
    );
    return row ?? null;
  } catch {
    // A table that the copy lacks ends here as well; classifyOldCopyChange then answers
    // "no-local-row", and the other changes are still read.
    return null;
  }
}
