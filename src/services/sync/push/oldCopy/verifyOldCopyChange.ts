// Asks the server whether a change of an old copy still fits, and whether an earlier send of it has landed.

import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { isGuid } from '../../../../ground/ids/ids';
import { localFormEquals } from '../../conflict/localFormEquals';
import { fieldValue } from '../../conflict/rowFields';
import { isDeletedRow } from '../../pull/requests/fetchReferencedRows';
import { columnClassOf } from '../../status/columnClasses';
import { readServerRow } from '../rows/serverRows';
import { baseVersionOf, type OldCopyChange, versionOf } from './oldCopyChanges';
import type { OldCopyHoldReason } from './oldCopyRecords';

/** "landed": the server took it in an earlier pass. */
export type OldCopyVerdict = 'sendable' | 'landed' | OldCopyHoldReason;

/**
 * An update with a known base and no earlier send is sendable without a request. Everything else
 * reads the server row and is judged in order: has a delete or insert already landed, does the row
 * exist, does its version still match, and, for an update without a base, do the values agree.
 */
export async function verifyOldCopyChange(
  change: OldCopyChange,
  mayHaveLanded: boolean,
  signal: AbortSignal,
): Promise<OldCopyVerdict> {
  const { tableName: table, recordId, operation, row } = change;
  const base = baseVersionOf(change);
  const version = operation === 'delete' ? base.version : row && versionOf(row);
  const isUpdate = operation === 'update' && version !== null;
  if (isUpdate && base.present && !mayHaveLanded) return 'sendable';

  // Once an earlier send may have landed, a mismatch could be its own effect, so the specific
  // reason gives way to "outcome-unknown".
  const held = (reason: OldCopyHoldReason): OldCopyHoldReason => (mayHaveLanded ? 'outcome-unknown' : reason);
  if (!isGuid(recordId)) return held('unverifiable-id');
  const server = await readServerRow(table, recordId, signal);
  const isLive = server !== null && !isDeletedRow(server);
  if (mayHaveLanded && operation === 'delete' && !isLive) return 'landed';
  // Without a version there is nothing to compare. A missing server row lets the change go; a live
  // one counts as landed just for an insert that may have been sent before.
  if (version === null) {
    if (!server) return 'sendable';
    return mayHaveLanded && operation === 'insert' && isLive ? 'landed' : held('row-exists');
  }
  if (isUpdate && !base.present && !isLive) return held('no-server-row');
  if (!server) return held('no-server-row');
  // If the change carries version 5 and the server now has 6, it is held as "version-moved", or as
  // "outcome-unknown" after a possible earlier send. A row marked deleted is held the same way
  // even if its version matches.
  if (!isLive || versionOf(server) !== version) return held('version-moved');
  if (isUpdate && !base.present && !hasSameClinicalValues(change, server)) return 'no-base-clinical';
  return 'sendable';
}

function hasSameClinicalValues({ tableName, row }: OldCopyChange, server: ServerRecord): boolean {
  const equals = localFormEquals(tableName, new Map());
  // Columns of class "other" may differ without holding the change. One unequal value in another
  // column is enough for false, and a change without a row passes because there is nothing to
  // compare.
  return Object.entries(row ?? {}).every(
    ([column, value]) =>
      columnClassOf(column) === 'other' || equals(column, value, fieldValue(server, column)),
  );
}
