// The numeric option codes of the server's record model with the label of each. Labels are the
// server's own, spelling included: stored rows and pushed values are matched by them.

export type OptionSetCodes = Readonly<Record<number, string>>;

/** `statuscode` of a session (`kvt_encounterassignment`) */
export const SESSION_STATUS_CODES: OptionSetCodes = {
  2: 'Inactive',
  8625999: 'PendingDelete',
  862590000: 'Scheduled',
  862590002: 'Completed',
  862590006: 'Incomplete',
  862590007: 'ReadytoSubmit',
  862590008: 'Submitted',
  862590009: 'InProgress',
  862590010: 'Canceled',
  862590011: 'Draft',
};

export const SESSION_STATUS_COMPLETED = 862590002;

/** The statuses that a session can show: none is ever shown as completed. */
export const SESSION_STATUS_OPTIONS: OptionSetCodes = Object.fromEntries(
  Object.entries(SESSION_STATUS_CODES).filter(([code]) => Number(code) !== SESSION_STATUS_COMPLETED),
);

/** `statuscode` of `msemr_observationcomponent` */
export const OBSERVATION_COMPONENT_STATUS_CODES: OptionSetCodes = {
  1: 'Active',
  2: 'Inactive',
  862590000: 'Incomplete',
  862590001: 'InProgress',
  862590002: 'Completed',
};

/** `kvt_validationstatus` of a session */
export const VALIDATION_STATUS_CODES: OptionSetCodes = {
  862590000: 'Passed',
  862590001: 'Failed',
  862590002: 'Pending',
  862590003: 'Error',
  862590004: 'Validating',
  862590005: 'Generating',
};

/** `kvt_servicetype` of a session */
export const SESSION_SERVICE_TYPE_CODES: OptionSetCodes = {
  862590000: 'Assignment',
  862590001: 'Service',
};

/** `kvt_servicetype` of `msemr_healthcareservice` */
export const SERVICE_TYPE_CODES: OptionSetCodes = {
  0: 'Undefined',
  862590000: 'InitialAssessment',
  862590001: 'FollowupAssessment',
  862590002: 'DirectTreatment',
  862590003: 'DirectionofTechnician',
  862590004: 'FamilyTraining',
  862590005: 'MultipleFamilyGroupTraining',
  862590006: 'GroupBehaviorTreatment',
  862590007: 'GroupBehaviorTreatmentwithProtocolModification',
  862590008: 'AdaptiveBehaviorTreatmentwithProtocolModification',
  862590009: 'FunctionalAnalysisofSevereMaladaptiveBehaviors',
  862590010: 'DirectTreamentofSevereMaladaptiveBehaviors',
  862590011: 'BehaviorIdentificationSupportingAssessment',
  862590012: 'DirectTreatmentbyBCBA',
  862590013: 'NonBillable',
};

/** `kvt_locationtype` of `msemr_location` */
export const LOCATION_TYPE_CODES: OptionSetCodes = {
  862590000: 'Home',
  862590001: 'School',
  862590002: 'Office',
  862590003: 'Other',
  862590004: 'Telecare',
};

/** `statecode` of every record */
export const STATE_CODES: OptionSetCodes = { 0: 'Active', 1: 'Inactive' };

/** `gendercode` of `contact` */
export const GENDER_CODES: OptionSetCodes = { 1: 'Male', 2: 'Female' };

/** `kvt_scheduletype` of `msemr_encounter` */
export const SCHEDULE_TYPE_CODES: OptionSetCodes = {
  606210000: 'RecurringEncounter',
  606210001: 'EncounterOccurrence',
  606210002: 'SingleEncounter',
};

/** `kvt_cancellationreason` of a session */
export const CANCELLATION_REASON_CODES: OptionSetCodes = {
  117540000: 'ProviderCancellation',
  117540001: 'StudentAbsence',
  117540002: 'StudentUnavailable',
  117540003: 'MandateCompletedThisWeek',
  117540004: 'SchoolClosure',
  117540005: 'SchoolEventTrip',
  117540006: 'Holiday',
};

/** `msemr_status` of `msemr_observation` */
export const OBSERVATION_STATUS_CODES: OptionSetCodes = {
  935000000: 'registered',
  935000001: 'preliminary',
  935000002: 'final',
  935000003: 'amended',
  935000004: 'corrected',
  935000005: 'cancelled',
  935000006: 'entered-in-error',
  935000007: 'unknown',
};

/** `msemr_planintent` of `msemr_careplan` */
export const PLAN_INTENT_CODES: OptionSetCodes = {
  935000000: 'Proposal',
  935000001: 'Plan',
  935000002: 'Order',
  935000003: 'Option',
};

/** The phase of a target: `kvtemr_lifecyclestatus` of `msemr_goal`, `kvt_lifecyclestatus` of its changes */
export const LIFECYCLE_STATUS_OPTIONS: OptionSetCodes = {
  119650000: 'Proposed',
  119650001: 'Planned',
  119650002: 'Accepted',
  119650003: 'Active',
  119650004: 'OnHold',
  119650005: 'Completed',
  119650006: 'Cancelled',
  119650007: 'EnteredInError',
  119650008: 'Rejected',
};
