// The stored ids and codes of how a target is measured, and the SQL conditions that read them. In the server's words each
// setting of a target is a "measure" too. What the program does for a measure stands in `src/shared/measures`.

// --- Settings of a target (`kvtemr_measure_id`; the row's detail fields carry the value) -------

/** The detail text lists the ids of intervention techniques. */
export const INTERVENTION_MEASURE_CONCEPT_ID = 'f2d5664d-b0cb-47d9-864f-f2478a645561';

export const GOALTARGET_MEASURE_CONSECUTIVE_WEEKS = '4ea42173-0bcc-ea11-a812-000d3a58ba85';
export const GOALTARGET_MEASURE_DURATION_TYPE = '8825f0b8-0ead-435d-ad7f-03ba3f390009';
export const GOALTARGET_MEASURE_RATE_PERIOD = 'f77e15ab-50d6-4f78-a14f-6f0454c68dc5';
export const GOALTARGET_MEASURE_MAXIMUM_COUNT = '9b2a7d60-0bcc-ea11-a812-000d3a58ba85';
export const GOALTARGET_MEASURE_MAXIMUM_DURATION = 'd038426a-d44b-4148-a262-55c5574844e5';
export const GOALTARGET_MEASURE_OBSERVATION_PERIOD = 'e5bbe999-24c9-46f9-953f-95fea71743dd';
export const GOALTARGET_MEASURE_MAXIMUM_RATE = 'fff56e67-7dbe-489b-b95c-d52ed35a9aad';
export const GOALTARGET_MEASURE_SESSION_DURATION = '4c93698a-b2a6-41b0-a23a-b65631897e3c';
/** The value is a chaining code. */
export const GOALTARGET_MEASURE_TA_CHAINING = 'df15c29b-e798-470f-973d-bcd64fa2d58c';
export const GOALTARGET_MEASURE_TA_BASELINE_PROBE = 'd0ec1897-b6a8-4faf-a435-bfc5ffc19c5c';
/** A detail code on it means that prompting is configured. */
export const GOALTARGET_MEASURE_PROMPT_FADING = '202f82ca-41be-47c4-ab84-659c9e1c1167';
export const GOALTARGET_MEASURE_PROMPT_STRATEGY = '24e53b1e-e280-44ec-8d75-c6a957c4f2a4';
export const GOALTARGET_MEASURE_PROMPT_DELAY = 'b0c6f1d2-3a4c-4f5b-8d7e-9b0f8a1c2b3c';
export const GOALTARGET_MEASURE_PROMPT_SCORE = 'c1d2e3f4-5a6b-7c8d-9e0f-1a2b3c4d5e6f';
export const GOALTARGET_MEASURE_PROMPT_SESSIONS = 'd1e2f3a4-5b6c-7d8e-9f0a-1b2c3d4e5f6c';
export const GOALTARGET_MEASURE_PROMPT_AUTOFADE = 'f43cdf51-bcdb-471a-8f0b-8bbc985aea94';

// --- Forms of measure (`msemr_codeableconcept.msemr_code`) --------------------------------------

/** Option codes under which some older rows carry a form of measure; no newer form has one. */
export const FOM_INT_OPTION_CODES: readonly string[] = [
  '862590000',
  '862590001',
  '862590002',
  '862590003',
  '862590004',
  '862590005',
];

/** Duration type of a target whose whole session is timed; 0 means the average of its trials. */
export const DURATION_TYPE_TOTAL = 1;
export const DURATION_TYPE_UNCONFIGURED_MESSAGE =
  "This target has no Duration type set. Set Duration type in the target's configuration, then add data.";

// --- SQL conditions ---------------------------------------------------------------------------

/** The goal-target row under the alias says that prompting is configured. */
export function promptFadingConfiguredSql(alias: string): string {
  const concept = `${alias}_cc`;
  return (
    `lower(${alias}.kvtemr_measure_id) = '${GOALTARGET_MEASURE_PROMPT_FADING}' AND EXISTS (` +
    `SELECT 1 FROM msemr_codeableconcept ${concept} WHERE ${concept}.id = ${alias}.kvtemr_detailcode_id)`
  );
}
