/*
 * Reports one push request twice: as a log line with the column names, and as a record for the
 * data trace with the fields that matter. For a PATCH the record is narrowed to the dirty columns.
 */
import { dataTrace } from '../../../ground/logger/dataTrace';
import { isLevelLogged, logger } from '../../../ground/logger/logger';
import type { PushMethod } from './rows/cleanRecordForPush';
import { pushedColumnOf } from './rows/pushedColumnOf';
import type { RowAttempt } from './rows/RowAttempt';
import { dirtyColumnsOf } from './rows/rowChanges';

type Row = Record<string, unknown>;

const log = logger.child('Sync');

/** Tells which fields a push sends, never what they hold. */
export function tracePush({ change }: RowAttempt, method: PushMethod, body: Row): void {
  const { tableName: table, recordId } = change;
  const names = Object.keys(body);
  if (isLevelLogged('info'))
    log.info(`${method} ${table}/${recordId} (${names.length} cols: ${names.join(', ')})`);
  // Null means no narrowing: every non-null field of the body is then traced.
  const dirty = method === 'PATCH' ? dirtyColumnsOf(change.dirtyFields) : null;
  const fields: Row = {};
  for (const name of names) {
    // A name in the body can differ from the local column, so it is mapped back before the dirty
    // set is asked.
    if (body[name] !== null && (!dirty || isTraced(dirty, pushedColumnOf(table, name).name)))
      fields[name] = body[name];
  }
  dataTrace.captureRecord('push', { table, recordId, op: method, fields });
}

const isTraced = (dirty: ReadonlySet<string>, column: string): boolean =>
  dirty.has(column) || column === 'version' || column === 'id';
