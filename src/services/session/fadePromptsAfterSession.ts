// After a session: fades the prompts of the targets that fade across sessions by themselves. A failure never reaches the
// caller: the session has ended.
import { DELETED_PROMPT_LEVEL_SEQUENCE, INDEPENDENT_PROMPT_LEVEL_ID } from '../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_PROMPT_AUTOFADE,
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_SCORE,
  GOALTARGET_MEASURE_PROMPT_SESSIONS,
} from '../../config/measures';
import { databaseService } from '../../database/databaseService';
import { IN_ID_LIST, idList } from '../../database/idList';
import { targetDetailSql } from '../../queries/clinicalSql';
import { isTrueLike } from '../../shared/lenientBoolean';
import { idsEqual } from '../../shared/measures';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../shared/promptLevels';
import { logger } from '../logger/logger';
import { type FadingPromptLevel, PromptingWorkflowService } from './PromptingWorkflowService';

interface FadingTarget {
  readonly targetId: string;
  readonly minTrials: number | null;
  readonly minimumScore: number | null;
  readonly consecutiveSessions: number | null;
  readonly isAutomatic: unknown;
  readonly fadingId: string | null;
}

const log = logger.child('fadePromptsAfterSession');

/**
 * Targets are handled one after another inside a single try. Once one of them throws, those after
 * it are not tried, while what was already done for earlier ones stays.
 */
export async function fadePromptsAfterSession(
  sessionId: string,
  targetIds: readonly string[],
): Promise<void> {
  if (targetIds.length === 0) return;
  try {
    for (const target of await readFadingTargets(targetIds)) {
      // Settings that the target leaves unset go in as 0. `canAutoFade` can be a constant because
      // `readFadingTargets` has already dropped the targets that don't fade by themselves.
      const config = {
        targetId: target.targetId,
        minimumScore: target.minimumScore ?? 0,
        consecutiveSessions: target.consecutiveSessions ?? 0,
        minTrials: target.minTrials ?? 0,
        canAutoFade: true,
        promptLevels: await listFadingLevels(target.targetId),
      };
      await PromptingWorkflowService.checkAndApplyAutoFade(config, sessionId);
    }
  } catch (error) {
    log.warn('the prompts of an ended session could not fade', { sessionId }, error);
  }
}

async function readFadingTargets(targetIds: readonly string[]): Promise<FadingTarget[]> {
  // The ids are bound as one parameter that holds the entire list, so the SQL text stays the same
  // however many targets there are.
  const targets = await databaseService.executeSql<FadingTarget>(
    `SELECT g.id AS targetId, g.kvt_minimumtrials AS minTrials,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_PROMPT_SCORE)} AS minimumScore,
       ${targetDetailSql('kvtemr_detailinteger', GOALTARGET_MEASURE_PROMPT_SESSIONS)} AS consecutiveSessions,
       ${targetDetailSql('kvtemr_detailboolean', GOALTARGET_MEASURE_PROMPT_AUTOFADE)} AS isAutomatic,
       ${targetDetailSql('kvtemr_detailcode_id', GOALTARGET_MEASURE_PROMPT_FADING)} AS fadingId
     FROM msemr_goal g WHERE g.id ${IN_ID_LIST}`,
    [idList(targetIds)],
  );
  // `isAutomatic` is typed as unknown and goes through `isTrueLike`, so no single stored form of
  // true is assumed here. Both conditions must hold: a target that fades automatically, but by
  // another kind of fading, is left out.
  return targets.filter(
    ({ isAutomatic, fadingId }) =>
      isTrueLike(isAutomatic) && idsEqual(fadingId, PROMPT_FADING_ACROSS_SESSIONS_ID),
  );
}

/** The target's own, in the order in which they fade; Independent follows the last. */
export async function listFadingLevels(targetId: string): Promise<FadingPromptLevel[]> {
  // A level without a sequence counts as 0 in the filter as well as in the sort. A bare `<>`
  // against null would drop such a row in SQL. The id settles the order of levels that share a
  // sequence.
  const levels = await databaseService.executeSql<FadingPromptLevel>(
    `SELECT id, COALESCE(kvt_name, '') AS name, COALESCE(kvt_sequence, 0) AS sortOrder FROM kvt_promptlevel
     WHERE kvt_target_id = ? AND COALESCE(kvt_sequence, 0) <> ? ORDER BY sortOrder, id`,
    [targetId, DELETED_PROMPT_LEVEL_SEQUENCE],
  );
  const last = levels.at(-1);
  // A target without levels gives an empty list, not a lone Independent. Levels with the sort
  // orders 1, 2 and 3 get Independent as 4, unless one of them already has that name in whatever
  // case.
  if (!last || levels.some(({ name }) => name.toLowerCase() === 'independent')) return levels;
  return [...levels, { id: INDEPENDENT_PROMPT_LEVEL_ID, name: 'Independent', sortOrder: last.sortOrder + 1 }];
}
