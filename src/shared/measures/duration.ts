// Timed episodes, summed up or averaged.
import { BEHAVIOR_FOM_DURATION_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { toDurationMeasureDetail } from '../time/durations';
import { durationScore, entriesOf, noValues, wholeSecondsOf } from './entries';
import type { Measure, MeasureSettings } from './Measure';
import { type NeededField, USUAL_FIELDS } from './targetFields';

const { AverageDuration, TotalDuration } = OBSERVATION_CODE_IDS;

/**
 * What the two duration measures have in common. Each spreads it and adds how it is recognised,
 * scored and read back from a stored sum.
 */
const shared = {
  form: 'duration',
  unit: 'duration',
  objective: {
    name: 'Reduce Duration',
    conceptId: BEHAVIOR_FOM_DURATION_ID,
    settings: ['consecutiveWeeks', 'durationType', 'maximumDuration'],
  },
  targetFields: { ...USUAL_FIELDS, showDurationType: true, showMinimumDuration: true },
  neededFields(durationType): NeededField[] {
    // The type is asked for alone, since the rest of the list depends on it. `==` catches null and
    // undefined but lets 0 through, which is a chosen type.
    if (durationType == null) return ['durationType'];
    const fields: NeededField[] = ['interventionTechniques', 'minimumDuration', 'consecutiveSessions'];
    return durationType === 0 ? ['minimumTrials', ...fields] : fields;
  },
  label: 'Duration',
  storedCodes: ['Duration', 'SkillAcquisitionDuration'],
  /** Nothing can be stored before the duration type is chosen. */
  summaryCode({ durationType }: MeasureSettings) {
    const kind = toDurationMeasureDetail(durationType);
    if (kind === null) return null;
    return kind === 'duration_total' ? TotalDuration : AverageDuration;
  },
  entry: 'episode',
  firstStatus: 'final',
  isOverSession: null,
  entryValues: (entry) => ({ msemr_valuequantityvalue: wholeSecondsOf(entry) }),
  // Writes the same whole seconds to both columns: 90,500 ms gives 90 in each, and an entry
  // without a length gives 0.
  observationValues: (entry) => ({
    msemr_valuetypequantityvalue: wholeSecondsOf(entry),
    kvtemr_valueinteger: wholeSecondsOf(entry),
  }),
  summaryValues: noValues,
  zeroValues: ({ session }) => ({ msemr_valuerationumeratorvalue: 1, kvtemr_valueinteger: session }),
} as const satisfies Partial<Measure>;

/**
 * A type that isn't chosen yet counts as not total. `averageDuration` negates this same test, so
 * exactly one of the two measures claims any given settings.
 */
const isTotal = ({ durationType }: MeasureSettings): boolean =>
  toDurationMeasureDetail(durationType) === 'duration_total';

export const totalDuration: Measure = {
  ...shared,
  isMeantBy: isTotal,
  observationCodes: [TotalDuration],
  hasMinimumTrials: false,
  score: (entries) => durationScore(entries, 'duration_total'),
  isAverageScore: false,
  // A stored total becomes a single episode of that length; how many episodes were summed can't be
  // told from it.
  entriesOfSum: ({ quantity }) => episodes(1, quantity),
};

/** Also of a target whose duration type isn't chosen yet. */
export const averageDuration: Measure = {
  ...shared,
  isMeantBy: (settings) => !isTotal(settings),
  observationCodes: [AverageDuration],
  hasMinimumTrials: true,
  score: (entries) => durationScore(entries, 'duration_average'),
  isAverageScore: true,
  // The numerator is taken as the number of episodes, each given the stored length: 3 and 20 give
  // three entries of 20,000 ms, whose mean is still 20 seconds. Without a numerator there is one.
  entriesOfSum: ({ numerator, quantity }) => episodes(numerator ?? 1, quantity),
};

/**
 * A null length gives no entries whatever the count, while 0 seconds still gives entries of no
 * length. This constant may stand below its users because they call it only when `entriesOfSum`
 * runs, after the module has loaded.
 */
const episodes = (count: number, seconds: number | null) =>
  entriesOf(seconds === null ? 0 : count, () => ({ durationMs: (seconds ?? 0) * 1_000 }));
