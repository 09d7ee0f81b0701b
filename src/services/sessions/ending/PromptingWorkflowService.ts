// Fades the prompts of a target once its learner does well enough: when the newest sessions since the last change all
// reach the score, the next prompt level comes into force.
import { INDEPENDENT_PROMPT_LEVEL_ID, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import { encounterNotCancelledSql } from '../../../config/sessionCodes';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { isActiveOrNewSql } from '../../../queries/clinicalSql';
import { notExcludedSql } from '../../../queries/observations/exclusionStatus';
import { isCorrectTrialSql } from '../../../queries/observations/trialSql';
import {
  fadePromptLevel,
  findPromptLevelInForce,
  type PromptChange,
} from '../../../queries/targets/targetPrompts';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { sqlLowerIn, sqlLowerNotIn, withOptionSetCodes } from '../../../shared/text/sqlText';
import {
  sqlNormalizedDateTimeExpr,
  toSqlComparableDateTime,
  toSqlUtcDateTime,
} from '../../../shared/time/dates';
import { isRecordedTableMissing, readHistoryBounds } from '../../sync/backfill/historyBounds';

export interface FadingPromptLevel {
  readonly id: string;
  readonly name: string;
  readonly sortOrder: number;
}

export interface AutoFadeConfig {
  readonly targetId: string;
  /** As the caller knows it; the newest stored change decides. */
  readonly activePromptLevelId?: string | null;
  /** Percent */
  readonly minimumScore: number;
  readonly consecutiveSessions: number;
  readonly minTrials: number;
  readonly canAutoFade: boolean;
  readonly promptLevels: readonly FadingPromptLevel[];
}

export interface AutoFadeResult {
  readonly didFade: true;
  readonly previousLevelName: string;
  readonly newLevelName: string;
  readonly newLevelId: string;
}

interface Fading {
  /** That brought `from` into force. */
  readonly change: PromptChange;
  readonly from: FadingPromptLevel;
  readonly to: FadingPromptLevel;
}

const log = logger.child('PromptingWorkflowService');

export const PromptingWorkflowService = {
  /** Null when the level stays. Rejects only when the new level can't be stored. */
  async checkAndApplyAutoFade(config: AutoFadeConfig, sessionId: string): Promise<AutoFadeResult | null> {
    let fading: Fading | null = null;
    try {
      fading = await findFading(config);
    } catch (error) {
      log.warn('checkAndApplyAutoFade: could not read the scores', { sessionId }, error);
    }
    if (!fading) return null;
    const { change, from, to } = fading;
    if (!(await fadePromptLevel(config.targetId, change, to.id))) return null;
    return { didFade: true, previousLevelName: from.name, newLevelName: to.name, newLevelId: to.id };
  },
};

async function findFading(config: AutoFadeConfig): Promise<Fading | null> {
  const { minimumScore, consecutiveSessions, minTrials, promptLevels } = config;
  const hasCriteria = minimumScore > 0 && consecutiveSessions > 0 && minTrials > 0;
  if (!config.canAutoFade || !hasCriteria || isRecordedTableMissing()) return null;
  const change = await findPromptLevelInForce(config.targetId);
  const from = promptLevels.find(({ id }) => idsEqual(id, change?.levelId));
  if (!change || !from || isIndependent(from)) return null;
  const [to] = promptLevels
    .filter(({ sortOrder, name }) => sortOrder > from.sortOrder && !isNoPrompt(name))
    .sort((first, second) => first.sortOrder - second.sortOrder);
  if (!to) return null;
  const moreHelp = promptLevels.filter(
    ({ sortOrder, name }) => sortOrder < from.sortOrder && !isNoPrompt(name),
  );
  const scores = await readScoresSince(config, change, moreHelp);
  const isMastered = scores.length === consecutiveSessions && scores.every((score) => score >= minimumScore);
  return isMastered ? { change, from, to } : null;
}

const isIndependent = ({ id, name }: FadingPromptLevel) =>
  idsEqual(id, INDEPENDENT_PROMPT_LEVEL_ID) || name.toLowerCase() === 'independent';

/** Offered among the levels as the answer of a trial that no prompt helped. */
const isNoPrompt = (name: string) => name.toLowerCase() === 'no';

/** A colleague may be working with the learner at the same time: nobody knows yet how that session goes. */
const HAS_ENDED_SQL = sqlLowerNotIn(
  "COALESCE(ea.statuscode, '')",
  withOptionSetCodes(SESSION_STATUS_CODES, ['InProgress']),
);

/**
 * Whole percents of the newest sessions with enough trials, the newest first. A colleague's device may not have known of the
 * change: what was learned only with more help is no success at the level in force.
 */
async function readScoresSince(
  { targetId, minimumScore, minTrials, consecutiveSessions }: AutoFadeConfig,
  { changedOn, levelId }: PromptChange,
  moreHelp: readonly FadingPromptLevel[],
): Promise<number[]> {
  const startedOn = sqlNormalizedDateTimeExpr(
    "COALESCE(NULLIF(ea.kvt_actualperiodstart, ''), ea.kvt_periodstart)",
  );
  // Starts are stored to the minute: one right after the change would seem to lie before it.
  const changedInMinute = toSqlComparableDateTime(changedOn)?.slice(0, 16) ?? null;
  // Sessions that are still being downloaded may be here in part.
  const { from, downloading } = readHistoryBounds();
  const wholeSince = downloading ? toSqlUtcDateTime(from) : '';
  const hasTrialAt = (levelIds: readonly string[]) =>
    `COALESCE(MAX(${sqlLowerIn('c.kvt_componentresponse_id', levelIds)}), 0)`;
  const rows = await databaseService.executeSql<{ correct: number; trials: number }>(
    `SELECT count(*) AS trials,
       SUM(${isCorrectTrialSql('c')}) AS correct
     FROM msemr_observation o
     JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.kvt_target_id = ? AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.Prompt}'
       AND ${isActiveOrNewSql('o')} AND ${notExcludedSql('o')} AND ${encounterNotCancelledSql('ea')}
       AND ${HAS_ENDED_SQL} AND ${startedOn} >= ? AND ${startedOn} >= ?
     GROUP BY ea.id HAVING count(*) >= ?
       AND (correct * 100 < trials * ? OR ${hasTrialAt([levelId])}
         OR NOT ${hasTrialAt(moreHelp.map(({ id }) => id))})
     ORDER BY ${startedOn} DESC, ea.id DESC LIMIT ?`,
    [targetId, changedInMinute, wholeSince, minTrials, minimumScore, consecutiveSessions],
  );
  return rows.map(({ correct, trials }) => Math.floor((correct * 100) / trials));
}
