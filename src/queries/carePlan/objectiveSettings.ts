// The settings of a behaviour objective and how they are written. Each write stands alone: one that fails leaves those before it
// in place, and saving again completes them.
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
import { changeAndSend, updateRow } from '../queuedWrites';
import { resolveGoalPriority, upsertDetailRow } from '../targets/targetDetails';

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

/** Only what is given changes. `formOfMeasure` is the code in lower case. */
export async function saveObjectiveSettings(
  objectiveId: string,
  formOfMeasure: string,
  settings: Partial<ObjectiveSettings>,
): Promise<void> {
  const updatedAt = new Date().toISOString();
  const { instructions, highPriority } = settings;
  const priority = highPriority === undefined ? null : await resolveGoalPriority(highPriority);
  const fields = {
    ...(instructions !== undefined && { kvt_instructions: instructions || null }),
    ...(priority && { msemr_goalpriority_id: priority[0], msemr_goalpriority_name: priority[1] }),
  };
  const isKnown = await changeAndSend((tx) =>
    updateRow(tx, 'msemr_goal', objectiveId, fields, isoToSqlDateTime(updatedAt)),
  );
  if (!isKnown) throw new Error(`saveObjectiveSettings: no msemr_goal ${objectiveId}`);
  for (const [measureId, value] of measureSettings(formOfMeasure, settings)) {
    if (value === undefined) continue;
    const isYesNo = typeof value === 'boolean';
    await upsertDetailRow({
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
