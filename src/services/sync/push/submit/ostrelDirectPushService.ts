// Delivers the rows of one table to the server at once, for a submit that can't wait for the next sync. It tells which rows
// the server took, with their new versions; the caller stamps these.
import { databaseService } from '../../../../database/databaseService';
import { type DirectPushRequest, pushDirectly } from './DirectPush';
import type { DirectPushDeliveryMap } from './stampRecordVersions';

type SendRecords = (
  table: string,
  entityLogicalName: string,
  ids: readonly string[],
  /** Sends only the rows with a queued change; without it, all of them, and the queue stays as it is. */
  claims: boolean,
  generation?: number,
) => Promise<DirectPushDeliveryMap>;

const sendRecords =
  (operation: DirectPushRequest['operation']): SendRecords =>
  (table, entityLogicalName, ids, claims, generation = databaseService.connectionGeneration) =>
    pushDirectly({ table, entityLogicalName, ids, claims, generation, operation });

export const ostrelDirectPushService = {
  /** For rows that the server knows. */
  updateRecords: sendRecords('update'),
  /** For rows that may be new to the server. */
  upsertRecords: sendRecords('upsert'),
};
