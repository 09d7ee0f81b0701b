// How often something happens per minute or hour: over the whole session, or over timed periods of observation.
import { BEHAVIOR_FOM_RATE_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { entriesOf, noValues, rateScore, wholeSecondsOf } from './entries';
import type { Measure, MeasureSettings } from './Measure';
import { USUAL_FIELDS } from './targetFields';

const { RatePerHour, RatePerMinute } = OBSERVATION_CODE_IDS;

/**
 * Both kinds of rate share the stored codes and observation codes, so only `isMeantBy` tells them
 * apart from a target's settings.
 */
const shared = {
  form: 'rate',
  unit: 'rate',
  objective: {
    name: 'Reduce Rate',
    conceptId: BEHAVIOR_FOM_RATE_ID,
    settings: ['consecutiveWeeks', 'ratePeriod', 'observationPeriod', 'maximumRate', 'isSessionDuration'],
  },
  targetFields: {
    ...USUAL_FIELDS,
    showInterventionTechniques: false,
    showMinimumRate: true,
    showRatePeriod: true,
  },
  neededFields: () => ['observationPeriod'],
  label: 'Rate',
  storedCodes: ['Rate', 'SkillAcquisitionRate'],
  observationCodes: [RatePerMinute, RatePerHour],
  // Anything but 'perHour' is stored per minute, a missing period too, so this never gives null.
  summaryCode: ({ ratePeriod }: MeasureSettings) => (ratePeriod === 'perHour' ? RatePerHour : RatePerMinute),
  hasMinimumTrials: false,
  firstStatus: 'final',
  observationValues: noValues,
} as const satisfies Partial<Measure>;

/** Until the end of the session the observation holds how many entries there are. */
const unscored = (total: number, isOverSession: boolean) => ({
  msemr_valueratiodenominatorvalue: total,
  msemr_valuetypequantityvalue: total,
  msemr_valueboolean: isOverSession,
});

export const sessionRate: Measure = {
  ...shared,
  // Must stay the exact opposite of the test in `periodRate`, so that one of the two always
  // applies. A missing setting means periods of observation.
  isMeantBy: ({ isRateSessionDuration }) => isRateSessionDuration === true,
  entry: 'event',
  isOverSession: true,
  // Only the entries and the rate period are passed in, not the length of the session, so no rate
  // is worked out here.
  score: () => null,
  isAverageScore: false,
  entryValues: noValues,
  summaryValues: (_entry, { total }) => unscored(total, true),
  // No events over the whole session: the ratio is 0 to the session's seconds, and the seconds are
  // repeated as an integer.
  zeroValues: ({ session }) => ({
    msemr_valuerationumeratorvalue: session,
    msemr_valueratiodenominatorvalue: 0,
    kvtemr_valueinteger: session,
  }),
  // Once the session has ended, the quantity is the rate.
  entriesOfSum: ({ denominator, quantity }) => entriesOf(denominator ?? quantity),
};

export const periodRate: Measure = {
  ...shared,
  isMeantBy: ({ isRateSessionDuration }) => !isRateSessionDuration,
  entry: 'period',
  isOverSession: false,
  score: rateScore,
  isAverageScore: true,
  // A period of 90.5 seconds with 6 events is stored as 90 and 6.
  entryValues: (entry) => ({
    msemr_valuerationumerator: wholeSecondsOf(entry),
    msemr_valuequantityvalue: entry.value ?? 0,
  }),
  // The numerator is the length of this entry alone, not a sum over the periods, while `total`
  // counts the entries so far.
  summaryValues: (entry, { total }) => ({
    msemr_valuerationumeratorvalue: wholeSecondsOf(entry),
    ...unscored(total, false),
  }),
  // A missing period and one of 0 both give null, as no rate can be formed over no time.
  zeroValues: ({ period }) =>
    period ? { msemr_valuerationumeratorvalue: period, msemr_valueratiodenominatorvalue: 0 } : null,
  // The sum is read as one period: 600 and 5 give one entry of 600,000 ms with 5 events. If either
  // number is null or 0 there is no entry.
  entriesOfSum: ({ numerator, denominator }) =>
    entriesOf(numerator && denominator ? 1 : 0, () => ({
      durationMs: (numerator ?? 0) * 1_000,
      value: denominator ?? 0,
    })),
};
