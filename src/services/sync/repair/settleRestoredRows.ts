// A data folder may come from a backup, and an old computer may be opened once more: its queue then holds new rows that
// another copy of the database has sent long ago. Sent again, they would take back what was corrected or deleted since.

import type { PendingChange } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { getRecordById } from '../../../queries/records';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { isUsableEtag } from '../../../shared/ids/entityTags';
import { isFirstNarrative } from '../conflict/sessionNarrative';
import { getColumnMap, getColumnTypes } from '../pull/writes/columnMaps';
import type { PushContext } from '../push/PushContext';
import {
  GONE_ON_SERVER,
  NO_SERVER_COPY,
  readRefusedCopy,
  removeGoneRow,
  removeUnchangedRow,
  writeServerCopy,
} from '../push/refusals/serverCopies';

/** Most other ids follow from what the row is: another device may have made the same one. */
const RANDOM_ID = /^.{14}4.{4}[89ab]/i;
const ASKED_ROWS = 8;
/** Work that waits to be sent isn't held up for long by a question that hardly ever finds something. */
const QUESTION_MS = 5_000;

const log = logger.child('Sync');
let settled: { generation: number; end: Promise<void> } | null = null;

/** Once for each connection, before its first push. Only a cancellation rejects. */
export function settleRestoredRows(context: PushContext): Promise<void> {
  const { generation } = context;
  if (settled?.generation !== generation) {
    const end = settle(context).catch((error: unknown) => {
      settled = null;
      if (error instanceof SyncCancelledError) throw error;
      log.note('[sync] could not ask for the new rows that wait since the start', error);
    });
    settled = { generation, end };
  }
  return settled.end;
}

async function settle(context: PushContext): Promise<void> {
  const waiting = await databaseService.getUnsentSinceOpening();
  const asked = waiting.filter(({ recordId }) => RANDOM_ID.test(recordId)).slice(0, ASKED_ROWS);
  const signal = AbortSignal.any([context.signal, AbortSignal.timeout(QUESTION_MS)]);
  const copies = await Promise.all(asked.map((change) => readCopy(change, signal)));
  const known = copies.filter((copy) => copy !== null);
  // An id may look random without being so. Another copy has sent them all.
  if (known.length <= asked.length / 2) return;
  log.note(`[sync] another copy of this database has sent some of its ${waiting.length} new rows`);
  await Promise.all(waiting.map((change) => takeCopy(change, context)));
}

/** Null when the server doesn't have the row, or when its push asks for it in any case. */
async function readCopy({ tableName, recordId }: PendingChange, signal: AbortSignal) {
  const row = await getRecordById(tableName, recordId);
  if (!row || isUsableEtag(row.version) || isFirstNarrative(tableName, row)) return null;
  const copy = await readRefusedCopy(tableName, recordId, signal);
  return copy === NO_SERVER_COPY ? null : copy;
}

async function takeCopy(change: PendingChange, { signal, beforeWrite }: PushContext): Promise<void> {
  const { tableName: table, recordId } = change;
  const copy = await readCopy(change, signal);
  if (copy === null) return;
  const columnMap = await getColumnMap(table);
  await databaseService.transaction(async (tx) => {
    beforeWrite();
    if (!(await removeUnchangedRow(tx, change))) return;
    if (copy === GONE_ON_SERVER) await removeGoneRow(tx, table, recordId);
    else await writeServerCopy(tx, table, recordId, copy, columnMap, getColumnTypes(table));
  });
}
