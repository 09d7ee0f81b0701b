// After a session, and after its data were corrected: fades the prompts of the targets that fade across sessions by
// themselves. A failure never reaches the caller: the session has ended, and the corrections are saved.
import { INDEPENDENT_PROMPT_LEVEL_ID } from '../../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_PROMPT_AUTOFADE,
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_SCORE,
  GOALTARGET_MEASURE_PROMPT_SESSIONS,
} from '../../../config/measures';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { targetDetailSql } from '../../../queries/clinicalSql';
import { listPromptLevelsForTarget } from '../../../queries/targets/promptingWorkflow';
import { findPromptLevelInForce } from '../../../queries/targets/targetPrompts';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { inFadingOrder, PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../../shared/targets/promptLevels';
import { isTrueLike } from '../../../shared/text/lenientBoolean';
import {
  type AutoFadeResult,
  type FadingPromptLevel,
  PromptingWorkflowService,
} from './PromptingWorkflowService';

/**
 * The three numbers may be null. They are passed on as 0, which `findFading` takes as having no
 * criteria, so such a target keeps its level.
 */
interface FadingTarget {
  readonly targetId: string;
  readonly minTrials: number | null;
  readonly minimumScore: number | null;
  readonly consecutiveSessions: number | null;
  readonly isAutomatic: unknown;
  readonly fadingId: string | null;
}

const log = logger.child('fadePromptsAfterSession');

/** Gives the levels that came into force. */
export async function fadePromptsAfterSession(
  sessionId: string,
  targetIds: readonly string[],
): Promise<AutoFadeResult[]> {
  const faded: AutoFadeResult[] = [];
  if (targetIds.length === 0) return faded;
  try {
    // The targets take turns inside one try: when the third of five fails, the last two are not
    // tried, but the levels that the first two reached are still returned.
    for (const target of await readFadingTargets(targetIds)) {
      // `canAutoFade` can be fixed to true because `readFadingTargets` has already dropped the
      // targets that don't fade by themselves.
      const config = {
        targetId: target.targetId,
        minimumScore: target.minimumScore ?? 0,
        consecutiveSessions: target.consecutiveSessions ?? 0,
        minTrials: target.minTrials ?? 0,
        canAutoFade: true,
        promptLevels: await listFadingLevels(target.targetId),
      };
      const result = await PromptingWorkflowService.checkAndApplyAutoFade(config, sessionId);
      if (result) faded.push(result);
    }
  } catch (error) {
    log.warn('the prompts of an ended session could not fade', { sessionId }, error);
  }
  return faded;
}

async function readFadingTargets(targetIds: readonly string[]): Promise<FadingTarget[]> {
  const targets = await databaseService.executeSql<FadingTarget>(
    `SELECT g.id AS targetId, g.kvt_minimumtrials AS minTrials,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_PROMPT_SCORE)} AS minimumScore,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_PROMPT_SESSIONS)} AS consecutiveSessions,
       ${targetDetailSql('kvtemr_detailboolean', GOALTARGET_MEASURE_PROMPT_AUTOFADE)} AS isAutomatic,
       ${targetDetailSql('kvtemr_detailcode_id', GOALTARGET_MEASURE_PROMPT_FADING)} AS fadingId
     FROM msemr_goal g WHERE g.id ${IN_ID_LIST}`,
    [idList(targetIds)],
  );
  // Both conditions must hold: a target that fades automatically but in another way than across
  // sessions is left out.
  return targets.filter(
    ({ isAutomatic, fadingId }) =>
      isTrueLike(isAutomatic) && idsEqual(fadingId, PROMPT_FADING_ACROSS_SESSIONS_ID),
  );
}

/** In the order in which they fade; Independent follows the last. */
export async function listFadingLevels(targetId: string): Promise<FadingPromptLevel[]> {
  // Neither read needs the other's result, so they run together. The level in force may be
  // missing; the ordering then gets undefined for it.
  const [stored, inForce] = await Promise.all([
    listPromptLevelsForTarget(targetId),
    findPromptLevelInForce(targetId),
  ]);
  const levels = inFadingOrder(stored, inForce?.levelId).map(({ id, name }) => ({ id, name }));
  const hasIndependent = levels.some(({ name }) => name.toLowerCase() === 'independent');
  // An empty list stays empty, so a target without levels has nothing to fade to. The name is
  // compared without regard to case, which keeps a stored "independent" from being followed by a
  // second one.
  if (levels.length > 0 && !hasIndependent) {
    levels.push({ id: INDEPENDENT_PROMPT_LEVEL_ID, name: 'Independent' });
  }
  // Numbers follow the position in the list: two levels and the added Independent get 1, 2 and 3.
  // `findFading` relies on this, since it takes the nearest higher number as the next level and
  // lower numbers as more help.
  return levels.map((level, index) => ({ ...level, sortOrder: index + 1 }));
}
