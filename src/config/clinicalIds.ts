// Fixed ids of the server's reference data that say what a record means: who stands behind it, which
// phase a target is in, what an observation is. Ids are compared exactly, in lower case.

// --- People and organisation ------------------------------------------------------------------

/** Business unit of DIR (developmental) programmes: a learner whose authorization it owns is a DIR learner. */
export const DIR_BUSINESS_UNIT_ID = 'bdb26cfc-11f9-eb11-94ef-000d3a5b3718';

/** The placeholder learner of non-billable sessions, left out of learner lists. */
export const NON_BILLABLE_CONTACT_ID = 'cdbc7999-4931-4533-91a1-213ca2026483';

/** Recorded as the author of automatic changes. */
export const SYSTEM_CONTACT_ID = '201f83af-fa12-eb11-a813-000d3a3477a0';

// --- Lifecycle of a target --------------------------------------------------------------------

/** Statuses of a target's lifecycle activity, as the server writes them. */
export const RAW_LIFECYCLE_STATUS = {
  Proposed: 'Proposed',
  Planned: 'Planned',
  Accepted: 'Accepted',
  Active: 'Active',
  OnHold: 'OnHold',
  Completed: 'Completed',
  Cancelled: 'Cancelled',
  EnteredInError: 'EnteredInError',
  Rejected: 'Rejected',
} as const;

/** Make a completed target mastered, in maintenance or generalised. */
export const ACHIEVEMENT_STATUS_ACHIEVED_ID = 'ddb3b064-45e9-e911-a95d-000d3a36e933';
export const ACHIEVEMENT_STATUS_SUSTAINING_ID = 'bb0bef82-45e9-e911-a95d-000d3a36e933';
export const ACHIEVEMENT_STATUS_GENERALIZING_ID = 'a1b2c3d4-45e9-e911-a95d-000d3a36e933';

/** Observation code of a change of phase, with the categories that say how it came about. */
export const CONDITION_CHANGE_CODE_ID = '07d1e3fd-8926-ea11-a810-000d3a347947';
export const MANUAL_CONDITION_CHANGE_CATEGORY_ID = '0e6dc6f8-fb53-ea11-a812-000d3a3477a0';
export const AUTOMATION_BASELINED_CONDITION_CHANGE_CATEGORY_ID = '6e4ac20a-fc53-ea11-a812-000d3a3477a0';

/** The phase in which a data point was taken. */
export const FUTURE_DTT_OBSERVATION_CATEGORY_ID = 'aa240d52-5653-ea11-a812-000d3a3477a0';
export const BASELINE_DTT_OBSERVATION_CATEGORY_ID = '133a3f6a-5653-ea11-a812-000d3a3477a0';
export const ACTIVE_DTT_OBSERVATION_CATEGORY_ID = 'd0803770-5653-ea11-a812-000d3a3477a0';
export const MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID = 'ca342f7c-5653-ea11-a812-000d3a3477a0';

// --- Observations -----------------------------------------------------------------------------

/** What an observation records: its `msemr_code_id`. */
export const OBSERVATION_CODE_IDS = {
  Count: '1d6ade48-ead0-ea11-a812-000d3a3477a0',
  AverageDuration: '4b7e65c3-9ce4-4b9b-aebf-ebe8a65e3161',
  TotalDuration: '049a4625-3b22-448c-925e-11b2f27c7476',
  Prompt: '72dc32bb-11c7-436f-999e-8cc6a19ee994',
  DTTGoal: '8c2355d7-8926-ea11-a810-000d3a347947',
  TaskAnalysis: '1d64c893-a6b4-ea11-a812-000d3a58ba85',
  RatePerMinute: '48d8e085-3aa4-439f-a857-2adc696708ec',
  RatePerHour: 'd046fa09-3047-40d3-8b9f-e0808f997344',
  SessionNarrative: '252823de-64b4-ed11-83fe-6045bd006127',
  AbcObservation: '1a028d95-39f1-4c1d-a3fe-9087a9e99d4d',
} as const;

export type ObservationCodeId = (typeof OBSERVATION_CODE_IDS)[keyof typeof OBSERVATION_CODE_IDS];

const { SessionNarrative: _note, AbcObservation: _abcObservation, ...dataPoints } = OBSERVATION_CODE_IDS;

/** The observations that are a target's data points. */
export const TARGET_DATA_POINT_CODE_IDS: readonly string[] = Object.values(dataPoints);

/** Answers of a discrete trial. */
export const DTT_YES_ID = '3543532b-7b17-ea11-a811-000d3a347d1c';
export const DTT_NO_ID = '988de95b-7b17-ea11-a811-000d3a347d1c';

// --- Prompt levels ----------------------------------------------------------------------------

/** Trials at these two levels do not count as prompted. */
export const INDEPENDENT_PROMPT_LEVEL_ID = '2f093838-4759-4c3a-b278-5d26b21f9607';
export const NO_PROMPT_LEVEL_ID = '31ee4590-18e2-4227-b9fd-c4e05d9ade2e';

/** Response type of a new prompt level that has none. */
export const PROMPT_LEVEL_RESPONSE_TYPE_ID = '746ea23c-0bd7-4f25-8106-97248699c4cb';

/** Sequence number that marks a prompt level as deleted. */
export const DELETED_PROMPT_LEVEL_SEQUENCE = 1010101;

// --- Behaviours -------------------------------------------------------------------------------

/** Forms of measure of a behaviour. */
export const BEHAVIOR_FOM_COUNT_ID = 'ac30d669-dac1-ea11-a812-000d3a58ba85';
export const BEHAVIOR_FOM_DURATION_ID = '0f22807f-6a8e-45ab-b421-5b150515b28a';
export const BEHAVIOR_FOM_RATE_ID = '6cf3db3c-e235-4d1c-9be8-2349f07dddde';
export const BEHAVIOR_FOM_ABC_OBSERVATION_ID = 'a0c7bdcb-d948-4c7b-a50a-92b272c6010f';
