// Writes the rows that make one target of a learner, parents first, through the caller's transaction. Their ids follow
// from the target's: devices that make the same target make the same rows, and some of another's may be here already.
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { combineGuidsStrict, generateId, generateIdFromValue } from '../../ground/ids/ids';
import { addCareTeamParticipant } from '../learners/careTeams';
import { insertMissingRow, insertRow, type QueuedWriter, type RowFields } from '../queuedWrites';
import { originId } from '../sharedRows';
import { insertProposedLifecycleActivity } from './targetPhases';

export interface NewTarget {
  id: string;
  carePlanId: string;
  /** Id of the row that links care plan and target. */
  linkId: string;
  fields: RowFields;
  /** Rows of `kvtemr_goaltarget`, without their owner. */
  details: readonly RowFields[];
  providerIds: readonly string[];
  changedById: string;
  now: string;
}

export async function insertTarget(db: QueuedWriter, target: NewTarget): Promise<void> {
  const { id, now } = target;
  const careTeamId = generateIdFromValue(`${id}:care-team`.toLowerCase());
  await insertMissingRow(db, 'msemr_careteam', careTeamId, {}, now);
  await insertRow(
    db,
    'msemr_goal',
    id,
    { ...target.fields, kvtemr_lifecyclestatus: RAW_LIFECYCLE_STATUS.Proposed, kvt_careteam_id: careTeamId },
    now,
  );
  const link = { msemr_careplan_id: target.carePlanId, kvtemr_goal_id: id };
  await insertMissingRow(db, 'msemr_careplangoal', target.linkId, link, now);
  for (const detail of target.details) {
    const fields = { ...detail, kvtemr_goalid_id: id };
    await insertMissingRow(db, 'kvtemr_goaltarget', detailId(id, detail, target.details), fields, now);
  }
  const activityId = generateIdFromValue(`${id}:proposed`.toLowerCase());
  await insertProposedLifecycleActivity(db, id, now, target.changedById, activityId);
  const participants = new Map(target.providerIds.map((id) => [combineGuidsStrict(careTeamId, id), id]));
  for (const [participantId, providerId] of participants) {
    await addCareTeamParticipant(db, careTeamId, providerId, now, participantId);
  }
}

/** A measure's only row has the id under which every device would create it; of several, as of steps, the place tells. */
function detailId(targetId: string, detail: RowFields, all: readonly RowFields[]): string {
  const measureId = detail.kvtemr_measure_id;
  if (typeof measureId !== 'string') return generateId();
  const rows = all.filter((other) => other.kvtemr_measure_id === measureId);
  return rows.length === 1
    ? combineGuidsStrict(targetId, measureId)
    : originId([targetId, measureId, String(rows.indexOf(detail))]);
}
