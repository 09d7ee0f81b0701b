// A new step of a task analysis begins with the first prompt again, where prompts fade from session to session.
import { INDEPENDENT_PROMPT_LEVEL_ID } from '../../../config/clinicalIds';
import { GOALTARGET_MEASURE_PROMPT_FADING } from '../../../config/measures';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { runCarePlanCommand } from '../../../ground/platform/commandGate';
import {
  findPromptLevelInForce,
  getNextPromptLevel,
  setActivePromptLevel,
} from '../../../queries/targets/targetPrompts';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../shared/targets/promptLevels';
import { sqlQuote } from '../../../shared/text/sqlText';

/**
 * The whole check runs as one care plan command. `beforeWrite` is called before the first read and
 * again handed to the write, so a caller whose condition has lapsed in the meantime can stop it by
 * throwing.
 */
export function restartPromptAfterAddedStep(targetId: string, beforeWrite?: () => void): Promise<void> {
  return runCarePlanCommand(async () => {
    beforeWrite?.();
    if (!(await fadesAcrossSessions(targetId))) return;
    const first = await getNextPromptLevel(targetId);
    // Where the first prompt is already the independent one, there is nothing to go back to.
    if (idsEqual(first.id, INDEPENDENT_PROMPT_LEVEL_ID)) return;
    // With the first prompt already in force nothing is written, so a repeated call doesn't set
    // the same level again.
    if (idsEqual((await findPromptLevelInForce(targetId))?.levelId, first.id)) return;
    await setActivePromptLevel(targetId, first.id, true, beforeWrite);
  });
}

/**
 * Only the first fading row by sequence decides; the id settles ties, so that repeated reads pick
 * the same row.
 */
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
