// A device that was cut off after it had sent a sum brings the entries behind it later. Where the sum has been split into
// entries meanwhile, every one of those makes way for the entry that has its number: nothing counts twice.

import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { inTransaction } from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { splitEntryId } from './splitSum';
import { deleteEntry } from './undoObservation';

interface SameNumber {
  readonly id: string;
  readonly otherId: string;
  readonly summaryId: string;
  readonly sequence: number;
  readonly performerId: string | null;
}

/** To be called with entries that a sync has brought. The devices of whoever recorded the data clear up. */
export async function replaceSplitEntries(pulledIds: readonly string[]): Promise<void> {
  const pairs = await databaseService.executeSql<SameNumber>(
    `SELECT pulled.id, other.id AS otherId, o.id AS summaryId, pulled.kvt_sequence AS sequence,
       o.kvt_performer_id AS performerId
     FROM msemr_observationcomponent pulled
     JOIN msemr_observationcomponent other ON other.msemr_observation_id = pulled.msemr_observation_id
       AND other.kvt_sequence = pulled.kvt_sequence AND other.id <> pulled.id
     JOIN msemr_observation o ON o.id = pulled.msemr_observation_id
     WHERE pulled.id ${IN_ID_LIST}`,
    [idList(pulledIds)],
  );
  const replacedIds = pairs
    .filter(({ performerId }) => idsEqual(performerId, signedInUserId()))
    .flatMap(({ id, otherId, summaryId, sequence }) => {
      const splitId = splitEntryId(summaryId, sequence);
      return [id, otherId].filter((entryId) => idsEqual(entryId, splitId));
    });
  if (replacedIds.length === 0) return;
  await inTransaction(async (tx) => {
    for (const id of new Set(replacedIds)) await deleteEntry(tx, id);
  });
}
