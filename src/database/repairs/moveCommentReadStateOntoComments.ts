// Who had read a comment once stood in a table of this device. The marks move into the comments themselves, where
// every device sees them; a comment of a submitted session can't change any more and gets receipts instead.

import { logger } from '../../ground/logger/logger';
import { markSeenBy } from '../../shared/observations/observationNotes';
import { selectRows, tableExists } from '../base/schemaProbes';
import type { ResultSetConnection } from '../base/types';
import { recordCommentDeviceReceipts } from '../queue/commentDeviceReceipts';
import { enqueueRepairedObservationUpdate } from '../queue/enqueueRepairedObservationUpdate';
import { createSubmittedSessionObservationCheck } from './observationRepairs';

const ACKNOWLEDGMENTS = '__bt_comment_acknowledgments';
const REPAIR_TAG = 'seen-marker-28';

export async function moveCommentReadStateOntoComments(
  connection: ResultSetConnection,
): Promise<{ observations: number }> {
  // The table itself shows that the move is still owed. It is dropped at the end, so a later run
  // finds none and returns zero here.
  if (!(await tableExists(connection, ACKNOWLEDGMENTS))) return { observations: 0 };
  const readers = await readersByObservation(connection);
  const isSubmitted = await createSubmittedSessionObservationCheck(connection);
  let observations = 0;
  for (const [observationId, userIds] of readers) {
    const [row] = await selectRows<{ text: string | null }>(
      connection,
      'SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE id = ?',
      [observationId],
    );
    // The observation is no longer stored, so its marks have nowhere to go. They vanish with the
    // table and aren't counted.
    if (!row) continue;
    if (await isSubmitted(observationId)) {
      const seenBy = new Map(userIds.map((userId) => [userId, null]));
      // The stored text is only handed over here, not rewritten, and this branch queues no update
      // for it.
      await recordCommentDeviceReceipts(connection, observationId, seenBy, row.text);
      observations += 1;
    } else if (await markComment(connection, observationId, row.text, userIds)) {
      observations += 1;
    }
  }
  // Dropped only after the loop: if a step throws before this, the table stays and the next run
  // starts over. Comments whose new text was already stored then come out of markComment unchanged
  // and aren't queued again.
  await connection.executeSql(`DROP TABLE IF EXISTS ${ACKNOWLEDGMENTS}`, []);
  logger
    .child('btCommentSeenMigration')
    .info('bt-comment read state moved onto the comments themselves', { observations });
  return { observations };
}

/**
 * Groups the pairs by observation, so that each comment is rewritten once for all its readers.
 * Pairs with a null or empty id are left out.
 */
async function readersByObservation(connection: ResultSetConnection): Promise<Map<string, string[]>> {
  const pairs = await selectRows<{ userId: string; observationId: string }>(
    connection,
    `SELECT DISTINCT userId, observationId FROM ${ACKNOWLEDGMENTS}
     WHERE COALESCE(userId, '') <> '' AND COALESCE(observationId, '') <> ''`,
  );
  const readers = new Map<string, string[]>();
  for (const { userId, observationId } of pairs) {
    const known = readers.get(observationId);
    if (known) known.push(userId);
    else readers.set(observationId, [userId]);
  }
  return readers;
}

/** Whether the comment changed. */
async function markComment(
  connection: ResultSetConnection,
  observationId: string,
  storedText: string | null,
  userIds: readonly string[],
): Promise<boolean> {
  // Each mark goes onto the text that the reader before has left. When markSeenBy gives nothing,
  // the text so far is kept, so the marks of the others aren't lost. A null text read by u1 and u2
  // ends as two lines, "[seen-by:u1]" and "[seen-by:u2]".
  const marked = userIds.reduce<string | null>(
    (text, userId) => markSeenBy(text, userId) ?? text,
    storedText,
  );
  // Unchanged text returns before anything is queued, so a comment that already carries its marks
  // causes no upload.
  if (marked === null || marked === storedText) return false;
  // Queued first: should the run end between the two, the next one finds the comment still to mark.
  await enqueueRepairedObservationUpdate(connection, observationId, REPAIR_TAG, { readText: storedText });
  await connection.executeSql('UPDATE msemr_observation SET kvtemr_valuetext = ? WHERE id = ?', [
    marked,
    observationId,
  ]);
  return true;
}
