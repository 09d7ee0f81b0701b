// The words in which the interface speaks of sessions. Rows hold the server's own words, which these are derived from.

export type SessionStatus =
  | 'scheduled'
  /** Runs on this device. */
  | 'in-progress'
  /** Over, and required data are missing. */
  | 'incomplete'
  | 'ready-to-submit'
  | 'submitted'
  | 'pending-validation'
  | 'validating'
  | 'declined'
  | 'canceled'
  | 'inactive'
  /** The server still writes its note. */
  | 'error'
  | 'draft';

export type ServiceKind =
  | 'directTreatment'
  | 'directTreatmentByBCBA'
  | 'groupBehaviorTreatment'
  | 'groupBehaviorTreatmentWithProtocolModification'
  | 'familyTraining'
  | 'supervision'
  | 'assessment'
  | 'nonDirectTreatment'
  | 'nonBillable';
