// Discrete trials: each is correct or not. With prompt fading each is recorded at a prompt level.
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import type { Measure } from './Measure';

const { DTTGoal, Prompt } = OBSERVATION_CODE_IDS;

const shared = { unit: 'percent', label: 'Percent Correct', storedCodes: ['DTT'] } as const;

export const trials: Measure = {
  ...shared,
  form: 'dtt',
  isMeantBy: ({ isPrompting }) => !isPrompting,
  observationCodes: [DTTGoal],
  summaryCode: () => DTTGoal,
};

export const promptedTrials: Measure = {
  ...shared,
  form: 'prompt',
  isMeantBy: ({ isPrompting }) => isPrompting === true,
  observationCodes: [Prompt],
  summaryCode: () => Prompt,
};
