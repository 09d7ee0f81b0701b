// One change of a stored observation: read, rewritten and queued in one transaction, so that no other change is lost.
// Only the named columns count as changed; the row before goes along for a merge with the server's copy.
import type { DbValue } from '../../host/contract';
import type { SqlRow, SqlTransaction } from '../database/base/types';
import { changeAndSend, updateFields } from './queuedWrites';

type Fields = Record<string, DbValue>;
type Change = (stored: SqlRow, tx: SqlTransaction) => Fields | null | Promise<Fields | null>;

/** False when there is no such observation or the change is null. */
export function changeObservation(observationId: string, change: Change): Promise<boolean> {
  return changeAndSend(async (tx) => {
    const [stored] = await tx.executeSql<SqlRow>('SELECT * FROM msemr_observation WHERE id = ?', [
      observationId,
    ]);
    const fields = stored ? await change(stored, tx) : null;
    if (!fields) return false;
    return updateFields(tx, 'msemr_observation', observationId, fields);
  });
}
