// One stored data point of a target, from a session or entered by hand, as its screen shows it.
import { DTT_YES_ID } from '../../../config/clinicalIds';
import { SESSION_STATUS_CODES } from '../../../config/optionSets';
import { inAnyCaseSql } from '../../../database/base/idList';
import type { SqlRow } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isExcludedStatus } from '../../../queries/observations/exclusionStatus';
import type { TaskAnalysisTrialRow } from '../../../queries/observations/observations';
import { recordedAtSql } from '../../../queries/observations/recordedAtSql';
import { scoredQuantitySql, scoredRatioColumnsSql } from '../../../queries/observations/scoredQuantitySql';
import { idsEqual } from '../../../shared/ids/idsEqual';
import type { EntryKind } from '../../../shared/measures/entries';
import { measureOf } from '../../../shared/measures/MEASURES';
import {
  type ParsedObservationNote,
  parseObservationNote,
  VALUE_TEXT_COLUMN,
} from '../../../shared/observations/observationNotes';
import { optionLabel } from '../../../shared/text/optionLabels';
import { dateOfDayEntry } from '../../../shared/time/localCalendarDay';
import type { ObservationComponent } from '../scores';
import { readOlderTrials, readTrials } from '../summaries/loadTaskAnalysisTrials';
import type { TargetListItem } from '../TargetListItem';
import type { TaskAnalysisTrial } from '../TaskAnalysisTrial';
import type { DataPointValues } from './dataPointValues';

/**
 * Either entries or trials is filled, not both: a task analysis has trials, and the other measures
 * have entries.
 */
export interface DataPoint extends DataPointValues {
  readonly id: string;
  /** Null for an entry made by hand. */
  readonly sessionId: string | null;
  /**
   * Also null when the observation names a session whose assignment isn't in the local database.
   */
  readonly sessionStart: string | null;
  readonly sessionEnd: string | null;
  readonly isSessionSubmitted: boolean;
  readonly date: string | null;
  readonly performerId: string | null;
  readonly performerName: string | null;
  /** In lower case. */
  readonly codeId: string;
  readonly categoryId: string | null;
  readonly isExcluded: boolean;
  readonly note: ParsedObservationNote;
  readonly numerator: number | null;
  readonly denominator: number | null;
  readonly quantity: number | null;
}

/**
 * The query selects all columns of the observation, but only some are typed here. The others are
 * read by column name and need a cast.
 */
interface ObservationRow extends SqlRow {
  readonly id: string;
  readonly sessionId: string | null;
  readonly sessionStart: string | null;
  readonly sessionEnd: string | null;
  readonly sessionStatus: string | null;
  readonly date: string | null;
  readonly performerName: string | null;
  /**
   * The raw columns as stored, which loadTrials hands on with the trials. The numerator and
   * denominator below come from the scored SQL instead and are what the data point shows.
   */
  readonly msemr_valuerationumeratorvalue: number | null;
  readonly msemr_valueratiodenominatorvalue: number | null;
  readonly numerator: number | null;
  readonly denominator: number | null;
  readonly quantity: number | null;
}

/**
 * What the numbers mean depends on the measure: the quantity is seconds for an episode but the
 * value for a period, whose seconds are in the numerator.
 */
interface EntryRow {
  readonly id: string;
  readonly date: string | null;
  readonly sequence: number | null;
  readonly answerId: string | null;
  readonly levelId: string | null;
  readonly levelName: string | null;
  readonly quantity: number | null;
  readonly numerator: number | null;
  readonly statuscode: string | null;
}

/** Null when there is no such observation. */
export async function loadDataPoint(
  observationId: string,
  target: TargetListItem,
): Promise<DataPoint | null> {
  // The left joins keep the observation when its performer or session isn't stored here. An empty
  // session id becomes null, so the check further down that tells an entry made by hand has one
  // case to handle.
  const [row] = await databaseService.executeSql<ObservationRow>(
    `SELECT o.*, NULLIF(o.kvt_encounterservice_id, '') AS sessionId, performer.fullname AS performerName,
       ea.kvt_periodstart AS sessionStart, ea.kvt_periodend AS sessionEnd, ea.statuscode AS sessionStatus,
       ${recordedAtSql('o')} AS date, ${scoredRatioColumnsSql('o')}, ${scoredQuantitySql('o')} AS quantity
     FROM msemr_observation o
     LEFT JOIN contact performer ON performer.id ${inAnyCaseSql('o.kvt_performer_id')}
     LEFT JOIN kvt_encounterassignment ea ON ea.id = o.kvt_encounterservice_id
     WHERE o.id = ?`,
    [observationId],
  );
  if (!row) return null;
  // Sequences may be missing or equal, so the id as second key keeps the order the same on each
  // load.
  const entries = await databaseService.executeSql<EntryRow>(
    `SELECT c.id, c.msemr_valuedatetime AS date, c.kvt_sequence AS sequence, c.statuscode,
       c.msemr_obscomponentcode_id AS answerId, c.kvt_componentresponse_id AS levelId, level.kvt_name AS levelName,
       c.msemr_valuequantityvalue AS quantity, c.msemr_valuerationumerator AS numerator
     FROM msemr_observationcomponent c LEFT JOIN kvt_promptlevel level ON level.id = c.kvt_componentresponse_id
     WHERE c.msemr_observation_id = ? ORDER BY c.kvt_sequence, c.id`,
    [observationId],
  );
  // The target passed in decides how the components are read, not the code stored with the
  // observation. A target with another measure would give the same rows another meaning.
  const { entry: entryKind } = measureOf(target);
  const isTaskAnalysis = entryKind === 'steps';
  // A stored quantity wins as the total, even when it is 0. Without one, an event measure counts
  // its components, so three rows give 3. For other measures the total stays null.
  const { quantity } = row;
  // Turns empty text into null. It only casts and doesn't convert, so it suits text columns alone.
  const asText = (column: string) => (row[column] as string | null) || null;
  return {
    id: row.id,
    sessionId: row.sessionId,
    sessionStart: row.sessionStart,
    sessionEnd: row.sessionEnd,
    isSessionSubmitted: optionLabel(row.sessionStatus, SESSION_STATUS_CODES) === 'Submitted',
    date: row.sessionId ? row.date || null : dateOfDayEntry(row.date),
    performerId: asText('kvt_performer_id'),
    performerName: row.performerName,
    codeId: asText('msemr_code_id')?.toLowerCase() ?? '',
    categoryId: asText('kvt_category_id'),
    isExcluded: isExcludedStatus(asText('msemr_status')),
    note: parseObservationNote(row[VALUE_TEXT_COLUMN]),
    numerator: row.numerator,
    denominator: row.denominator,
    quantity,
    entries: isTaskAnalysis
      ? []
      : entries.map((entry) => ({ ...toEntry(entry, target.id), ...valuesOf(entry, entryKind) })),
    trials: isTaskAnalysis ? await loadTrials(row, entries, target) : [],
    total: quantity ?? (entryKind === 'event' ? entries.length : null),
  };
}

/**
 * The observationId holds the target's id, as it does in editableValues, and not the id of the
 * stored observation.
 */
const toEntry = (row: EntryRow, targetId: string): ObservationComponent => ({
  id: row.id,
  observationId: targetId,
  timestamp: row.date ?? '',
  sequence: row.sequence ?? 0,
});

/**
 * Gives only the fields that the measure uses, to be merged over those of toEntry.
 */
function valuesOf(
  { quantity, numerator, answerId, levelId, levelName }: EntryRow,
  kind: EntryKind,
): Partial<ObservationComponent> {
  switch (kind) {
    case 'trial':
      // Only the answer decides here. The quantity is ignored, unlike for a prompted trial.
      return { isCorrect: idsEqual(answerId, DTT_YES_ID) };
    // Either sign is enough: a quantity of 1 without an answer is correct, and so is a yes without
    // a quantity. A missing level stays undefined, which isCompleteDataPoint takes as incomplete.
    case 'promptedTrial':
      return {
        // Prompting may have begun in the middle of the session.
        isCorrect: (quantity ?? 0) >= 1 || idsEqual(answerId, DTT_YES_ID),
        promptLevelId: levelId ?? undefined,
        promptLevelName: levelName ?? undefined,
      };
    // Stored in seconds, held in milliseconds: 90 becomes 90,000. A missing quantity becomes 0,
    // which is below the one second that isCompleteDataPoint asks for.
    case 'episode':
      return { durationMs: (quantity ?? 0) * 1_000 };
    // A quantity of 12 with a numerator of 1,800 is a value of 12 over 1,800,000 ms.
    case 'period':
      return { value: quantity ?? 0, durationMs: (numerator ?? 0) * 1_000 };
    // Steps are read by loadTrials, while events and choices are told by the total of the data
    // point.
    case 'steps':
    case 'event':
    case 'choices':
      return {};
  }
}

/** Older devices kept an observation for each trial, with an entry for each step. */
async function loadTrials(
  row: ObservationRow,
  entries: readonly EntryRow[],
  { id: targetId, taskAnalysisSteps, taAllSteps }: TargetListItem,
): Promise<readonly TaskAnalysisTrial[]> {
  // The full list of steps is preferred. The other one is used only when that is null or
  // undefined, not when it is empty.
  const steps = taAllSteps ?? taskAnalysisSteps ?? [];
  // These belong to the observation as a whole. In the newer shape each trial row carries the same
  // pair, so they must not be added up over the trials.
  const shared = {
    msemr_valuerationumeratorvalue: row.msemr_valuerationumeratorvalue,
    msemr_valueratiodenominatorvalue: row.msemr_valueratiodenominatorvalue,
  };
  // With text in this column the observation itself is the one trial. Its components are not
  // passed on from here, only its id and date.
  if (row.msemr_valuestring) {
    const trial = { ...shared, shape: 'v1', id: row.id } as const;
    const date = row.msemr_effectivetypedatetime as string | null;
    const label = String(row.msemr_valuestring);
    return readOlderTrials(
      [{ ...trial, msemr_valuestring: label, msemr_effectivetypedatetime: date }],
      targetId,
      steps,
    );
  }
  // In this shape a component stands for a whole trial, not for a step. Its sequence serves as the
  // trial number too and stays null when missing.
  const trials = entries.map(
    ({ id, sequence, statuscode, date }): Extract<TaskAnalysisTrialRow, { shape: 'v2' }> => ({
      ...shared,
      shape: 'v2',
      id,
      trialNumber: sequence,
      kvt_sequence: sequence,
      statuscode,
      msemr_effectivetypedatetime: date,
    }),
  );
  return (await readTrials(trials, targetId, steps)).trials;
}
