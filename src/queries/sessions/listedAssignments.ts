// Remembers which sessions this run has listed, so that a session that is gone can be told from one that never was here.
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';

export class AssignmentNotFoundError extends Error {
  override readonly name = 'AssignmentNotFoundError';

  constructor(readonly assignmentId: string) {
    super(`Encounter assignment not found: ${assignmentId}`);
  }
}

const log = logger.child('listedAssignments');
const listedIds = new Set<string>();

export function rememberListedAssignments(rows: readonly { readonly id?: unknown }[]): void {
  if (!Array.isArray(rows)) return;
  for (const { id } of rows) if (typeof id === 'string') listedIds.add(id.toLowerCase());
}

/** "inactive": the server deactivated the session. Null when it is there, was never here, or can't be read. */
export async function probeAssignmentGone(assignmentId: string): Promise<'inactive' | 'removed' | null> {
  try {
    const [row] = await databaseService.executeSql<{ statecode: string | number | null }>(
      'SELECT statecode FROM kvt_encounterassignment WHERE id = ? LIMIT 1',
      [assignmentId],
    );
    if (!row) return listedIds.has(assignmentId.toLowerCase()) ? 'removed' : null;
    const isActive = row.statecode === null || String(row.statecode).toLowerCase() === 'active';
    return isActive ? null : 'inactive';
  } catch (error) {
    log.debug('could not look for a session', error);
    return null;
  }
}

registerStoreReset('serverRemovedAssignments', () => listedIds.clear());
