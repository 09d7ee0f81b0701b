// Overwrites columns of a session that only the server changed. Whatever this device still has to push stays.

import { databaseService } from '../../../database/databaseService';
import type { RecordFields } from '../../../database/queue/recordedWrites';
import { buildColumnCoercers } from '../../../database/tables/columnCoercers';
import { logger } from '../../../ground/logger/logger';
import {
  updateEncounterAssignmentLocalOnly,
  updateEncounterLocalOnly,
} from '../../../queries/sessions/sessions';
import { SyncCancelledError } from '../../../shared/calls/SyncCancelledError';
import { isDirty, readDirtyColumnsNow } from './localSessionRows';
import { type ComparedField, ENCOUNTERS, SESSIONS, type ServerRow } from './validationFields';

/** The columns of one local row that differ from the server's. */
export interface StaleRow {
  readonly id: string;
  readonly server: ServerRow;
  /**
   * When empty, the row is neither checked for unpushed changes nor written.
   */
  readonly fields: readonly ComparedField[];
}

export interface Convergence {
  /**
   * False with nothing pending means that the write failed.
   */
  readonly applied: boolean;
  /** A column has been changed here and waits to be pushed. */
  readonly pendingLocal: boolean;
}

const log = logger.child('OnlineValidationStatusService');

/**
 * Writes both rows in one transaction, so a session never ends up with only its assignment or only
 * its encounter brought up to date.
 */
export async function convergeStaleLocalRow(
  session: StaleRow,
  encounter: StaleRow | null,
  checkGeneration: () => void,
): Promise<Convergence> {
  let pendingLocal = false;
  try {
    await databaseService.transaction(async (tx) => {
      // Checked inside the transaction because time may pass before it begins, and again below
      // after the dirty columns are read.
      checkGeneration();
      // Read afresh, since an edit may have been queued after the caller's comparison. One such
      // column in either row leaves both untouched.
      pendingLocal =
        (await hasDirtyField(SESSIONS, session)) ||
        (encounter !== null && (await hasDirtyField(ENCOUNTERS, encounter)));
      if (pendingLocal) return;
      checkGeneration();
      if (session.fields.length > 0) {
        await updateEncounterAssignmentLocalOnly(session.id, localValues(SESSIONS, session), tx);
      }
      if (encounter && encounter.fields.length > 0) {
        await updateEncounterLocalOnly(encounter.id, localValues(ENCOUNTERS, encounter), tx);
      }
    });
  } catch (error) {
    // Cancellation goes on to the caller, whose work must end too. Other failures leave the
    // session unequal, so it is skipped for now.
    if (error instanceof SyncCancelledError) throw error;
    log.note('[OVSS] converge of stale local row failed — keeping the equality skip this tick', error);
    return { applied: false, pendingLocal: false };
  }
  if (pendingLocal) return { applied: false, pendingLocal };
  const fields = [...session.fields, ...(encounter?.fields ?? [])].map(({ column }) => column);
  log.note('[OVSS] converged stale local row onto the live server row', { fields });
  return { applied: true, pendingLocal };
}

async function hasDirtyField(table: string, { id, fields }: StaleRow): Promise<boolean> {
  // Saves a query for a row that already agrees with the server.
  if (fields.length === 0) return false;
  const dirty = await readDirtyColumnsNow(table, id);
  return fields.some(({ column }) => isDirty(dirty, id, column));
}

/** The server's values as this device stores them. */
export function localValues(
  table: string,
  { server, fields }: Pick<StaleRow, 'server' | 'fields'>,
): RecordFields {
  const columns = fields.map(({ column }) => column);
  // Built in the order of the fields, as the values below are matched to their coercers by index.
  // Reordering or filtering one list alone would convert values by another column's rule.
  const coercers = buildColumnCoercers(table, columns);
  return Object.fromEntries(
    fields.map(({ field, column }, index) => [column, coercers[index]?.(server[field] ?? null) ?? null]),
  );
}
