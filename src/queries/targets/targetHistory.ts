// The history of a target or a behaviour objective, newest first: its data points and notes, and the changes of its
// phase, condition, prompt level and taught steps.
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  AUTOMATION_BASELINED_CONDITION_CHANGE_CATEGORY_ID,
  CONDITION_CHANGE_CODE_ID,
  MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  OBSERVATION_CODE_IDS,
  SYSTEM_CONTACT_ID,
  TARGET_DATA_POINT_CODE_IDS,
} from '../../config/clinicalIds';
import { OBSERVATION_STATUS_CODES } from '../../config/optionSets';
import { encounterNotCancelledSql } from '../../config/sessionCodes';
import { inAnyCaseSql } from '../../database/base/idList';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { idsEqual } from '../../shared/ids/idsEqual';
import { FORMS } from '../../shared/measures/MEASURES';
import { observationNoteText, RESTORED_OBSERVATION_STATUS } from '../../shared/observations/observationNotes';
import { sqlCaseMap, sqlLowerIn } from '../../shared/text/sqlText';
import { parseDateMs } from '../../shared/time/dates';
import { dateOfDayEntry } from '../../shared/time/localCalendarDay';
import { holdsDataSql, isActiveRecordSql } from '../clinicalSql';
import { isExcludedStatus } from '../observations/exclusionStatus';
import { recordedAtSql } from '../observations/recordedAtSql';
import { scoredQuantitySql, scoredRatioColumnsSql } from '../observations/scoredQuantitySql';
import { type DeviceReceipt, isUnseenBy, readDeviceReceipts, readersOf } from './commentReaders';
import { readLifecycle, readPromptChanges } from './historyChanges';
import {
  dataPointTypeOf,
  type HistoryComponent,
  type HistoryItem,
  type HistoryItemType,
  isDataPointType,
  type StoredScore,
  scoreDisplayOf,
} from './historyItem';
import { type HistoryRow, historyItem, performerFields } from './historyRow';
import { mayMissData, type TargetDataState } from './missingData';

// For callers outside this program.
export type { HistoryItem } from './historyItem';

interface HistoryReader {
  /** Whose unread comments to tell. */
  userId?: string | null;
}

/**
 * The history loaders leave out `db` and read through `databaseService`; `hasTargetActiveData`
 * passes its own runner, so that the check sees what that caller's transaction sees.
 */
interface ObservationReader extends HistoryReader {
  activityReportScope?: boolean;
  db?: SqlRunner;
}

/**
 * A row as the query in `readObservations` selects it. `codeId` is lower-cased there and so can be
 * compared with `===`, while the category and performer ids come as stored and have to go through
 * `idsEqual`. The answers of EXISTS arrive as numbers, not as booleans.
 */
interface ObservationRow extends HistoryRow, StoredScore {
  codeId: string;
  status: string | null;
  categoryId: string | null;
  /** Whether the target was ever in generalization, the one taught phase whose sessions store no category. */
  wasGeneralized: number;
  sessionId: string | null;
  valueText: string | null;
  components: number;
  holdsData: number;
}

/**
 * The categories that make a data point active data. A data point with some other category isn't
 * active, whatever phases the target has been in; see `wasTaught`.
 */
const TAUGHT_CATEGORY_IDS = [
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  // The server uses one id for this category and for the achievement status.
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
];

interface TargetHistoryOptions extends HistoryReader {
  activityReportScope?: boolean;
  listsInactivePhaseChanges?: boolean;
}

/**
 * The three reads don't depend on each other, so they run side by side, and the order is made at
 * the end over all entries together. `activityReportScope` narrows the observations alone: phase
 * and prompt changes are the same with it and without it.
 */
export async function loadTargetHistoryItems(
  targetId: string,
  { activityReportScope = false, userId, listsInactivePhaseChanges }: TargetHistoryOptions = {},
): Promise<HistoryItem[]> {
  const [observations, phases, prompts] = await Promise.all([
    readObservations(targetId, { activityReportScope, userId }),
    readLifecycle(targetId, listsInactivePhaseChanges),
    readPromptChanges(targetId),
  ]);
  return newestFirst([...observations, ...phases, ...prompts]);
}

/**
 * Prompt changes aren't read here, and what else belongs to skills is filtered out before the
 * components are attached. An entry without component rows, such as a change of phase, gets an
 * empty list and not undefined.
 */
export async function loadBehaviorHistoryItems(
  objectiveId: string,
  { userId }: HistoryReader = {},
): Promise<HistoryItem[]> {
  const [observations, phases, components] = await Promise.all([
    readObservations(objectiveId, { userId }),
    readLifecycle(objectiveId, true),
    readComponents(objectiveId),
  ]);
  const items = [...observations, ...phases].filter(({ type }) => !isOfSkillsOnly(type));
  return newestFirst(items.map((item) => ({ ...item, components: components.get(item.id) ?? [] })));
}

/** Nothing that a behavior does is right or wrong, and it isn't prompted or taught in steps. */
const isOfSkillsOnly = (type: HistoryItemType): boolean =>
  type === 'promptChange' ||
  type === 'stepChange' ||
  (isDataPointType(type) && FORMS[type].unit === 'percent');

/**
 * `targetHasData` is wider than `hasData`: a history that holds nothing but a prompt change gives
 * `hasData` false and `targetHasData` true.
 */
export function summarizeHistoryItems(items: readonly Pick<HistoryItem, 'type' | 'isActiveData'>[]): {
  hasData: boolean;
  hasActiveData: boolean;
  targetHasData: boolean;
} {
  const hasData = items.some(({ type }) => isDataPointType(type));
  return {
    hasData,
    hasActiveData: items.some(({ isActiveData }) => isActiveData),
    targetHasData: hasData || items.some(({ type }) => type === 'promptChange'),
  };
}

/**
 * What decides which phases are in reach of a target, how it can be measured, and whether it can be removed. `items` are its
 * history, for callers who have it.
 */
export async function loadTargetDataState(
  targetId: string,
  items?: readonly HistoryItem[],
): Promise<TargetDataState> {
  // They are no entries of a history, and are recorded without telling the phase.
  if (await hasAbcObservations(targetId)) return { hasData: true, hasActiveData: true };
  // An empty `items` counts as a history that was given, so it isn't read again; the read happens
  // for undefined alone.
  const { hasData, hasActiveData } = summarizeHistoryItems(items ?? (await loadTargetHistoryItems(targetId)));
  // What may be missing can turn a false into a true and not the reverse, so data found in the
  // history count whatever this says.
  const missing = await mayMissData(targetId);
  return {
    hasData: hasData || missing.hasData,
    hasActiveData: hasActiveData || missing.hasActiveData,
  };
}

/** Whether data were, or may have been, recorded on the target while it was taught. */
export async function hasTargetActiveData(targetId: string, db: SqlRunner): Promise<boolean> {
  // The ABC check stops at its first row, so it goes first; reading and mapping all observations
  // of the target comes last, when neither of the others has settled the answer.
  if (await hasAbcObservations(targetId, db)) return true;
  if ((await mayMissData(targetId, db)).hasActiveData) return true;
  return (await readObservations(targetId, { db })).some(({ isActiveData }) => isActiveData);
}

export async function hasAbcObservations(
  objectiveId: string,
  db: SqlRunner = databaseService,
): Promise<boolean> {
  // Existence is enough here, hence LIMIT 1. Records that are no longer active don't count.
  const found = await db.executeSql(
    `SELECT 1 FROM msemr_observation o WHERE o.kvt_target_id = ? AND ${isActiveRecordSql('o')}
       AND lower(o.msemr_code_id) = '${OBSERVATION_CODE_IDS.AbcObservation}' LIMIT 1`,
    [objectiveId],
  );
  return found.length > 0;
}

// --- Observations ---------------------------------------------------------------------------------

async function readObservations(
  targetId: string,
  { activityReportScope, userId, db = databaseService }: ObservationReader,
): Promise<HistoryItem[]> {
  // The spread makes a new array, so the push below doesn't alter the shared constant. With the
  // flag off, session narratives aren't even queried.
  const codes = [...TARGET_DATA_POINT_CODE_IDS, CONDITION_CHANGE_CODE_ID];
  if (featureFlagService.isEnabled('enableTargetComments')) codes.push(OBSERVATION_CODE_IDS.SessionNarrative);
  // For the report, the performer must be a contact that is stored here, and a data point must
  // belong to a session that wasn't cancelled. One without a session falls out, because a null id
  // matches no assignment. Condition changes need no session. `codeId` is the alias from the
  // select list below, so renaming it there breaks this condition.
  const reportScope = `AND performer.id IS NOT NULL AND (codeId = '${CONDITION_CHANGE_CODE_ID}'
    OR EXISTS (SELECT 1 FROM kvt_encounterassignment ea
      WHERE ea.id = o.kvt_encounterservice_id AND ${encounterNotCancelledSql('ea')}))`;
  // The LEFT JOIN keeps observations whose performer isn't stored here; the report scope is what
  // drops them. There is no ORDER BY, since `newestFirst` sorts once the phases and prompts are
  // added.
  const rows = await db.executeSql<ObservationRow>(
    `SELECT o.id, lower(o.msemr_code_id) AS codeId, ${recordedAtSql('o')} AS date,
       ${sqlCaseMap('o.msemr_status', OBSERVATION_STATUS_CODES)} AS status,
       o.kvt_category_id AS categoryId, o.kvt_encounterservice_id AS sessionId, o.kvtemr_valuetext AS valueText,
       EXISTS (SELECT 1 FROM kvt_goallifecycleactivity gla WHERE gla.kvt_goal_id = o.kvt_target_id
         AND lower(gla.kvt_achievementstatus_id) = '${ACHIEVEMENT_STATUS_GENERALIZING_ID}') AS wasGeneralized,
       ${scoredRatioColumnsSql('o')}, ${scoredQuantitySql('o')} AS quantity,
       (SELECT count(*) FROM msemr_observationcomponent c WHERE c.msemr_observation_id = o.id) AS components,
       ${holdsDataSql('o')} AS holdsData, ${performerFields('o.kvt_performer_id')}
     FROM msemr_observation o LEFT JOIN contact performer ON performer.id ${inAnyCaseSql('o.kvt_performer_id')}
     WHERE o.kvt_target_id = ? AND ${isActiveRecordSql('o')} AND ${sqlLowerIn('o.msemr_code_id', codes)}
       ${activityReportScope ? reportScope : ''}`,
    [targetId],
  );
  // Without a user the empty map is enough, as `commentMarks` then returns before it looks at
  // receipts.
  const receipts = userId ? await readDeviceReceipts(userId) : new Map<string, DeviceReceipt>();
  // The emptied rows go before the mapping, so they count neither as data points nor as comments.
  return rows
    .filter((row) => !isEmptied(row))
    .map((row) => ({ ...observationItem(row), ...commentMarks(row, userId, receipts) }));
}

/** A comment without data was taken out again: the row stays, so that other devices learn of it. */
const isEmptied = ({ codeId, holdsData, valueText }: ObservationRow): boolean =>
  dataPointTypeOf(codeId) !== undefined &&
  !holdsData &&
  valueText !== null &&
  observationNoteText(valueText).trim() === '';

function observationItem(row: ObservationRow): HistoryItem {
  const { codeId, valueText, components, denominator } = row;
  const noteText = observationNoteText(valueText).trim() || null;
  const isCondition = codeId === CONDITION_CHANGE_CODE_ID;
  // The condition code is asked for first, then the data point codes; what remains, such as a
  // session narrative, becomes a note.
  const type = isCondition ? 'conditionChange' : (dataPointTypeOf(codeId) ?? 'note');
  const isDataPoint = dataPointTypeOf(codeId) !== undefined;
  // Data points and condition changes without a session belong to a day, so `dateOfDayEntry` works
  // out their date. A note without a session keeps its recorded time.
  const isDayEntry = (isDataPoint || isCondition) && !row.sessionId;
  // The fields after the spread replace those of `historyItem`, so the spread has to stay first.
  // For prompt data the components are the trials: 12 components with a denominator of 10 give 12,
  // and 0 components fall back to 10. The text of a condition change goes into `changeLabel` and
  // leaves `noteText` null, so it isn't shown twice.
  return {
    ...historyItem(row, type),
    date: isDayEntry ? dateOfDayEntry(row.date) : row.date,
    scoreDisplay: scoreDisplayOf(codeId, row),
    isComplete: row.status?.toLowerCase() === RESTORED_OBSERVATION_STATUS,
    isExcludedFromAnalysis: isExcludedStatus(row.status),
    totalTrials: type === 'prompt' ? components || denominator : denominator,
    isActiveData: isDataPoint && wasTaught(row),
    changeLabel: isCondition ? noteText : null,
    isAutoChange:
      isCondition &&
      (idsEqual(row.categoryId, AUTOMATION_BASELINED_CONDITION_CHANGE_CATEGORY_ID) ||
        idsEqual(row.performerId, SYSTEM_CONTACT_ID)),
    noteText: isCondition ? null : noteText,
    sessionId: row.sessionId,
    status: row.status,
    categoryId: row.categoryId,
  };
}

/**
 * A stored category decides alone. Without one, a data point counts as taught when it has a
 * session and the target was generalized at some time: a session with `wasGeneralized` 1 gives
 * true, with 0 false, and no session gives false.
 */
const wasTaught = ({ categoryId, sessionId, wasGeneralized }: ObservationRow): boolean =>
  categoryId ? isOneOf(TAUGHT_CATEGORY_IDS, categoryId) : Boolean(sessionId && wasGeneralized);

/**
 * Both marks are false without a user, without note text, or for a condition change, whose text is
 * a label and not a comment.
 */
function commentMarks(
  { id, codeId, valueText, performerId }: ObservationRow,
  userId: string | null | undefined,
  receipts: ReadonlyMap<string, DeviceReceipt>,
): Pick<HistoryItem, 'isBtComment' | 'isUnreadBtComment'> {
  const hasNote = valueText !== null && observationNoteText(valueText).trim() !== '';
  if (!userId || !hasNote || codeId === CONDITION_CHANGE_CODE_ID) {
    return { isBtComment: false, isUnreadBtComment: false };
  }
  // `readersOf` gets the stored text as it is, not the trimmed note that `observationItem` shows.
  const seenBy = readersOf(id, valueText, userId, receipts);
  return { isBtComment: true, isUnreadBtComment: isUnseenBy({ performerId, seenBy }, userId) };
}

/**
 * Groups the components by observation in one query instead of one query per entry. The pushes
 * follow the row order, so each list stays sorted by sequence and then by id.
 */
async function readComponents(targetId: string): Promise<Map<string, HistoryComponent[]>> {
  const rows = await databaseService.executeSql<HistoryComponent & { observationId: string }>(
    `SELECT o.id AS observationId, c.id, c.msemr_valuedatetime AS date, c.kvt_sequence AS sequence,
       c.msemr_valuequantityvalue AS quantity, c.msemr_valuerationumerator AS observedSeconds
     FROM msemr_observation o JOIN msemr_observationcomponent c ON c.msemr_observation_id = o.id
     WHERE o.kvt_target_id = ? AND ${isActiveRecordSql('o')} ORDER BY c.kvt_sequence, c.id`,
    [targetId],
  );
  const components = new Map<string, HistoryComponent[]>();
  for (const { observationId, ...component } of rows) {
    const known = components.get(observationId);
    if (known) known.push(component);
    else components.set(observationId, [component]);
  }
  return components;
}

const isOneOf = (ids: readonly string[], id: string | null) => ids.some((known) => idsEqual(known, id));

/** Entries of one moment keep an order of their own, so that a list doesn't jump. */
function newestFirst(items: HistoryItem[]): HistoryItem[] {
  // Sorts in place, which is fine for the fresh arrays that both loaders pass. When the times are
  // equal the difference is 0, and the greater id goes first: `a` and `b` of one moment give `b`,
  // `a`.
  return items.sort(
    (first, second) => parseDateMs(second.date) - parseDateMs(first.date) || (first.id < second.id ? 1 : -1),
  );
}
