// The entries of one target in a session, as its data entry screen shows them.
import { DTT_YES_ID } from '../../../config/clinicalIds';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { getObservationsForTarget, type TargetDataPoint } from '../../../queries/observations/observations';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { isTrial } from '../../../shared/measures/entries';
import { MEASURES } from '../../../shared/measures/MEASURES';
import type { Measure } from '../../../shared/measures/Measure';
import { isTrueLike } from '../../../shared/text/lenientBoolean';
import type { ObservationComponent } from '../scores';
import type { CollectionPromptLevel, TargetListItem } from '../TargetListItem';

/**
 * What offered levels and those read from the database have in common, so that one map can hold
 * both.
 */
type LevelScore = Pick<CollectionPromptLevel, 'name' | 'isIndependent'>;

/** The newest first. */
export async function loadTargetComponents(
  sessionId: string,
  {
    id: targetId,
    formOfMeasureDetail: kind,
    promptLevels = [],
  }: Pick<TargetListItem, 'id' | 'formOfMeasureDetail' | 'promptLevels'>,
): Promise<ObservationComponent[]> {
  const rows = await getObservationsForTarget(sessionId, targetId);
  const measure = MEASURES[kind];
  // Other measures skip the lookup. With the empty map their entries get no level name, and
  // isCorrect can't fall back on a level.
  const levels =
    measure.entry === 'promptedTrial'
      ? await resolvePromptLevels(rows, promptLevels)
      : new Map<string, LevelScore>();
  // The position stands in for a missing sequence and relies on the rows arriving newest first: of
  // 4 rows the first gets 4 and the last 1. Rows that are dropped still use up their number.
  return rows.flatMap((row, index) =>
    isDataPoint(row, measure) ? [toComponent(row, rows.length - index, { targetId, measure, levels })] : [],
  );
}

/** Also the levels that trials were recorded with and that aren't offered any more: prompts fade, and levels are deleted. */
async function resolvePromptLevels(
  rows: readonly TargetDataPoint[],
  promptLevels: readonly CollectionPromptLevel[],
): Promise<Map<string, LevelScore>> {
  const levels = new Map<string, LevelScore>(promptLevels.map((level) => [level.id, level]));
  const missing = new Set(
    rows.flatMap(({ kvt_componentresponse_id: id }) => (id && !levels.has(id) ? id : [])),
  );
  if (levels.size === 0 || missing.size === 0) return levels;
  const earlier = await databaseService.executeSql<{ id: string; name: string; isIndependent: unknown }>(
    `SELECT id, COALESCE(kvt_name, '') AS name, kvt_scoreascorrect AS isIndependent FROM kvt_promptlevel
     WHERE id ${IN_ID_LIST}`,
    [idList(missing)],
  );
  // Just ids that weren't offered are read here, so a level's current definition is never
  // overwritten. An id that isn't found stays out of the map, and its entry has no level name.
  for (const { id, name, isIndependent } of earlier) {
    levels.set(id, { name, isIndependent: isTrueLike(isIndependent) });
  }
  return levels;
}

/** What sums up several trials, and a confirmed zero, are none. */
function isDataPoint(row: TargetDataPoint, { entry }: Measure): boolean {
  if (isSummary(row) && row.msemr_valuetypequantityvalue === 0) return false;
  if (isTrial(entry)) {
    // A numerator of 0 is an answer, hence the comparison with null. A summary with neither
    // numerator nor level says nothing about a trial.
    const hasAnswer = (row.msemr_valuerationumerator ?? row.kvt_componentresponse_id) !== null;
    if (isSummary(row) && !hasAnswer) return false;
    // An answer code is enough. Without one, a denominator of 1 or none passes as a single trial,
    // while 4 of 5 is a sum and is left out.
    return Boolean(row.msemr_obscomponentcode_id) || (row.msemr_valueratiodenominator ?? 0) <= 1;
  }
  // For periods a summary is no entry; for the remaining kinds it may stand as one.
  return entry !== 'period' || !isSummary(row);
}

/**
 * A row that bears its observation's own id stands for the whole observation, not for an entry
 * within it.
 */
const isSummary = (row: TargetDataPoint): boolean => row.id === row.msemr_observation_id;

function toComponent(
  row: TargetDataPoint,
  position: number,
  {
    targetId,
    measure,
    levels,
  }: { targetId: string; measure: Measure; levels: ReadonlyMap<string, LevelScore> },
): ObservationComponent {
  const levelId = row.kvt_componentresponse_id ?? undefined;
  const level = levelId === undefined ? undefined : levels.get(levelId);
  // observationId receives the target's id here, not that of the stored observation. An entry
  // without a time gets the current one.
  return {
    id: row.id,
    observationId: targetId,
    timestamp: row.msemr_valuedatetime ?? new Date().toISOString(),
    sequence: row.kvt_sequence ?? position,
    isCorrect: isCorrect(row, measure, level),
    value: countOf(row, measure),
    durationMs: durationOf(row, measure),
    promptLevelId: levelId,
    promptLevelName: level?.name,
    addedAfterSession: isTrueLike(row.kvt_addedaftersession),
    ...(isSummary(row) && { isWholeObservation: true }),
  };
}

function isCorrect(
  row: TargetDataPoint,
  { entry }: Measure,
  level: LevelScore | undefined,
): boolean | undefined {
  // Undefined means that the measure has no right or wrong, as distinct from false.
  if (!isTrial(entry)) return undefined;
  // Prompting may have begun or ended since the trial was recorded.
  if (idsEqual(row.msemr_obscomponentcode_id, DTT_YES_ID) || row.msemr_valuerationumerator === 1) return true;
  // As it was scored: the level may count otherwise by now.
  const score = row.msemr_valuequantityvalue ?? row.msemr_valuerationumerator;
  // A stored 0 is wrong even if the level counts as independent. The level decides just when no
  // score was stored, and an unknown level then gives false.
  return score === null ? level?.isIndependent === true : score > 0;
}

function countOf(row: TargetDataPoint, { entry, isOverSession }: Measure): number {
  const { msemr_valuerationumerator: numerator, msemr_valuequantityvalue: quantity } = row;
  const total = row.msemr_valuetypequantityvalue;
  switch (entry) {
    case 'period':
      return quantity ?? numerator ?? 0;
    case 'event': {
      // Once the session has ended, the total of a rate is the rate.
      const rated = isOverSession ? row.msemr_valueratiodenominator : null;
      // An entry without any number still stands for one event, hence the 1 at the end. A stored 0
      // is kept, since ?? passes over null and undefined alone.
      return (isSummary(row) ? (rated ?? total ?? numerator) : (numerator ?? quantity)) ?? 1;
    }
    case 'trial':
    case 'promptedTrial':
    case 'steps':
    case 'episode':
    case 'choices':
      return numerator ?? quantity ?? total ?? 0;
  }
}

function durationOf(row: TargetDataPoint, { entry }: Measure): number | undefined {
  // Periods keep their length in the numerator, where other kinds keep a count or score. Episodes
  // keep it in the quantity, or in the observation's total if that is missing.
  const seconds =
    entry === 'period'
      ? row.msemr_valuerationumerator
      : entry === 'episode'
        ? (row.msemr_valuequantityvalue ?? row.msemr_valuetypequantityvalue)
        : null;
  // A length of 0 stays 0 milliseconds; undefined means that none was stored or that the kind has
  // none.
  return seconds === null ? undefined : seconds * 1_000;
}
