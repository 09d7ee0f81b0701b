// The server refuses an observation whose performer is blank. Those that still wait to be sent get the signed-in
// practitioner.

import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { signedInUserId } from '../../../queries/signedInUser';
import type { BeforeWriteCheck } from '../syncParts';

/** A missing performer is not a blank one. */
const BLANK_PERFORMER = "TRIM(kvt_performer_id) = ''";
const QUEUED_INSERT = "tableName = 'msemr_observation' AND operation = 'insert'";
const STAMPED_ROWS = `${BLANK_PERFORMER} AND id IN (SELECT recordId FROM __pending_changes WHERE ${QUEUED_INSERT})`;

const log = logger.child('Sync');

/** Gives the number of observations that got a performer. */
export async function stampBlankPerformer(
  practitionerId: string | null = signedInUserId(),
  beforeWrite?: BeforeWriteCheck,
): Promise<number> {
  const rows = await databaseService.executeSql(`SELECT id FROM "msemr_observation" WHERE ${STAMPED_ROWS}`);
  const performer = practitionerId?.trim();
  if (rows.length === 0 || !performer) return 0;
  let stamped = 0;
  await databaseService.transaction(async (tx) => {
    beforeWrite?.();
    await tx.executeSql(
      `UPDATE __pending_changes SET attempts = 0
       WHERE ${QUEUED_INSERT} AND recordId IN (SELECT id FROM "msemr_observation" WHERE ${BLANK_PERFORMER})`,
    );
    await tx.executeSql(`UPDATE "msemr_observation" SET "kvt_performer_id" = ? WHERE ${STAMPED_ROWS}`, [
      performer,
    ]);
    const [changes] = await tx.executeSql<{ n: number }>('SELECT changes() AS n');
    stamped = changes?.n ?? 0;
  });
  if (stamped > 0) {
    log.warn(
      `[sync] stamped the signed-in practitioner on ${stamped} queued observation insert(s) with a blank performer`,
    );
  }
  return stamped;
}
