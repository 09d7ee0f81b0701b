// How often something happens per minute or hour: over the whole session, or over timed periods of observation.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import type { Measure, MeasureSettings } from './Measure';

const { RatePerHour, RatePerMinute } = OBSERVATION_CODE_IDS;

const shared = {
  form: 'rate',
  unit: 'rate',
  label: 'Rate',
  storedCodes: ['Rate', 'SkillAcquisitionRate'],
  observationCodes: [RatePerMinute, RatePerHour],
  summaryCode: ({ ratePeriod }: MeasureSettings) => (ratePeriod === 'perHour' ? RatePerHour : RatePerMinute),
} as const;

export const sessionRate: Measure = {
  ...shared,
  isMeantBy: ({ isRateSessionDuration }) => isRateSessionDuration === true,
};

export const periodRate: Measure = {
  ...shared,
  isMeantBy: ({ isRateSessionDuration }) => !isRateSessionDuration,
};
