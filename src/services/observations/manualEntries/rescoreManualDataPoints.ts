// Somebody may have corrected the same data point on two devices. A sync leaves the trials of both; the score follows them on
// the devices of whoever entered it.
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { inTransaction, updateFields } from '../../../queries/queuedWrites';
import { dataPointTypeOf } from '../../../queries/targets/historyItem';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { measureKindOfForm } from '../../../shared/measures/MEASURES';
import { settingsOfObservation } from '../../../shared/measures/settingsOfObservation';
import { summaryOfDataPoint } from './dataPointValues';
import { loadDataPoint } from './loadDataPoint';
import { loadRecordableTarget } from './loadRecordableTarget';
import { entryPlaceId } from './writeDataPointEntries';

/**
 * The fields are the column aliases of the query below. The code is lower-cased there already; the
 * category is not, and loadRecordableTarget does that itself.
 */
interface Observation {
  readonly id: string;
  readonly targetId: string;
  readonly codeId: string;
  readonly categoryId: string | null;
}

/** Other programs may store fewer trials than they have scored: only what has rows of this one is scored anew. */
export async function rescoreManualDataPoints(
  observationIds: ReadonlySet<string>,
  userId: string,
): Promise<void> {
  // Takes data from outside a session, entered by this user. Ids are compared without regard to
  // capitals. A total entered without trials, such as a bare 85%, has no component rows and drops
  // out here: scoring it from an empty list would lose it.
  const observations = await databaseService.executeSql<Observation>(
    `SELECT o.id, o.kvt_target_id AS targetId, lower(o.msemr_code_id) AS codeId, o.kvt_category_id AS categoryId
     FROM msemr_observation o
     WHERE o.id ${IN_ID_LIST} AND COALESCE(o.kvt_encounterservice_id, '') = '' AND o.kvt_target_id IS NOT NULL
       AND lower(o.kvt_performer_id) = lower(?)
       AND EXISTS (SELECT 1 FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id)`,
    [idList(observationIds), userId],
  );
  // One at a time, each in a transaction of its own. A failure rejects and leaves the remaining
  // ones unscored.
  for (const observation of observations) {
    if (await hasOwnEntries(observation.id)) await rescore(observation);
  }
}

/**
 * Builds the ids that places 1 to n would have for the n rows found and looks for any match. One
 * is enough, so a list that mixes rows of both kinds counts as own.
 */
async function hasOwnEntries(observationId: string): Promise<boolean> {
  const entries = await databaseService.executeSql<{ id: string }>(
    'SELECT id FROM msemr_observationcomponent WHERE msemr_observation_id = ?',
    [observationId],
  );
  const placeIds = entries.map((_entry, index) => entryPlaceId(observationId, index + 1));
  return entries.some(({ id }) => placeIds.some((placeId) => idsEqual(placeId, id)));
}

/**
 * Does nothing for a code without a form of measure or for a target that is gone.
 */
async function rescore({ id, targetId, codeId, categoryId }: Observation): Promise<void> {
  const form = dataPointTypeOf(codeId);
  const recordable = form && (await loadRecordableTarget(targetId, form, categoryId));
  if (!recordable) return;
  // Measure and rate period come from the stored code, not from the target: the target may have
  // been set to another period since, and the new score has to fit the code that stays on the row.
  const settings = settingsOfObservation(codeId);
  const measured = {
    formOfMeasureDetail: measureKindOfForm(form, settings),
    ratePeriod: settings.ratePeriod ?? 'perMinute',
  };
  await inTransaction(async (tx) => {
    const dataPoint = await loadDataPoint(id, recordable.target);
    // It may have been deleted since the query.
    if (!dataPoint) return;
    const score = summaryOfDataPoint(measured, dataPoint);
    const [stored] = await tx.executeSql<SqlRow>('SELECT * FROM msemr_observation WHERE id = ?', [id]);
    // Compared as numbers, with null taken as 0, so '3' and 3 are the same and an unchanged score
    // queues nothing. If 1 of 2 has become 2 of 3, numerator and denominator are written.
    const changed = Object.entries(score).filter(
      ([column, value]) => Number(stored?.[column] ?? 0) !== Number(value ?? 0),
    );
    if (changed.length > 0) await updateFields(tx, 'msemr_observation', id, Object.fromEntries(changed));
  });
}
