// Scores the summaries of targets in a session anew, from their trials as they are stored: after trials changed in bulk,
// and when a session ends. A target that fails is logged and leaves the others alone; nothing here rejects.
import { TARGET_DATA_POINT_CODE_IDS } from '../../config/clinicalIds';
import { TA_NA_ID, TA_YES_ID } from '../../config/taskAnalysis';
import type { SqlRow } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import type { RecordFields } from '../../database/queue/recordedWrites';
import { combineGuids } from '../../ground/ids/ids';
import { logger } from '../../ground/logger/logger';
import { isExcludedStatus } from '../../queries/observations/exclusionStatus';
import { hasComponentStatusSql } from '../../queries/observations/taskAnalysisTrials';
import { isCorrectTrialSql, isTrialSql } from '../../queries/observations/trialSql';
import type { ScoredTarget } from '../../queries/queryParts';
import { changeAndSend, updateFields } from '../../queries/queuedWrites';
import { notRefusedSql } from '../../queries/refusedRows';
import { setActivePromptLevel } from '../../queries/targets/targetPrompts';
import type { SummaryStatus } from '../../shared/measures/Measure';
import { settingsOfObservation } from '../../shared/measures/settingsOfObservation';
import { ratePerPeriod } from '../../shared/targets/rates';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { averageDurationSeconds } from '../../shared/time/durations';

/**
 * A target whose episodes are timed. The flag picks the status that is written with its duration,
 * and has no part in the duration itself.
 */
export interface TimedTarget {
  readonly targetId: string;
  /** No episode is still being timed. */
  readonly isObservationFinalized: boolean;
}

interface Score {
  readonly correct: number;
  readonly total: number;
}

const log = logger.child('ObservationUpdateCommands');

/** The entries of a target in a session, whichever of its observations they belong to. */
const ENTRIES_FROM = `FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
  WHERE o.kvt_target_id = ? AND o.kvt_encounterservice_id = ?`;
/**
 * SUM over no rows gives NULL, hence the COALESCE to 0. The text ends inside a WHERE clause, so a
 * caller can narrow it by appending another AND.
 */
const SCORE_OF_TRIALS = `SELECT count(*) AS total, COALESCE(SUM(${isCorrectTrialSql('c')}), 0) AS correct
  ${ENTRIES_FROM}`;
/**
 * Narrows the entries by the code of their observation. Counts, durations and rates all read
 * through it, so they agree on what a data point is.
 */
const DATA_POINTS_FROM = `${ENTRIES_FROM} AND ${sqlLowerIn('o.msemr_code_id', TARGET_DATA_POINT_CODE_IDS)}`;

/**
 * The scoring methods share one path: `read` fetches the entries of a target, the totals are
 * worked out from them, and `writeSummary` stores these on the summary. As totals are recounted
 * and not added to, a repeated call with the same entries gives the same score.
 */
export const observationUpdateCommands = {
  updateDttObservationDetails(sessionId: string, targets: readonly ScoredTarget[]): Promise<void> {
    return forEachTarget('updateDttObservationDetails', 'DTT', sessionId, targets, async (target) => {
      const [score] = await read<Score>(
        sessionId,
        target.targetId,
        `${SCORE_OF_TRIALS} AND ${isTrialSql('o', 'c')}`,
      );
      await writeScore(sessionId, target, score);
    });
  },

  // Takes all joined entries of the target as trials, without the extra condition that the DTT
  // score appends.
  updatePromptObservationDetails(sessionId: string, targets: readonly ScoredTarget[]): Promise<void> {
    return forEachTarget('updatePromptObservationDetails', 'Prompt', sessionId, targets, async (target) => {
      const [score] = await read<Score>(sessionId, target.targetId, SCORE_OF_TRIALS);
      await writeScore(sessionId, target, score);
    });
  },

  // Prefers the answers given to single steps. Only a target without any such answer is scored by
  // the values on its components.
  updateTaskAnalysisObservationDetails(sessionId: string, targets: readonly ScoredTarget[]): Promise<void> {
    return forEachTarget('updateTaskAnalysisObservationDetails', 'TA', sessionId, targets, async (target) => {
      const [answered] = await read<Score & { answers: number; trials: number }>(
        sessionId,
        target.targetId,
        STEP_ANSWERS_SQL,
      );
      // Tests the number of answers, not the total: answers that are all "not applicable" give a
      // total of 0 but still decide the score. The fourth argument holds completed trials, as the
      // total counts steps here. One completed trial with 3 yes, 1 no and 1 not applicable gives 3
      // of 4, but is one trial towards the minimum.
      if (answered?.answers) {
        await writeScore(sessionId, target, answered, answered.trials);
        return;
      }
      // Values of 1 or more are correct and those without a value are left out: 1, 0 and NULL give
      // 1 of 2. With no trial count passed on, the total is what gets compared with the minimum.
      const [steps] = await read<Score>(
        sessionId,
        target.targetId,
        `SELECT count(*) AS total, COALESCE(SUM(c.msemr_valuequantityvalue >= 1), 0) AS correct
         ${ENTRIES_FROM} AND c.msemr_valuequantityvalue IS NOT NULL`,
      );
      await writeScore(sessionId, target, steps);
    });
  },

  updateCountObservationDetails(sessionId: string, targetIds: readonly string[]): Promise<void> {
    const targets = targetIds.map((targetId) => ({ targetId }));
    return forEachTarget(
      'updateCountObservationDetails',
      'Count',
      sessionId,
      targets,
      async ({ targetId }) => {
        const [counted] = await read<{ total: number }>(
          sessionId,
          targetId,
          `SELECT count(*) AS total ${DATA_POINTS_FROM}`,
        );
        // Passes no status, so the stored one stays. No data points at all store a 0.
        await writeSummary(sessionId, targetId, { msemr_valuetypequantityvalue: counted?.total ?? 0 });
      },
    );
  },

  updateDurationObservationDetails(sessionId: string, targets: readonly TimedTarget[]): Promise<void> {
    return forEachTarget(
      'updateDurationObservationDetails',
      'Duration',
      sessionId,
      targets,
      async (target) => {
        const episodes = await read<{ seconds: unknown; codeId: string }>(
          sessionId,
          target.targetId,
          `SELECT c.msemr_valuequantityvalue AS seconds, lower(o.msemr_code_id) AS codeId ${DATA_POINTS_FROM} ORDER BY c.id`,
        );
        // The first episode settles the duration type for all of them, and the order by component
        // id makes that choice repeatable.
        const { durationType } = settingsOfObservation(episodes[0]?.codeId ?? '');
        const fields = {
          msemr_valuetypequantityvalue: averageDurationSeconds(
            sumOf(episodes, ({ seconds }) => seconds),
            episodes.length,
            durationType === 'TotalDuration',
          ),
          msemr_valuerationumeratorvalue: episodes.length,
        };
        // The summary stays preliminary while an episode is still being timed, though the duration
        // so far is stored already.
        await writeSummary(
          sessionId,
          target.targetId,
          fields,
          target.isObservationFinalized ? 'final' : 'preliminary',
        );
      },
    );
  },

  // Reads the length of the session once for all targets. This happens before the per-target
  // handling of failures, so it needs its own catch: without the length no target is scored, and
  // the caller still sees no rejection.
  async updateRateObservationDetails(sessionId: string, targetIds: readonly string[]): Promise<void> {
    let sessionMinutes: number;
    try {
      const [session] = await databaseService.executeSql<{ minutes: number | null }>(
        'SELECT kvt_duration AS minutes FROM kvt_encounterassignment WHERE id = ?',
        [sessionId],
      );
      sessionMinutes = session?.minutes ?? 0;
    } catch (error) {
      log.warn(`Rate update failed reading session duration for ${sessionId}:`, error);
      return;
    }
    const targets = targetIds.map((targetId) => ({ targetId }));
    await forEachTarget('updateRateObservationDetails', 'Rate', sessionId, targets, async ({ targetId }) => {
      const intervals = await read<RateInterval>(
        sessionId,
        targetId,
        `SELECT c.msemr_valuequantityvalue AS count, c.msemr_valuerationumerator AS seconds,
           o.msemr_valueboolean AS isOverSession, lower(o.msemr_code_id) AS codeId ${DATA_POINTS_FROM} ORDER BY c.id`,
      );
      await writeSummary(sessionId, targetId, rateFields(intervals, sessionMinutes));
    });
  },

  /** Entries without a level are left alone. */
  async updateActivePrompt(
    nextPromptLevels: ReadonlyMap<string, string | null | undefined>,
    isAutoFade: boolean,
  ): Promise<void> {
    log.info(`[ObsUpdateCmd] updateActivePrompt: isAutoFade=${isAutoFade}, targets=${nextPromptLevels.size}`);
    await settleEach(
      'Active prompt',
      [...nextPromptLevels],
      ([targetId]) => targetId,
      async ([targetId, levelId]) => {
        if (levelId) await setActivePromptLevel(targetId, levelId, isAutoFade);
      },
    );
  },
};

/**
 * A status condition that comes out NULL counts as not completed. This must stand above the SQL
 * that embeds it, while the methods further up may use that SQL because they run only after the
 * module has loaded.
 */
const IS_COMPLETED = `COALESCE(${hasComponentStatusSql('c', ['Completed'])}, 0)`;

/** A step that was not applicable counts in no total; an answer without a value does. */
const STEP_ANSWERS_SQL = `SELECT count(*) AS answers,
    count(DISTINCT CASE WHEN ${IS_COMPLETED} THEN c.id END) AS trials,
    COALESCE(SUM(${IS_COMPLETED} AND COALESCE(lower(answer.kvt_valuecodeableconcept_id), '') <> '${TA_NA_ID}'), 0) AS total,
    COALESCE(SUM(${IS_COMPLETED} AND COALESCE(lower(answer.kvt_valuecodeableconcept_id), '') = '${TA_YES_ID}'), 0) AS correct
  FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
  JOIN kvt_goaltargetobservation answer ON answer.kvt_observationcomponent_id = c.id
    AND ${notRefusedSql('kvt_goaltargetobservation', 'answer')}
  WHERE o.kvt_target_id = ? AND o.kvt_encounterservice_id = ?`;

interface RateInterval {
  readonly count: unknown;
  readonly seconds: unknown;
  readonly isOverSession: unknown;
  readonly codeId: string;
}

/**
 * The first interval decides for all whether the rate is over the session, and its period. Over a
 * session of 30 minutes, 12 entries give 12 in 1800 seconds; otherwise intervals of 60 and 120
 * seconds with counts 3 and 5 give 8 in 180. Seconds go into the numerator column, the count into
 * the denominator.
 */
function rateFields(intervals: readonly RateInterval[], sessionMinutes: number): RecordFields {
  const [first] = intervals;
  const isOverSession = isTrueLike(first?.isOverSession);
  const seconds = isOverSession ? sessionMinutes * 60 : sumOf(intervals, (interval) => interval.seconds);
  const count = isOverSession ? intervals.length : sumOf(intervals, (interval) => interval.count);
  const { ratePeriod } = settingsOfObservation(first?.codeId ?? '');
  return {
    msemr_valuetypequantityvalue: ratePerPeriod(count, seconds, ratePeriod) ?? 0,
    msemr_valuerationumeratorvalue: seconds,
    msemr_valueratiodenominatorvalue: count,
  };
}

/**
 * Binds the target before the session, the reverse of its own parameters, to match the two
 * placeholders. SQL passed in must keep that order and add no placeholder.
 */
const read = <Row>(sessionId: string, targetId: string, sql: string): Promise<Row[]> =>
  databaseService.executeSql<Row>(sql, [targetId, sessionId]);

/**
 * A missing score counts as 0 of 0. With a minimum of 10 trials, 9 leave the summary preliminary
 * and 10 make it final.
 */
function writeScore(
  sessionId: string,
  { targetId, minimumTrials }: ScoredTarget,
  { correct, total }: Score = { correct: 0, total: 0 },
  trials: number = total,
): Promise<void> {
  const fields = { msemr_valuerationumeratorvalue: correct, msemr_valueratiodenominatorvalue: total };
  return writeSummary(sessionId, targetId, fields, trials >= minimumTrials ? 'final' : 'preliminary');
}

async function writeSummary(
  sessionId: string,
  targetId: string,
  fields: RecordFields,
  status?: SummaryStatus,
): Promise<void> {
  // Derived just as `writeDataPoint` derives it, so the summary is found by its id alone.
  const id = combineGuids(targetId, sessionId);
  await changeAndSend(async (tx) => {
    const [stored] = await tx.executeSql<SqlRow>('SELECT * FROM msemr_observation WHERE id = ?', [id]);
    // Only updates: a target without a summary in this session does not get one here.
    if (!stored) return;
    // A new score never brings an excluded observation back.
    const isKept = status === undefined || isExcludedStatus(stored.msemr_status);
    // A kept status is left out of the fields altogether, so it is neither compared nor written.
    // The numbers of an excluded observation are still updated.
    const score = { ...fields, ...(!isKept && { msemr_status: status }) };
    // Devices that score the same entries one after another would otherwise send each other the same row for ever.
    if (!isStored(stored, score)) await updateFields(tx, 'msemr_observation', id, score);
  });
}

function isStored(stored: SqlRow, score: RecordFields): boolean {
  // Compares as text, so 3 equals '3' and ids may differ in case. NULL and a missing column are
  // alike, but NULL and 0 are not: a first zero does get written.
  const inStoredForm = (value: unknown) => String(value ?? '').toLowerCase();
  return Object.entries(score).every(
    ([column, value]) => inStoredForm(stored[column]) === inStoredForm(value),
  );
}

async function forEachTarget<Target extends { readonly targetId: string }>(
  operation: string,
  kind: string,
  sessionId: string,
  targets: readonly Target[],
  update: (target: Target) => Promise<void>,
): Promise<void> {
  log.info(`[ObsUpdateCmd] ${operation}: ${sessionId}, targets=${targets.length}`);
  await settleEach(kind, targets, ({ targetId }) => targetId, update);
}

/**
 * Starts all updates at once, in no guaranteed order, and waits for the last. Each failure is
 * caught on its own promise, so `update` has to be an async function: a synchronous throw would
 * escape the catch.
 */
async function settleEach<Target>(
  kind: string,
  targets: readonly Target[],
  idOf: (target: Target) => string,
  update: (target: Target) => Promise<void>,
): Promise<void> {
  await Promise.all(
    targets.map((target) =>
      update(target).catch((error) => log.warn(`${kind} update failed for target ${idOf(target)}:`, error)),
    ),
  );
}

/**
 * What is no number adds 0 instead of turning the sum into NaN: '30', null and 12 give 42.
 */
function sumOf<Item>(items: readonly Item[], numberOf: (item: Item) => unknown): number {
  return items.reduce((sum, item) => sum + (Number(numberOf(item)) || 0), 0);
}
