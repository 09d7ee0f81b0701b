// A task analysis: each trial answers the steps of a task one by one. The answers are rows of their own, and the end of a trial
// scores them.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { noValues, percentCorrect } from './entries';
import type { Measure } from './Measure';
import { USUAL_FIELDS } from './targetFields';

const { TaskAnalysis } = OBSERVATION_CODE_IDS;

export const taskAnalysis: Measure = {
  form: 'taskAnalysis',
  unit: 'percent',
  objective: null,
  targetFields: { ...USUAL_FIELDS, showSteps: true, showPercentCorrect: true },
  neededFields: () => [
    'minimumTrials',
    'steps',
    'interventionTechniques',
    'percentCorrect',
    'consecutiveSessions',
  ],
  label: 'Task Analysis',
  storedCodes: ['TaskAnalysis'],
  isMeantBy: () => true,
  observationCodes: [TaskAnalysis],
  summaryCode: () => TaskAnalysis,

  entry: 'steps',
  hasMinimumTrials: true,
  firstStatus: 'preliminary',
  isOverSession: null,
  score: percentCorrect,
  isAverageScore: false,
  entryValues: noValues,
  observationValues: noValues,
  summaryValues: noValues,
  zeroValues: noValues,
  entriesOfSum: () => [],
};
