// The targets and behaviours that a sheet lists: those on which data can be written down, in a session or from today on.
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { logger } from '../../../ground/logger/logger';
import { isBehaviorTargetConfigured } from '../../../queries/carePlan/isBehaviorTargetConfigured';
import { filterTargetsAssignedToPractitioner } from '../../../queries/learners/careTeams';
import {
  loadObservationComponentsAndZeroFlags,
  loadSessionObservationAggregates,
} from '../../../queries/observations/sessionObservationTotals';
import type { SessionForTargets } from '../../../queries/sessions/readSessionForTargets';
import { readTargetsOfSession } from '../../../queries/sessions/readTargetsOfSession';
import {
  loadBehaviorTargetsForSession,
  loadSkillTargetsForSession,
  type SessionBehaviorTarget,
  type SessionSkillTarget,
} from '../../../queries/sessions/sessionTargets';
import { signedInUserId } from '../../../queries/signedInUser';
import { isCollectableLifecycleStatus, isTargetShownForSession } from '../../observations/TargetInclusion';

/**
 * Picks the skills and behaviours for a sheet along two routes, one for a session and one for a
 * learner without a session. The session route gathers facts on each target and leaves the
 * decision to isTargetShownForSession; the learner route filters by phase, care team and
 * configuration itself. Both reduce behaviours to one objective each as the last step. When
 * assignments or collected data can't be read, that is logged and the choice goes on without them,
 * whereas a failure to load the targets themselves reaches the caller.
 */
export interface PaperDataTargets {
  readonly skills: readonly SessionSkillTarget[];
  /** One objective for each behaviour. */
  readonly behaviors: readonly SessionBehaviorTarget[];
}

type Target = SessionSkillTarget | SessionBehaviorTarget;

const log = logger.child('PaperDataService');

/** As the session's own list shows them. */
export async function choosePaperDataForSession(
  patientId: string,
  session: SessionForTargets,
  isSubmittedSession: boolean,
): Promise<PaperDataTargets> {
  const { skills, behaviors } = await readTargetsOfSession(patientId, session);
  // The targets had to be loaded first, since assignments are looked up by their goal ids. An
  // empty provider id falls back on the signed-in user just as null does.
  const [assigned, collected] = await Promise.all([
    loadCareTeamAssignedGoalIds([...skills, ...behaviors], session.providerId || signedInUserId()),
    loadSessionDataCollectedGoalIds(session.id),
  ]);
  // A null `assigned` means that nothing is known, and then every target counts as assigned. An
  // empty set means the opposite: none is.
  const isShown = (target: Target, hasDataCollected: boolean, isConfigured: boolean) =>
    isTargetShownForSession({
      status: target.latestStatus,
      achievementStatusId: target.achievementStatusId,
      createdAfterSession: target.createdAfterSession,
      isAssignedToProvider: assigned?.has(target.goalId) ?? true,
      hasDataCollected,
      isSubmittedSession,
      isConfigured,
    });
  // Filtering comes before firstOfEach. The other way round, a behaviour whose first objective is
  // hidden would vanish although a later one may be shown.
  return {
    skills: skills.filter((skill) => isShown(skill, collected.skills.has(skill.goalId), skill.isConfigured)),
    behaviors: firstOfEach(
      behaviors.filter((behavior) =>
        isShown(behavior, collected.behaviors.has(behavior.goalId), isBehaviorTargetConfigured(behavior)),
      ),
    ),
  };
}

/** In the phases of today. */
export async function choosePaperDataForLearner(learnerId: string): Promise<PaperDataTargets> {
  const [skills, behaviors] = await Promise.all([
    listPaperDataSkillTargets(learnerId),
    listPaperDataBehaviors(learnerId),
  ]);
  const practitionerId = signedInUserId();
  const goalIds = [...skills, ...behaviors].map(({ goalId }) => goalId);
  const assigned = practitionerId
    ? await filterTargetsAssignedToPractitioner(goalIds, practitionerId).catch(withoutAssignments)
    : null;
  // A target passes when assignments are unknown, when it has no care team, or when its goal is
  // assigned to the practitioner.
  const isMine = ({ careTeamId, goalId }: Target) => !assigned || !careTeamId || assigned.has(goalId);
  // A behaviour belongs to whoever has one of its objectives.
  const myBehaviors = new Set(behaviors.filter(isMine).map(({ behaviorId }) => behaviorId));
  // Ownership and configuration may come from different objectives. If A is assigned but not
  // configured and B of the same behaviour is configured but not assigned, the behaviour is
  // listed, represented by B.
  return {
    skills: skills.filter(isMine),
    behaviors: firstOfEach(
      behaviors.filter(
        (behavior) => myBehaviors.has(behavior.behaviorId) && isBehaviorTargetConfigured(behavior),
      ),
    ),
  };
}

const isCollectable = ({ latestStatus, achievementStatusId }: Target) =>
  isCollectableLifecycleStatus(latestStatus, achievementStatusId);

async function listPaperDataSkillTargets(patientId: string): Promise<SessionSkillTarget[]> {
  const anyTime = { authorizationDate: null, statusDate: null, subDomainUri: null };
  return (await loadSkillTargetsForSession({ patientId, ...anyTime })).filter(isCollectable);
}

/**
 * The phase is checked here, before ownership is worked out, so an objective in a phase without
 * data collection can't make its behaviour the practitioner's.
 */
async function listPaperDataBehaviors(patientId: string): Promise<SessionBehaviorTarget[]> {
  return (await loadBehaviorTargetsForSession({ patientId, statusDate: null })).filter(isCollectable);
}

/** Null when nothing tells: without a practitioner, or when the care teams can't be read. */
async function loadCareTeamAssignedGoalIds(
  targets: readonly Target[],
  practitionerId: string | null,
): Promise<Set<string> | null> {
  if (!practitionerId) return null;
  const goalIds = targets.map(({ goalId }) => goalId);
  try {
    // An absent answer becomes an empty set, because null is kept for "unknown" and would make the
    // caller treat all targets as assigned.
    return (await filterTargetsAssignedToPractitioner(goalIds, practitionerId)) ?? new Set();
  } catch (error) {
    return withoutAssignments(error);
  }
}

function withoutAssignments(error: unknown): null {
  log.warn('loadCareTeamAssignedGoalIds', error);
  return null;
}

async function loadSessionDataCollectedGoalIds(
  sessionId: string,
): Promise<{ skills: Set<string>; behaviors: Set<string> }> {
  // Goal ids are kept apart for skills and behaviours because a recorded zero counts differently
  // for each. If a query fails, both sets are still empty and no target counts as having data.
  const collected = { skills: new Set<string>(), behaviors: new Set<string>() };
  try {
    const [components, observations] = await Promise.all([
      loadObservationComponentsAndZeroFlags(sessionId, OBSERVATION_CODE_IDS.AbcObservation),
      loadSessionObservationAggregates(sessionId, OBSERVATION_CODE_IDS.AbcObservation),
    ]);
    for (const [goalId, { shaped, explicitZero, total }] of components) {
      // Among components an explicit zero is data for a skill, while a behaviour needs a total
      // above 0.
      if (shaped || explicitZero) collected.skills.add(goalId);
      if (total > 0) collected.behaviors.add(goalId);
    }
    for (const [goalId, { total, confirmedZeroCnt }] of observations) {
      if (total > 0) collected.skills.add(goalId);
      // Among observations it is the reverse: total 0 with one confirmed zero marks the behaviour
      // but not the skill.
      if (total > 0 || confirmedZeroCnt > 0) collected.behaviors.add(goalId);
    }
  } catch (error) {
    log.warn('loadSessionDataCollectedGoalIds failed — keeping workable targets only', error);
  }
  return collected;
}

function firstOfEach(behaviors: readonly SessionBehaviorTarget[]): SessionBehaviorTarget[] {
  const seen = new Set<string>();
  // Set.add returns the set, which is truthy, so one expression both records the id and keeps the
  // item. Ids b1, b2, b1 leave the first two.
  return behaviors.filter(({ behaviorId }) => !seen.has(behaviorId) && seen.add(behaviorId));
}
