// An ABC observation has no measured value: its data are the antecedents and consequences chosen for it.
import { BEHAVIOR_FOM_ABC_OBSERVATION_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { ABC_OBSERVATION_FOM_CODE, ABC_OBSERVATION_OBJECTIVE_NAME } from '../../config/codeSystems';
import { noValues } from './entries';
import type { Measure } from './Measure';

/**
 * Every builder of stored columns is `noValues`, so neither an entry nor a session without any
 * adds a number to an observation.
 */
export const abcObservation: Measure = {
  form: 'abc',
  unit: null,
  objective: {
    name: ABC_OBSERVATION_OBJECTIVE_NAME,
    conceptId: BEHAVIOR_FOM_ABC_OBSERVATION_ID,
    settings: [],
  },
  targetFields: null,
  neededFields: () => [],
  label: ABC_OBSERVATION_OBJECTIVE_NAME,
  storedCodes: [ABC_OBSERVATION_FOM_CODE],
  isMeantBy: () => true,
  observationCodes: [OBSERVATION_CODE_IDS.AbcObservation],
  // Null whatever the settings are: the code in `observationCodes` belongs to data of this
  // measure, but no summary with a value is started for them.
  summaryCode: () => null,

  entry: 'choices',
  hasMinimumTrials: false,
  firstStatus: 'final',
  isOverSession: null,
  score: () => null,
  isAverageScore: false,
  entryValues: noValues,
  observationValues: noValues,
  summaryValues: noValues,
  zeroValues: noValues,
  // Numbers found on an observation are ignored here, so they never turn into entries.
  entriesOfSum: () => [],
};
