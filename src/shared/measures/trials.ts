// Discrete trials: each is correct or not. With prompt fading each is recorded at a prompt level.
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { entriesOf, noValues, percentCorrect } from './entries';
import type { Measure } from './Measure';
import { USUAL_FIELDS } from './targetFields';

const { DTTGoal, Prompt } = OBSERVATION_CODE_IDS;

/**
 * Both kinds are stored under the code 'DTT', so the prompting setting alone decides between them,
 * and the opposite tests in `isMeantBy` leave no target without a measure.
 */
const shared = {
  unit: 'percent',
  objective: null,
  targetFields: { ...USUAL_FIELDS, showPromptingWorkflow: true, showPercentCorrect: true },
  neededFields: () => ['minimumTrials', 'interventionTechniques', 'percentCorrect', 'consecutiveSessions'],
  label: 'Percent Correct',
  storedCodes: ['DTT'],
  hasMinimumTrials: true,
  firstStatus: 'preliminary',
  isOverSession: null,
  score: percentCorrect,
  isAverageScore: false,
  summaryValues: (_entry, { correct, total }) => ({
    msemr_valuerationumeratorvalue: correct,
    msemr_valueratiodenominatorvalue: total,
  }),
  zeroValues: noValues,
  // Rebuilds trials from the ratio: 3 of 5 gives five trials, the first three correct. Their order
  // is made up, only the share is real. A numerator without a denominator stands for one trial,
  // which is how `observationValues` writes it; with neither there are none.
  entriesOfSum: ({ numerator, denominator }) =>
    entriesOf(denominator ?? (numerator === null ? 0 : 1), (index) => ({
      isCorrect: index < (numerator ?? 0),
    })),
} as const satisfies Partial<Measure>;

export const trials: Measure = {
  ...shared,
  form: 'dtt',
  entry: 'trial',
  isMeantBy: ({ isPrompting }) => !isPrompting,
  observationCodes: [DTTGoal],
  summaryCode: () => DTTGoal,
  // The answer is stored as a coded yes or no, not as a number. A missing `isCorrect` counts as
  // no.
  entryValues: ({ isCorrect }) => ({ msemr_obscomponentcode_id: isCorrect ? DTT_YES_ID : DTT_NO_ID }),
  observationValues: ({ isCorrect }) => ({ msemr_valuerationumeratorvalue: isCorrect ? 1 : 0 }),
};

export const promptedTrials: Measure = {
  ...shared,
  form: 'prompt',
  entry: 'promptedTrial',
  isMeantBy: ({ isPrompting }) => isPrompting === true,
  observationCodes: [Prompt],
  summaryCode: () => Prompt,
  // `||` rather than `??`, so that an empty level id is stored as null too.
  entryValues: ({ isCorrect, promptLevelId }) => ({
    kvt_componentresponse_id: promptLevelId || null,
    msemr_valuequantityvalue: isCorrect ? 1 : 0,
  }),
  // The level goes to another column than in `entryValues`. The numerator is written alone, and
  // `entriesOfSum` reads that back as a single trial, correct for 1 and incorrect for 0.
  observationValues: ({ isCorrect, promptLevelId }) => ({
    msemr_valuecodeableconcept_id: promptLevelId || null,
    msemr_valuerationumeratorvalue: isCorrect ? 1 : 0,
  }),
};
