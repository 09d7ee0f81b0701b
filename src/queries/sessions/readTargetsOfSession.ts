// The targets of a session's learner in the phases that they had then, and whatever the session has data on. A target may have
// been begun while the session ran late, or in the minutes by which its end was corrected: its data would be out of sight.
import { databaseService } from '../../database/databaseService';
import { isActiveOrNewSql } from '../clinicalSql';
import { subDomainUrlForBusinessUnit } from '../learners/authorizations';
import type { SessionForTargets } from './readSessionForTargets';
import {
  loadBehaviorTargetsForSession,
  loadSkillTargetsForSession,
  type SessionBehaviorTarget,
  type SessionSkillTarget,
} from './sessionTargets';

export interface TargetsOfSession {
  readonly skills: readonly SessionSkillTarget[];
  readonly behaviors: readonly SessionBehaviorTarget[];
}

type Target = SessionSkillTarget | SessionBehaviorTarget;

export async function readTargetsOfSession(
  patientId: string,
  session: SessionForTargets,
): Promise<TargetsOfSession> {
  const startedOn = session.startedOn?.trim() || null;
  const readAt = async (statusDate: string | null): Promise<TargetsOfSession> => {
    const [skills, behaviors] = await Promise.all([
      loadSkillTargetsForSession({
        patientId,
        authorizationDate: startedOn,
        statusDate,
        subDomainUri: subDomainUrlForBusinessUnit(session.businessUnitId),
      }),
      loadBehaviorTargetsForSession({ patientId, statusDate }),
    ]);
    return { skills, behaviors };
  };
  const then = await readAt(session.endedOn?.trim() || startedOn);
  const missing = await readRecordedIds(session.id);
  for (const target of [...then.skills, ...then.behaviors]) {
    if (!target.createdAfterSession) missing.delete(keyOf(target));
  }
  if (missing.size === 0) return then;
  const today = await readAt(null);
  return {
    skills: withMissing(then.skills, today.skills, missing),
    behaviors: withMissing(then.behaviors, today.behaviors, missing),
  };
}

/** Without behaviours that are still to be reviewed: they have no place in the care plan yet. */
async function readRecordedIds(sessionId: string): Promise<Set<string>> {
  const rows = await databaseService.executeSql<{ targetId: string }>(
    `SELECT DISTINCT lower(o.kvt_target_id) AS targetId FROM msemr_observation o
     WHERE o.kvt_encounterservice_id = ? AND ${isActiveOrNewSql('o')} AND EXISTS (
       SELECT 1 FROM msemr_careplangoal cpg
       JOIN msemr_careplancategory cpc ON cpc.msemr_careplan_id = cpg.msemr_careplan_id
       WHERE cpg.kvtemr_goal_id = o.kvt_target_id)`,
    [sessionId],
  );
  return new Set(rows.map(({ targetId }) => targetId));
}

/** In the order of today's. */
function withMissing<Row extends Target>(
  then: readonly Row[],
  today: readonly Row[],
  missing: ReadonlySet<string>,
): Row[] {
  const known = new Map(then.map((target) => [keyOf(target), target]));
  return today.flatMap((target) => (missing.has(keyOf(target)) ? target : (known.get(keyOf(target)) ?? [])));
}

const keyOf = ({ goalId }: Target): string => goalId.toLowerCase();
