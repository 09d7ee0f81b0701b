// A task analysis: each trial answers the steps of a task one by one.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import type { Measure } from './Measure';

const { TaskAnalysis } = OBSERVATION_CODE_IDS;

export const taskAnalysis: Measure = {
  form: 'taskAnalysis',
  unit: 'percent',
  label: 'Task Analysis',
  storedCodes: ['TaskAnalysis'],
  isMeantBy: () => true,
  observationCodes: [TaskAnalysis],
  summaryCode: () => TaskAnalysis,
};
