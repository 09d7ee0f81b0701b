// The settings of a behaviour objective and how they are written.
import { ABC_OBSERVATION_FOM_CODE } from '../../config/codeSystems';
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
import { isoToSqlDateTime } from '../../shared/time/dates';
import { type QueuedWriter, updateRow } from '../queuedWrites';
import { requireTarget } from '../targets/requireTarget';
import { resolveGoalPriority, writeDetailRow } from '../targets/targetDetails';
import { writeTexts } from '../writeTexts';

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

type MeasureSetting = readonly [measureId: string, value: number | boolean | null | undefined];

/**
 * Only what is given changes, as part of the caller's transaction. `formOfMeasure` is the code in lower case. Rejects with
 * `ChangedMeanwhileError` when the instructions no longer are those that were shown.
 */
export async function writeObjectiveSettings(
  tx: QueuedWriter,
  objectiveId: string,
  formOfMeasure: string,
  settings: Partial<ObjectiveSettings>,
  shownInstructions: string,
): Promise<void> {
  const updatedAt = new Date().toISOString();
  const { instructions, highPriority } = settings;
  await requireTarget(tx, objectiveId);
  if (instructions !== undefined) {
    const text = { column: 'kvt_instructions', field: 'instructions', text: instructions };
    await writeTexts(tx, 'msemr_goal', objectiveId, [{ ...text, shown: shownInstructions }]);
  }
  if (highPriority !== undefined) {
    const [conceptId, name] = await resolveGoalPriority(highPriority, tx);
    const fields = { msemr_goalpriority_id: conceptId, msemr_goalpriority_name: name };
    await updateRow(tx, 'msemr_goal', objectiveId, fields, isoToSqlDateTime(updatedAt));
  }
  for (const [measureId, value] of measureSettings(formOfMeasure, settings)) {
    if (value === undefined) continue;
    const isYesNo = typeof value === 'boolean';
    await writeDetailRow(tx, {
      table: 'kvtemr_goaltarget',
      parentColumn: 'kvtemr_goalid_id',
      parentId: objectiveId,
      measureId,
      insertId: combineGuidsStrict(objectiveId, measureId),
      valueColumn: isYesNo ? 'kvtemr_detailboolean' : 'kvtemr_detailinteger',
      value: isYesNo ? Number(value) : value,
      nullBehavior: 'update-to-null',
      exactCase: isYesNo,
      insertExtras: { kvtemr_detailtype: isYesNo ? 'YesNo' : 'WholeNumber' },
      updatedAt,
    });
  }
}

function measureSettings(formOfMeasure: string, settings: Partial<ObjectiveSettings>): MeasureSetting[] {
  const ofForm: Readonly<Record<string, readonly MeasureSetting[]>> = {
    duration: [
      [GOALTARGET_MEASURE_DURATION_TYPE, settings.durationType],
      [GOALTARGET_MEASURE_MAXIMUM_DURATION, settings.maximumDuration],
    ],
    rate: [
      [GOALTARGET_MEASURE_RATE_PERIOD, settings.ratePeriod],
      [GOALTARGET_MEASURE_OBSERVATION_PERIOD, settings.observationPeriod],
      [GOALTARGET_MEASURE_MAXIMUM_RATE, settings.maximumRate],
      [GOALTARGET_MEASURE_SESSION_DURATION, settings.isSessionDuration],
    ],
    count: [[GOALTARGET_MEASURE_MAXIMUM_COUNT, settings.maximumCount]],
  };
  if (formOfMeasure === ABC_OBSERVATION_FOM_CODE.toLowerCase()) return [];
  return [
    [GOALTARGET_MEASURE_CONSECUTIVE_WEEKS, settings.consecutiveWeeks],
    ...(ofForm[formOfMeasure] ?? []),
  ];
}
