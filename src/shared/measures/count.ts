// A count of events: each entry says that one happened.
import { BEHAVIOR_FOM_COUNT_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { entriesOf, noValues } from './entries';
import type { Measure } from './Measure';
import { NO_FIELDS } from './targetFields';

const { Count } = OBSERVATION_CODE_IDS;

export const count: Measure = {
  form: 'count',
  unit: 'count',
  objective: {
    name: 'Reduce Frequency',
    conceptId: BEHAVIOR_FOM_COUNT_ID,
    settings: ['consecutiveWeeks', 'maximumCount'],
  },
  targetFields: {
    ...NO_FIELDS,
    showInstructions: true,
    showInterventionTechniques: true,
    showConsecutiveSessions: true,
    showMinimumCount: true,
  },
  neededFields: () => ['interventionTechniques', 'minimumCount', 'consecutiveSessions'],
  label: 'Count',
  storedCodes: ['Count', 'SkillAcquisitionCount'],
  isMeantBy: () => true,
  observationCodes: [Count],
  summaryCode: () => Count,

  entry: 'event',
  hasMinimumTrials: false,
  firstStatus: 'final',
  isOverSession: null,
  score: () => null,
  isAverageScore: false,
  entryValues: noValues,
  observationValues: noValues,
  // The entry is ignored because events are alike. The running total is written, not an increment:
  // with a total of 3 the column holds 3.
  summaryValues: (_entry, { total }) => ({ msemr_valuetypequantityvalue: total }),
  zeroValues: noValues,
  // One empty entry for each counted event: a quantity of 4 gives four, and null gives none. The
  // entries carry no `value`, so it is their number that tells the count, not `countEvents`.
  entriesOfSum: ({ quantity }) => entriesOf(quantity),
};
