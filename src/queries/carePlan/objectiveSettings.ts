// The settings of a behaviour objective and how they are written.
import {
  GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  GOALTARGET_MEASURE_DURATION_TYPE,
  GOALTARGET_MEASURE_MAXIMUM_COUNT,
  GOALTARGET_MEASURE_MAXIMUM_DURATION,
  GOALTARGET_MEASURE_MAXIMUM_RATE,
  GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  GOALTARGET_MEASURE_RATE_PERIOD,
  GOALTARGET_MEASURE_SESSION_DURATION,
} from '../../config/measures';
import { combineGuidsStrict } from '../../ground/ids/ids';
import { FORMS } from '../../shared/measures/MEASURES';
import type { MeasureForm, ObjectiveSetting } from '../../shared/measures/Measure';
import { isoToSqlDateTime } from '../../shared/time/dates';
import { type QueuedWriter, updateRow } from '../queuedWrites';
import { requireTarget } from '../targets/requireTarget';
import { resolveGoalPriority, writeDetailRow } from '../targets/targetDetails';

/**
 * In a partial set of these, undefined leaves the stored value alone, while null clears it. High
 * priority and instructions are columns of the objective's row; the others are detail rows, one
 * for each measure.
 */
export interface ObjectiveSettings {
  readonly highPriority: boolean;
  readonly instructions: string;
  readonly consecutiveWeeks: number | null;
  readonly maximumCount: number | null;
  /** 0 average, 1 total. */
  readonly durationType: number | null;
  /** Seconds. */
  readonly maximumDuration: number | null;
  readonly maximumRate: number | null;
  /** 0 per minute, 1 per hour. */
  readonly ratePeriod: number | null;
  /** Seconds. */
  readonly observationPeriod: number | null;
  /** The rate is taken over the whole session. */
  readonly isSessionDuration: boolean;
}

/**
 * The Record type demands an entry for each ObjectiveSetting, so a new setting does not compile
 * until it has a measure here.
 */
const SETTING_MEASURES: Readonly<Record<ObjectiveSetting, string>> = {
  consecutiveWeeks: GOALTARGET_MEASURE_CONSECUTIVE_WEEKS,
  maximumCount: GOALTARGET_MEASURE_MAXIMUM_COUNT,
  durationType: GOALTARGET_MEASURE_DURATION_TYPE,
  maximumDuration: GOALTARGET_MEASURE_MAXIMUM_DURATION,
  ratePeriod: GOALTARGET_MEASURE_RATE_PERIOD,
  observationPeriod: GOALTARGET_MEASURE_OBSERVATION_PERIOD,
  maximumRate: GOALTARGET_MEASURE_MAXIMUM_RATE,
  isSessionDuration: GOALTARGET_MEASURE_SESSION_DURATION,
};

/** Only what is given changes, as part of the caller's transaction. */
export async function writeObjectiveSettings(
  tx: QueuedWriter,
  objectiveId: string,
  formOfMeasure: MeasureForm,
  settings: Partial<ObjectiveSettings>,
): Promise<void> {
  // One moment serves the objective and its details. The objective's row takes it in SQL form, the
  // detail rows as the ISO string.
  const updatedAt = new Date().toISOString();
  const { instructions, highPriority } = settings;
  // Awaited ahead of the writes, so if it rejects, none of them is made.
  await requireTarget(tx, objectiveId);
  // False is a choice too and resolves to a priority of its own; only undefined skips the lookup.
  const priority = highPriority === undefined ? null : await resolveGoalPriority(highPriority, tx);
  // Spreading false or null adds no key, so settings that were not given stay out of the update.
  // Instructions of '' give { kvt_instructions: null }.
  const fields = {
    ...(instructions !== undefined && { kvt_instructions: instructions || null }),
    ...(priority && { msemr_goalpriority_id: priority[0], msemr_goalpriority_name: priority[1] }),
  };
  // Without this check, a call that changes only measures would still update the objective's row.
  if (Object.keys(fields).length > 0) {
    await updateRow(tx, 'msemr_goal', objectiveId, fields, isoToSqlDateTime(updatedAt));
  }
  // The form of measure decides which settings are written. A setting that the form does not list
  // is passed over even when given, and a form without an objective writes no details.
  for (const setting of FORMS[formOfMeasure].objective?.settings ?? []) {
    const [measureId, value] = [SETTING_MEASURES[setting], settings[setting]];
    if (value === undefined) continue;
    const isYesNo = typeof value === 'boolean';
    // The id for an insert is built from objective and measure instead of being generated. A
    // maximumCount of 5 goes into the integer column as WholeNumber; an isSessionDuration of true
    // goes into the boolean column as 1 with YesNo.
    await writeDetailRow(tx, {
      table: 'kvtemr_goaltarget',
      parentColumn: 'kvtemr_goalid_id',
      parentId: objectiveId,
      measureId,
      insertId: combineGuidsStrict(objectiveId, measureId),
      valueColumn: isYesNo ? 'kvtemr_detailboolean' : 'kvtemr_detailinteger',
      value: isYesNo ? Number(value) : value,
      nullBehavior: 'update-to-null',
      insertExtras: { kvtemr_detailtype: isYesNo ? 'YesNo' : 'WholeNumber' },
      updatedAt,
    });
  }
}
