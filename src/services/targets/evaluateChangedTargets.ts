// What a batch of changes means for targets: those whose rules may be met now are evaluated. Loads with the first change.
import { isConnectionGenerationStale } from '../../database/base/connectionGeneration';
import { IN_ID_LIST, idInAnyCase, idList } from '../../database/base/idList';
import { databaseService } from '../../database/databaseService';
import {
  type DataChangeEvent,
  type DataChangeRow,
  dataChangeRows,
} from '../../database/queue/observationChangeFeed';
import { logger } from '../../ground/logger/logger';
import { isActiveRecordSql } from '../../queries/clinicalSql';
import { MEASURES } from '../../shared/measures/MEASURES';
import { endedUnsubmittedSessionSql } from './counting/countedData';
import { evaluateTargets } from './phaseProgressionEvaluation';
import { PHASE_CRITERIA_TABLE } from './phases/phaseCriteriaRows';

/**
 * The promises in `targets` must not reject: one rejection would make `Promise.all` fail and leave
 * the whole batch unevaluated. `readSessionTargets` keeps to this by resolving to an empty list on
 * an error.
 */
export interface TriggerBatch {
  /** Of the connection on which its events happened. */
  readonly generation: number;
  readonly changes: DataChangeEvent[];
  /** For each ended session, its targets. */
  readonly targets: Promise<string[]>[];
}

/** A changed row's target, and whether only its rules changed. */
interface ChangedTarget {
  readonly targetId: string;
  /**
   * True for a row of the criteria table. Such a target is evaluated in the mode 'unsubmitted',
   * unless the same batch also brings data for it or ends a session of it.
   */
  readonly isRuleSave: boolean;
}

/** Rules go by the percentage of right answers. */
const TRIGGER_CODES: ReadonlySet<string> = new Set(
  Object.values(MEASURES).flatMap(({ unit, observationCodes }) =>
    unit === 'percent' ? observationCodes : [],
  ),
);

const log = logger.child('PhaseProgressionTriggers');

/** Never rejects. */
export async function evaluateChangedTargets({ generation, changes, targets }: TriggerBatch): Promise<void> {
  // The events belong to the connection on which they happened, so a batch that outlived it is
  // dropped. The generation also goes to `evaluateTargets`, because the connection can change
  // during the reads in between.
  if (isConnectionGenerationStale(generation)) return;
  try {
    const ended = (await Promise.all(targets)).flat();
    const changed: ChangedTarget[] = [];
    for (const [table, rows] of await readChangedRows(changes)) {
      for (const row of rows) changed.push(...(await findChangedTarget(table, row)));
    }
    const idsOf = (isRuleSave: boolean) =>
      changed.filter((target) => target.isRuleSave === isRuleSave).map(({ targetId }) => targetId);
    // Lower case merges the spellings of one id: "A1" from an ended session and "a1" from a
    // changed trial become one target.
    const direct = new Set([...ended, ...idsOf(false)].map((id) => id.toLowerCase()));

    // A target that has both new data and a saved rule is listed twice here, but comes back once.
    // Since `direct` decides the mode below, it is then evaluated as 'ended'.
    const withRules = await keepTargetsWithRules([...direct, ...idsOf(true)]);
    if (withRules.length === 0) return;
    const evaluated = withRules.map((targetId) => ({
      targetId,
      mode: direct.has(targetId.toLowerCase()) ? ('ended' as const) : ('unsubmitted' as const),
    }));
    log.info('evaluating after a data change', {
      targets: evaluated.length,
      endedSessions: targets.length,
      ruleSaveOnly: evaluated.filter(({ mode }) => mode === 'unsubmitted').length,
    });
    await evaluateTargets(evaluated, generation);
  } catch (error) {
    log.warn('phase progression trigger failed (no target evaluated):', error);
  }
}

/** Never rejects. */
export async function readSessionTargets(sessionId: string): Promise<string[]> {
  try {
    const rows = await databaseService.executeSql<{ targetId: string }>(
      `SELECT DISTINCT obs.kvt_target_id AS targetId FROM msemr_observation obs
       WHERE obs.kvt_encounterservice_id = ? AND obs.kvt_target_id IS NOT NULL AND ${isActiveRecordSql('obs')}`,
      [sessionId],
    );
    return rows.map(({ targetId }) => targetId);
  } catch (error) {
    log.warn("reading the ended session's targets failed (none evaluated):", error);
    return [];
  }
}

/** What the changes of each table belong to, each once: the trials of one target all belong to the same. */
async function readChangedRows(
  changes: readonly DataChangeEvent[],
): Promise<Map<string, Iterable<DataChangeRow>>> {
  const rowsOf = new Map<string, Iterable<DataChangeRow>>();
  for (const table of new Set(changes.map((change) => change.table))) {
    const ofTable = changes.filter((change) => change.table === table);
    // Deletions are left out because their rows are taken from the event itself, in `deletedRow`.
    const storedIds = new Set(
      ofTable.filter(({ operation }) => operation !== 'delete').map(({ recordId }) => recordId),
    );
    const stored = storedIds.size > 0 ? await dataChangeRows(databaseService, table, storedIds) : [];
    const rows = [...stored, ...ofTable.flatMap(({ deletedRow }) => deletedRow ?? [])];
    // Objects compare by identity, so their JSON text serves as the key. Twenty trials whose rows
    // hold the same target, session and code leave one row, and so cost one session query instead
    // of twenty.
    rowsOf.set(table, new Map(rows.map((row) => [JSON.stringify(row), row])).values());
  }
  return rowsOf;
}

/** None for a change that can't meet a rule: other measures, and sessions that still run or are submitted. */
async function findChangedTarget(
  table: string,
  { targetId, sessionId, code }: DataChangeRow,
): Promise<ChangedTarget[]> {
  if (!targetId) return [];
  if (table === PHASE_CRITERIA_TABLE) {
    // Saving a rule for a target without any active observation evaluates nothing, as there is no
    // score that could meet it.
    return (await hasObservations(targetId)) ? [{ targetId, isRuleSave: true }] : [];
  }
  // Only the row's code is lowered here, so the codes in `MEASURES` have to be in lower case to
  // match.
  if (!code || !TRIGGER_CODES.has(code.toLowerCase())) return [];
  // An entry made without a session counts at once, with no query. Trials of a running session are
  // passed over here; its targets arrive through `targets` once it has ended.
  const counts = !sessionId || (await isEndedAndUnsubmitted(sessionId));
  return counts ? [{ targetId, isRuleSave: false }] : [];
}

async function hasObservations(targetId: string): Promise<boolean> {
  const rows = await databaseService.executeSql(
    `SELECT 1 FROM msemr_observation obs
     WHERE obs.kvt_target_id ${IN_ID_LIST} AND ${isActiveRecordSql('obs')} LIMIT 1`,
    [idInAnyCase(targetId)],
  );
  return rows.length > 0;
}

async function isEndedAndUnsubmitted(sessionId: string): Promise<boolean> {
  const rows = await databaseService.executeSql(
    `SELECT 1 FROM kvt_encounterassignment ea WHERE ea.id ${IN_ID_LIST} AND ${endedUnsubmittedSessionSql('ea')}`,
    [idInAnyCase(sessionId)],
  );
  return rows.length > 0;
}

/**
 * Grouping by the lowered id gives one row per target, however many rules it has. The id comes
 * back as the criteria table spells it, not as it was passed in, so callers must lower it before
 * comparing.
 */
async function keepTargetsWithRules(targetIds: readonly string[]): Promise<string[]> {
  const rows = await databaseService.executeSql<{ targetId: string }>(
    `SELECT kvt_target_id AS targetId FROM ${PHASE_CRITERIA_TABLE}
     WHERE lower(kvt_target_id) ${IN_ID_LIST} AND ${isActiveRecordSql(PHASE_CRITERIA_TABLE)}
     GROUP BY lower(kvt_target_id)`,
    [idList(new Set(targetIds.map((id) => id.toLowerCase())))],
  );
  return rows.map(({ targetId }) => targetId);
}
