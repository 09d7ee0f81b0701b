// Timed episodes, summed up or averaged.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { toDurationMeasureDetail } from '../time/durations';
import type { Measure, MeasureSettings } from './Measure';

const { AverageDuration, TotalDuration } = OBSERVATION_CODE_IDS;

const shared = {
  form: 'duration',
  unit: 'duration',
  label: 'Duration',
  storedCodes: ['Duration', 'SkillAcquisitionDuration'],
  /** Nothing can be stored before the duration type is chosen. */
  summaryCode({ durationType }: MeasureSettings) {
    const kind = toDurationMeasureDetail(durationType);
    if (kind === null) return null;
    return kind === 'duration_total' ? TotalDuration : AverageDuration;
  },
} as const;

const isTotal = ({ durationType }: MeasureSettings): boolean =>
  toDurationMeasureDetail(durationType) === 'duration_total';

export const totalDuration: Measure = { ...shared, isMeantBy: isTotal, observationCodes: [TotalDuration] };

/** Also of a target whose duration type isn't chosen yet. */
export const averageDuration: Measure = {
  ...shared,
  isMeantBy: (settings) => !isTotal(settings),
  observationCodes: [AverageDuration],
};
