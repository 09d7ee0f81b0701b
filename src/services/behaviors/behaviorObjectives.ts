// What is measured of a behaviour: its objectives, each with one form of measure and a care team of its own.
import { BEHAVIOR_FOM_ABC_OBSERVATION_ID } from '../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
  GOALTARGET_MEASURE_MAXIMUM_DURATION,
  GOALTARGET_MEASURE_MAXIMUM_RATE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
} from '../../config/measures';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { OBJECTIVE_PLACE_SQL, objectiveFomCodeSql } from '../../queries/carePlan/objectives';
import { TARGET_PROVIDER_COUNT_SQL, targetDetailSql } from '../../queries/clinicalSql';
import { listCareTeamPractitionerIdsForCarePlan } from '../../queries/learners/careTeams';
import { changeAndSend, type QueuedWriter } from '../../queries/queuedWrites';
import { ratePeriodCode } from '../../queries/sessions/sessionTargets';
import { originId, sharedRows } from '../../queries/sharedRows';
import { requireLoggedInUserId } from '../../queries/signedInUser';
import { insertTarget } from '../../queries/targets/insertTarget';
import { requireBehavior } from '../../queries/targets/requireTarget';
import { idsEqual } from '../../shared/ids/idsEqual';
import { FORMS } from '../../shared/measures/MEASURES';
import type { FormOfMeasure, MeasureForm } from '../../shared/measures/Measure';
import { isTrueLike } from '../../shared/text/lenientBoolean';

/**
 * What createBehaviorObjective needs beside a writer. User, time and care team are handed in, so
 * that function looks none of them up itself.
 */
export interface NewBehaviorObjective {
  /** The behaviour's care plan. */
  readonly behaviorId: string;
  readonly name: string;
  /** Its form of measure. */
  readonly fomId: string;
  /**
   * The practitioners written along with the objective; ensureBehaviorObjective passes the care
   * team of the behaviour's care plan.
   */
  readonly providerIds: readonly string[];
  readonly changedById: string;
  readonly now: string;
  /**
   * Called only when the id derived from behaviour and measure is taken already.
   */
  readonly generateIdFn: () => string;
}

/**
 * The answer of getBehaviorGoalDetail. A form of measure that can't be found reads as 'count',
 * while a missing name or instruction reads as an empty string.
 */
export interface BehaviorGoalDetail {
  readonly goalName: string;
  readonly patientName: string;
  readonly behaviorName: string;
  readonly categoryName: string;
  readonly lifecycleStatus: string;
  readonly achievementStatusId: string | null;
  readonly careTeamId: string | null;
  readonly highPriority: boolean;
  readonly instructions: string;
  readonly formOfMeasure: MeasureForm;
  readonly durationType: number | null;
  /** Seconds. */
  readonly maximumDuration: number | null;
  readonly maximumCount: number | null;
  readonly maximumRate: number | null;
  /** 0 per minute, 1 per hour. */
  readonly ratePeriod: number | null;
  /** Seconds. */
  readonly observationPeriod: number | null;
  readonly consecutiveWeeks: number | null;
  /** The rate is taken over the whole session. */
  readonly isSessionDuration: boolean;
  readonly providerCount: number;
}

/**
 * Names come trimmed but in their stored letter case, and blank ones are left out. Whoever
 * compares them without regard to case has to lower both sides, as hasObjectiveNamed does. Inside
 * a transaction, pass it as the second argument, so that its own inserts are seen.
 */
export async function listBehaviorObjectiveNames(
  carePlanId: string,
  db: SqlRunner = databaseService,
): Promise<Set<string>> {
  const rows = await db.executeSql<{ name: string }>(
    `SELECT trim(g.msemr_name) AS name FROM msemr_careplangoal cpg JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     WHERE cpg.msemr_careplan_id = ? AND trim(COALESCE(g.msemr_name, '')) <> ''`,
    [carePlanId],
  );
  return new Set(rows.map(({ name }) => name));
}

/**
 * Does nothing when the behaviour has an objective of that name, in any letter case. Rejects with `TargetGoneError` when the
 * behaviour was removed.
 */
export async function ensureBehaviorObjective(
  behaviorId: string,
  description: string,
  shouldCreate: boolean,
  generateIdFn: () => string,
): Promise<void> {
  // Comes before the look-up of the description, so an unknown one throws only when an objective
  // is wanted.
  if (!shouldCreate) return;
  // The description isn't trimmed here: 'reduce RATE' finds 'Reduce Rate', but the same words with
  // a space in front find nothing and end in the error below. A form without an objective compares
  // undefined with a string and is passed over.
  const isMeant = ({ objective }: FormOfMeasure) =>
    objective?.name.toLowerCase() === description.toLowerCase();
  const fomId = Object.values(FORMS).find(isMeant)?.objective?.conceptId;
  if (!fomId) throw new Error(`Unknown objective description: ${description}`);
  const providerIds = await listCareTeamPractitionerIdsForCarePlan(behaviorId);
  await changeAndSend(async (tx) => {
    // All checks share the transaction of the insert. Made before it, two calls at the same time
    // could both find no objective and both add one.
    await requireBehavior(tx, behaviorId);
    if (await hasObjectiveNamed(behaviorId, description, tx)) return;
    // hasObjectiveNamed goes through the link between care plan and goal, so it misses a goal
    // whose link hasn't come yet. Without this check the derived id would count as taken, and a
    // second objective would be made under a generated id.
    if (await isArriving(tx, originId(objectiveOrigin(behaviorId, fomId)), description)) return;
    await createBehaviorObjective(tx, {
      behaviorId,
      name: description,
      fomId,
      changedById: requireLoggedInUserId(),
      providerIds,
      now: new Date().toISOString(),
      generateIdFn,
    });
  });
}

export async function hasObjectiveNamed(carePlanId: string, name: string, db: SqlRunner): Promise<boolean> {
  // An empty name is not found, since the list holds no blank ones.
  const names = await listBehaviorObjectiveNames(carePlanId, db);
  const wanted = name.trim().toLowerCase();
  return [...names].some((known) => known.toLowerCase() === wanted);
}

/**
 * Gives the new objective's id. Devices that don't know of each other make the same rows for an objective of the same
 * measure, so that they meet in one.
 */
export async function createBehaviorObjective(
  db: QueuedWriter,
  { behaviorId, name, fomId, providerIds, changedById, now, generateIdFn }: NewBehaviorObjective,
): Promise<string> {
  // Made from behaviour and measure only. The name has no part in it, so a renamed objective still
  // occupies this id.
  const sharedId = originId(objectiveOrigin(behaviorId, fomId));
  // One that has it may measure something else by now.
  const [taken] = await db.executeSql('SELECT 1 FROM msemr_goal WHERE id = ?', [sharedId]);
  // For behaviour b1 and measure f1 the first objective gets the id made from b1, f1 and
  // 'objective'. If a goal with that id exists, the next gets a generated one, which no other
  // device can arrive at.
  const id = taken ? generateIdFn() : sharedId;
  // The id of the link is derived from the goal's id, so devices that agree on the goal agree on
  // its link as well.
  await insertTarget(sharedRows(db), {
    id,
    carePlanId: behaviorId,
    linkId: originId([id, 'link']),
    fields: { msemr_name: name },
    details: [{ kvtemr_measure_id: fomId }],
    providerIds,
    changedById,
    now,
  });
  return id;
}

/**
 * Worked out without reading the database, so it doesn't tell whether the objective exists. An ABC
 * objective that got a generated id, because this one was taken, is not found by it.
 */
export const abcObjectiveId = (behaviorId: string): string =>
  originId(objectiveOrigin(behaviorId, BEHAVIOR_FOM_ABC_OBSERVATION_ID));

/**
 * The parts and their order decide the id. Changing either would give new objectives other ids
 * than those stored already, and the rows of two devices would no longer meet.
 */
const objectiveOrigin = (behaviorId: string, fomId: string): string[] =>
  idsEqual(fomId, BEHAVIOR_FOM_ABC_OBSERVATION_ID)
    ? [behaviorId, 'abc-objective']
    : [behaviorId, fomId, 'objective'];

/** Its rows come from the server one by one: without its place in the behaviour it still has the id and the name. */
async function isArriving(db: SqlRunner, id: string, name: string): Promise<boolean> {
  // The name has to match too: a goal with this id that is called something else by now doesn't
  // hold up a new objective. As soon as a link exists the query finds nothing, and
  // hasObjectiveNamed decides alone.
  const [objective] = await db.executeSql(
    `SELECT 1 FROM msemr_goal g WHERE g.id = ? AND lower(trim(g.msemr_name)) = lower(?)
       AND NOT EXISTS (SELECT 1 FROM msemr_careplangoal WHERE kvtemr_goal_id = g.id)`,
    [id, name],
  );
  return objective !== undefined;
}

/**
 * Both flags come as the database gives them, so they are unknown here until getBehaviorGoalDetail
 * has made booleans of them.
 */
type DetailRow = Omit<BehaviorGoalDetail, 'highPriority' | 'isSessionDuration'> & {
  readonly highPriority: unknown;
  readonly isSessionDuration: unknown;
};

export async function getBehaviorGoalDetail(goalId: string): Promise<BehaviorGoalDetail | null> {
  // The whole-number measures share one column and differ by measure id only; the session flag is
  // read from the boolean column instead.
  const detail = (measureId: string) => targetDetailSql('kvtemr_detailinteger', measureId);
  // A priority code wins over the priority's name. Without a code, the name 'HIGH' is lowered to
  // 'high' and counts as high; with neither, the comparison gives null, which becomes false below.
  const [row] = await databaseService.executeSql<DetailRow>(
    `SELECT COALESCE(g.msemr_name, '') AS goalName, ${OBJECTIVE_PLACE_SQL.fields},
       g.kvt_careteam_id AS careTeamId, COALESCE(g.kvt_instructions, '') AS instructions,
       CASE WHEN COALESCE(priority.msemr_code, '') = '' THEN lower(g.msemr_goalpriority_name) = 'high'
         ELSE priority.msemr_code = 'high-priority' END AS highPriority,
       COALESCE(${objectiveFomCodeSql()}, 'count') AS formOfMeasure,
       ${detail(GOALTARGET_MEASURE_DURATION_TYPE)} AS durationType,
       ${detail(GOALTARGET_MEASURE_MAXIMUM_DURATION)} AS maximumDuration,
       ${detail(GOALTARGET_MEASURE_MAXIMUM_COUNT)} AS maximumCount,
       ${detail(GOALTARGET_MEASURE_MAXIMUM_RATE)} AS maximumRate,
       ${detail(GOALTARGET_MEASURE_RATE_PERIOD)} AS ratePeriod,
       ${detail(GOALTARGET_MEASURE_OBSERVATION_PERIOD)} AS observationPeriod,
       ${detail(GOALTARGET_MEASURE_CONSECUTIVE_WEEKS)} AS consecutiveWeeks,
       ${targetDetailSql('kvtemr_detailboolean', GOALTARGET_MEASURE_SESSION_DURATION)} AS isSessionDuration,
       ${TARGET_PROVIDER_COUNT_SQL} AS providerCount
     FROM msemr_goal g ${OBJECTIVE_PLACE_SQL.joins}
     LEFT JOIN msemr_codeableconcept priority ON priority.id = g.msemr_goalpriority_id
     WHERE g.id = ?`,
    [goalId],
  );
  if (!row) return null;
  // The raw row is spread first, so that the three converted values replace theirs. A stored rate
  // period of 3600 comes out as 1, per hour.
  return {
    ...row,
    highPriority: Boolean(row.highPriority),
    ratePeriod: ratePeriodCode(row.ratePeriod),
    isSessionDuration: isTrueLike(row.isSessionDuration),
  };
}
