// A new step of a task analysis begins with the first prompt again, where prompts fade from session to session.
import { INDEPENDENT_PROMPT_LEVEL_ID } from '../../../config/clinicalIds';
import { GOALTARGET_MEASURE_PROMPT_FADING } from '../../../config/measures';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import { listPromptLevelsForTarget } from '../../../queries/targets/promptingWorkflow';
import {
  fadePromptLevel,
  findPromptLevelInForce,
  getNextPromptLevel,
  setActivePromptLevel,
} from '../../../queries/targets/targetPrompts';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { inFadingOrder, PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../shared/targets/promptLevels';
import { sqlQuote } from '../../../shared/text/sqlText';

export function restartPromptAfterAddedStep(targetId: string, beforeWrite?: () => void): Promise<void> {
  return runCarePlanCommand(async () => {
    beforeWrite?.();
    if (!(await fadesAcrossSessions(targetId))) return;
    const firstId = await findFirstLevelId(targetId);
    if (!firstId || idsEqual(firstId, INDEPENDENT_PROMPT_LEVEL_ID)) return;
    const inForce = await findPromptLevelInForce(targetId);
    if (idsEqual(inForce?.levelId, firstId)) return;
    // Like a fade it leaves a level in force that somebody has chosen meanwhile on another device.
    if (inForce) await fadePromptLevel(targetId, inForce, firstId, beforeWrite);
    else await setActivePromptLevel(targetId, firstId, true, beforeWrite);
  });
}

/** The one with the most help: of the target's own levels, else of those that all targets share. */
async function findFirstLevelId(targetId: string): Promise<string | undefined> {
  const { id: ownId } = await getNextPromptLevel(targetId);
  if (!idsEqual(ownId, INDEPENDENT_PROMPT_LEVEL_ID)) return ownId;
  const [shared] = inFadingOrder(await listPromptLevelsForTarget(targetId), null);
  return shared?.id;
}

async function fadesAcrossSessions(targetId: string): Promise<boolean> {
  const [fading] = await databaseService.executeSql<{ codeId: string | null }>(
    `SELECT kvtemr_detailcode_id AS codeId FROM kvtemr_goaltarget
     WHERE kvtemr_goalid_id ${IN_ID_LIST}
       AND lower(kvtemr_measure_id) = ${sqlQuote(GOALTARGET_MEASURE_PROMPT_FADING)}
     ORDER BY kvt_sequence, id LIMIT 1`,
    [idInAnyCase(targetId)],
  );
  return idsEqual(fading?.codeId, PROMPT_FADING_ACROSS_SESSIONS_ID);
}
