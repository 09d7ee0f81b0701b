// One record of any mirrored table, by its id.

import { quoteIdentifier } from '../database/base/quoteIdentifier';
import type { SqlRow } from '../database/base/types';
import { writeVersions } from '../database/base/writeVersions';
import { databaseService } from '../database/databaseService';
import { gatherCalls, isAdmitted, settleByGroup } from '../shared/calls/gatherCalls';

/** The row with every column. A failed read rejects: callers take null as "no longer there". */
export async function getRecordById(tableName: string, recordId: string): Promise<SqlRow | null> {
  const [row] = await databaseService.executeSql<SqlRow>(
    `SELECT * FROM ${quoteIdentifier(tableName)} WHERE id = ?`,
    [recordId],
  );
  return row ?? null;
}

interface NewVersion {
  tableName: string;
  recordId: string;
  version: string | null;
  guard?: () => void;
}

const giveVersion = gatherCalls<NewVersion, void>((calls) =>
  settleByGroup(
    calls,
    ({ tableName }) => tableName,
    async (tableName, members) => {
      await databaseService.transaction(async (tx) => {
        const admitted = members.filter((call) => isAdmitted(call, call.item.guard));
        const versions = admitted.map(({ item }) => [item.recordId, item.version] as const);
        if (versions.length > 0) await writeVersions(tx, tableName, versions);
      });
      for (const { resolve } of members) resolve();
    },
  ),
);

/** Takes over the version that the server gave; nothing is queued. The guard may still refuse it by throwing. */
export const updateRecordVersion = (
  tableName: string,
  recordId: string,
  version: string | null,
  guard?: () => void,
): Promise<void> => giveVersion({ tableName, recordId, version, guard });
