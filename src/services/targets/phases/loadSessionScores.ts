// How a target scored in each session, and in each entry made without one: the numbers that its phase rules count.
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { isActiveOrNewSql } from '../../../queries/clinicalSql';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { isTrial } from '../../../shared/measures/entries';
import { MEASURES } from '../../../shared/measures/MEASURES';
import {
  type CountedDataOptions,
  type CountedEntry,
  dropBackdatedManualEntries,
  oldestFirst,
  performersOf,
  readCountedData,
} from '../counting/countedData';
import type { SessionScore } from '../counting/countedWindows';
import { loadTaskAnalysisChainScores } from '../steps/loadTaskAnalysisScores';
import { loadTaskAnalysisState } from '../steps/taskAnalysisState';

/**
 * An observation with several components comes back as several of these rows, one per component,
 * so numerator, denominator and quantity repeat while answerId and value differ.
 */
interface TrialRow {
  readonly code: string;
  readonly performerId: string | null;
  readonly numerator: number | null;
  readonly denominator: number | null;
  readonly quantity: number | null;
  /** Of the trial; null for an observation without trials. */
  readonly answerId: string | null;
  readonly value: number | null;
}

const TRIAL_CODES = Object.values(MEASURES).flatMap(({ entry, observationCodes }) =>
  isTrial(entry) ? observationCodes : [],
);

/** Oldest first. */
export async function loadSessionScores(
  targetId: string,
  options: CountedDataOptions,
): Promise<SessionScore[]> {
  const { stepIds } = await loadTaskAnalysisState(targetId);
  // A target with steps is scored by its chain instead, so the code below deals with targets
  // without steps.
  if (stepIds.length > 0) return loadTaskAnalysisChainScores(targetId, stepIds, options);

  // The LEFT JOIN keeps observations that have no component; a manual entry that holds just a
  // total would otherwise vanish here.
  const { entries, minimumTrials } = await readCountedData<TrialRow>(targetId, options, {
    codes: TRIAL_CODES,
    columns: `lower(obs.msemr_code_id) AS code, obs.kvt_performer_id AS performerId,
      obs.msemr_valuerationumeratorvalue AS numerator, obs.msemr_valueratiodenominatorvalue AS denominator,
      obs.msemr_valuetypequantityvalue AS quantity, oc.msemr_obscomponentcode_id AS answerId,
      oc.msemr_valuequantityvalue AS value`,
    joins: `LEFT JOIN msemr_observationcomponent oc
      ON oc.msemr_observation_id = obs.id AND ${isActiveOrNewSql('oc')}`,
  });
  // An entry with neither a trial nor a percentage is dropped before backdated ones are looked
  // for. Comparing with undefined keeps a percentage of 0.
  const scored = entries
    .map((entry) => ({ ...entry, ...scoreOf(entry) }))
    .filter(({ percent, trials }) => percent !== undefined || trials > 0);
  // A bare percentage has no number of trials to hold against minimumTrials, so it passes whatever
  // the minimum.
  return dropBackdatedManualEntries(scored)
    .filter(({ percent, trials }) => percent !== undefined || trials >= minimumTrials)
    .sort(oldestFirst)
    .map(({ id, start, day, rows, isManual, trials, correct, percent }) => ({
      sessionId: id,
      start: new Date(start).toISOString(),
      day,
      performers: performersOf(rows),
      trials,
      correct,
      ...(percent !== undefined && { percent }),
      ...(isManual && { manual: true }),
    }));
}

type Score = Pick<SessionScore, 'trials' | 'correct' | 'percent'>;

/**
 * Trials recorded one by one win; totals are read just for a manual entry without them. 8 of 10
 * gives 10 trials and 8 correct; a lone quantity of 87.6 gives 0 trials and 87 percent.
 */
function scoreOf({ isManual, rows }: CountedEntry<TrialRow>): Score {
  // Just null is dropped, as ?? lets false through: true, false and null count as 2 trials with 1
  // correct.
  const results = rows.flatMap((row) => trialResult(row) ?? []);
  const trials = results.length;
  if (trials > 0 || !isManual) return { trials, correct: results.filter(Boolean).length };
  const [entry] = rows;
  if (entry?.denominator && entry.denominator > 0) {
    return { trials: entry.denominator, correct: entry.numerator ?? 0 };
  }
  // Reached when the denominator is missing or not above zero. Rounding down keeps 79.9 from
  // meeting a limit of 80.
  const percent = entry?.quantity ?? null;
  return { trials, correct: 0, ...(percent !== null && { percent: Math.floor(percent) }) };
}

/** Whether the trial was correct; null when the row holds none. */
function trialResult({ code, answerId, value }: TrialRow): boolean | null {
  // Those before prompting began have an answer instead.
  if (code === OBSERVATION_CODE_IDS.Prompt && value !== null) return value >= 1;
  if (idsEqual(answerId, DTT_YES_ID)) return true;
  return idsEqual(answerId, DTT_NO_ID) ? false : null;
}
