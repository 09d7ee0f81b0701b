// What a call of a writer is made from: random values, and rows that the device holds right now.
import type { SqlValue } from '../../../src/database/base/types';
import { databaseService } from '../../../src/database/databaseService';
import { isCategorizedBehaviorSql } from '../../../src/services/behaviors/behaviorPlans';
import type { RandomNumbers } from '../randomNumbers';
import { typedText } from '../typedText';

/** By the name of the function that each of them calls with valid arguments. */
export type WriterCalls = Readonly<Record<string, (scene: Scene) => Promise<unknown>>>;

/** The device holds no row for which the function would be called now. */
export class NothingFitsError extends Error {
  override readonly name = 'NothingFitsError';
}

const IS_OPEN_SESSION = "s.statuscode IN ('Scheduled', 'InProgress', 'Incomplete', 'ReadytoSubmit')";

export class Scene {
  constructor(
    readonly random: RandomNumbers,
    readonly userId: string,
  ) {}

  text = (): string => typedText(`Text ${this.random.below(1_000_000)}`, this.random);
  /** People also empty what they have written. */
  textOrNone = (): string => (this.random.chance(0.3) ? '' : this.text());
  number = (): number => 1 + this.random.below(90);
  numberOrNone = (): number | null => (this.random.chance(0.3) ? null : this.number());
  flag = (): boolean => this.random.chance(0.5);

  /** Of what a form holds, what was changed. */
  some<Values extends object>(values: Values): Partial<Values> {
    return Object.fromEntries(Object.entries(values).filter(this.flag)) as Partial<Values>;
  }

  /** One of the rows that the query gives. */
  async row<Row>(sql: string, ...params: SqlValue[]): Promise<Row> {
    const rows = await databaseService.executeSql<Row>(sql, params);
    if (rows.length === 0) throw new NothingFitsError(sql);
    return this.random.pick(rows);
  }

  async id(sql: string, ...params: SqlValue[]): Promise<string> {
    return (await this.row<{ id: string }>(sql, ...params)).id;
  }

  /** A target of a learner, with the columns that `condition` may ask about. */
  target(condition = '1'): Promise<StoredTarget> {
    return this.row(
      `SELECT g.id, g.msemr_name AS name, cp.id AS carePlanId, cp.msemr_patientidentifier_id AS learnerId
       FROM msemr_goal g JOIN msemr_careplangoal link ON link.kvtemr_goal_id = g.id
       JOIN msemr_careplan cp ON cp.id = link.msemr_careplan_id
       WHERE NOT ${isCategorizedBehaviorSql} AND (${condition}) ORDER BY g.id`,
    );
  }

  /** A target that is measured in this way. */
  measuredTarget(measure: string): Promise<StoredTarget> {
    return this.target(
      `EXISTS (SELECT 1 FROM kvtemr_goaltarget detail JOIN msemr_codeableconcept c ON c.id = detail.kvtemr_measure_id
        WHERE detail.kvtemr_goalid_id = g.id AND c.msemr_code = '${measure}')`,
    );
  }

  /** The care plan of a behaviour. */
  behavior(condition = '1'): Promise<{ id: string; learnerId: string }> {
    return this.row(
      `SELECT cp.id, cp.msemr_patientidentifier_id AS learnerId FROM msemr_careplan cp
       WHERE ${isCategorizedBehaviorSql} AND (${condition}) ORDER BY cp.id`,
    );
  }

  /** A session of the signed-in person that takes changes. */
  session(condition = '1'): Promise<StoredSession> {
    return this.row(
      `SELECT s.id, s.kvt_encounter_id AS encounterId, s.kvt_periodstart AS startsAt, activity.id AS activityId,
         plan.msemr_patientidentifier_id AS learnerId
       FROM kvt_encounterassignment s JOIN msemr_careplanactivity activity ON activity.id = s.kvt_careplanactivity_id
       JOIN msemr_careplan plan ON plan.id = activity.msemr_careplan_id
       WHERE ${IS_OPEN_SESSION} AND lower(s.kvt_encounterpractitioner_id) = lower(?) AND (${condition}) ORDER BY s.id`,
      this.userId,
    );
  }
}

interface StoredTarget {
  id: string;
  name: string;
  carePlanId: string;
  learnerId: string;
}

interface StoredSession {
  id: string;
  encounterId: string;
  activityId: string;
  learnerId: string;
  startsAt: string;
}
