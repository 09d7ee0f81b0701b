// The targets on which data can be collected in a session, read from the local database alone: configured, grouped and
// in order, and which of them are assigned to the session's provider. What was collected is added by the store.

import { logger } from '../../../ground/logger/logger';
import { filterTargetsAssignedToPractitioner } from '../../../queries/learners/careTeams';
import { AssignmentNotFoundError } from '../../../queries/sessions/listedAssignments';
import { readSessionForTargets } from '../../../queries/sessions/readSessionForTargets';
import { readTargetsOfSession } from '../../../queries/sessions/readTargetsOfSession';
import { buildListItems } from '../buildListItems';
import type { SessionListItem } from '../TargetListItem';
import { addInterventionTechniques } from './addInterventionTechniques';
import { addPromptWorkflow } from './addPromptWorkflow';
import { addTaskAnalysisSteps } from './addTaskAnalysisSteps';
import { measureAsRecorded } from './measureAsRecorded';
import { behaviorListItem, skillListItem } from './toTargetListItem';

export interface SessionTargets extends CareTeamFilter {
  readonly items: SessionListItem[];
  readonly patientId: string;
  /** The id that the session's observations carry. */
  readonly encounterServiceId: string;
}

interface CareTeamFilter {
  /** The targets assigned to the session's provider; null when nothing tells. */
  readonly careTeamPassedIds: ReadonlySet<string> | null;
  readonly careTeamReadFailed: boolean;
}

const NO_FILTER: CareTeamFilter = { careTeamPassedIds: null, careTeamReadFailed: false };

const log = logger.child('DataCollectionStore');

/** Rejects when the session or its learner isn't on this device, or the targets can't be read. */
export async function loadFromBundledDb(
  encounterAssignmentId: string,
  timedIds: ReadonlySet<string> = new Set(),
): Promise<SessionTargets> {
  const session = await readSessionForTargets(encounterAssignmentId);
  if (!session) throw new AssignmentNotFoundError(encounterAssignmentId);
  const { id: encounterServiceId, patientId } = session;
  if (!patientId) throw new Error(`Could not resolve patientId for encounter: ${encounterAssignmentId}`);

  const stored = await readTargetsOfSession(patientId, session);
  const skills = (await measureAsRecorded(encounterServiceId, stored.skills, timedIds)).map(skillListItem);
  const behaviors = (await measureAsRecorded(encounterServiceId, stored.behaviors, timedIds)).map(
    behaviorListItem,
  );
  const targets = [...skills, ...behaviors];
  if (targets.length === 0) return { items: [], patientId, encounterServiceId, ...NO_FILTER };

  const careTeamFilter = await readCareTeamFilter(
    targets.map(({ id }) => id),
    session.providerId,
  );
  await addTaskAnalysisSteps(skills, session);
  await addPromptWorkflow(skills);
  await addInterventionTechniques(targets);
  return { items: buildListItems(skills, behaviors), patientId, encounterServiceId, ...careTeamFilter };
}

/** The target's own care team decides, not the learner's. */
export function goalPassesCareTeamFilter(
  goalId: string,
  _careTeamId: string | null | undefined,
  allowedGoalIds: ReadonlySet<string>,
): boolean {
  return allowedGoalIds.has(goalId);
}

async function readCareTeamFilter(
  targetIds: readonly string[],
  providerId: string | null,
): Promise<CareTeamFilter> {
  if (!providerId) return NO_FILTER;
  try {
    const allowed = (await filterTargetsAssignedToPractitioner(targetIds, providerId)) ?? new Set<string>();
    const passed = targetIds.filter((id) => goalPassesCareTeamFilter(id, null, allowed));
    return { careTeamPassedIds: new Set(passed), careTeamReadFailed: false };
  } catch (error) {
    log.warn('Care team fetch error:', error);
    return { careTeamPassedIds: null, careTeamReadFailed: true };
  }
}
