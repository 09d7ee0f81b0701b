// Takes over the versions that the server gave to rows which were sent directly. Nothing is queued.
import { isConnectionGenerationStale } from '../../../../database/base/connectionGeneration';
import { quoteIdentifier } from '../../../../database/base/quoteIdentifier';
import { databaseService } from '../../../../database/databaseService';
import { SyncCancelledError } from '../../../../shared/calls/SyncCancelledError';

/** By record id: the version of a row that the server took; null when it named none. */
export type DirectPushDeliveryMap = Readonly<Record<string, string | null>>;

/** Throws `SyncCancelledError` once the connection of that generation is closing or gone. */
export async function stampRecordVersions(
  table: string,
  delivered: DirectPushDeliveryMap,
  generation: number = databaseService.connectionGeneration,
): Promise<void> {
  const versions = Object.entries(delivered).filter(([, version]) => version !== null);
  if (versions.length === 0) return;
  await databaseService.transaction(async (tx) => {
    for (const [id, version] of versions) {
      if (isConnectionGenerationStale(generation)) throw new SyncCancelledError();
      await tx.executeSql(`UPDATE ${quoteIdentifier(table)} SET version = ? WHERE id = ?`, [version, id]);
    }
  });
}
