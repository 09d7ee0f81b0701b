// Option sets: the codes that the server stores and the labels that it accepts in their place.

type Options = Readonly<Record<number, string>>;

const SESSION_STATUS: Options = {
  862590000: 'Scheduled',
  862590002: 'Completed',
  862590006: 'Incomplete',
  862590007: 'ReadytoSubmit',
  862590008: 'Submitted',
  862590009: 'InProgress',
  862590010: 'Canceled',
  862590011: 'Draft',
  2: 'Inactive',
  8625999: 'PendingDelete',
};

/**
 * The same number means different things per table: 862590000 is 'Incomplete' here but 'Scheduled'
 * in SESSION_STATUS. That is why both sets are registered below under a key that includes the
 * table.
 */
const COMPONENT_STATUS: Options = {
  1: 'Active',
  2: 'Inactive',
  862590000: 'Incomplete',
  862590001: 'InProgress',
  862590002: 'Completed',
};

const SERVICE_TYPE: Options = {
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

const LIFECYCLE: Options = {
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

/**
 * A key is either a bare column name, valid in each table that has the column, or `table.column`,
 * which wins over the bare one. A `statuscode` or `kvt_servicetype` in a table without its own key
 * here has no options and is kept as plain text.
 */
const OPTION_SETS: Readonly<Record<string, Options>> = {
  statecode: { 0: 'Active', 1: 'Inactive' },
  gendercode: { 1: 'Male', 2: 'Female' },
  kvt_scheduletype: {
    606210000: 'RecurringEncounter',
    606210001: 'EncounterOccurrence',
    606210002: 'SingleEncounter',
  },
  'kvt_encounterassignment.kvt_servicetype': { 862590000: 'Assignment', 862590001: 'Service' },
  'msemr_healthcareservice.kvt_servicetype': SERVICE_TYPE,
  'kvt_encounterassignment.statuscode': SESSION_STATUS,
  'msemr_observationcomponent.statuscode': COMPONENT_STATUS,
  kvt_validationstatus: {
    862590000: 'Passed',
    862590001: 'Failed',
    862590002: 'Pending',
    862590003: 'Error',
    862590004: 'Validating',
    862590005: 'Generating',
  },
  kvt_cancellationreason: {
    117540000: 'ProviderCancellation',
    117540001: 'StudentAbsence',
    117540002: 'StudentUnavailable',
    117540003: 'MandateCompletedThisWeek',
    117540004: 'SchoolClosure',
    117540005: 'SchoolEventTrip',
    117540006: 'Holiday',
  },
  msemr_status: {
    935000000: 'registered',
    935000001: 'preliminary',
    935000002: 'final',
    935000003: 'amended',
    935000004: 'corrected',
    935000005: 'cancelled',
    935000006: 'entered-in-error',
    935000007: 'unknown',
  },
  msemr_planintent: { 935000000: 'Proposal', 935000001: 'Plan', 935000002: 'Order', 935000003: 'Option' },
  kvtemr_lifecyclestatus: LIFECYCLE,
  kvt_lifecyclestatus: LIFECYCLE,
};

/**
 * These codes repeat those of SESSION_STATUS and are not derived from it, so a changed code has to
 * be changed in both places.
 */
export const SessionStatus = {
  scheduled: 862590000,
  incomplete: 862590006,
  readyToSubmit: 862590007,
  submitted: 862590008,
  inProgress: 862590009,
  canceled: 862590010,
  draft: 862590011,
  pendingDelete: 8625999,
} as const;

export const ValidationStatus = {
  passed: 862590000,
  failed: 862590001,
  pending: 862590002,
  validating: 862590004,
  generating: 862590005,
} as const;

/**
 * Reduces a label to lower-case letters and digits, so 'In Progress' and 'in-progress' both become
 * 'inprogress'. Two labels of one set must not reduce to the same text, or the later one would
 * take over the earlier one's spelling.
 */
const comparable = (label: string) => label.toLowerCase().replace(/[^a-z0-9]/g, '');

export class OptionSet {
  private readonly codes = new Map<unknown, number>();

  constructor(options: Options) {
    for (const [code, label] of Object.entries(options)) {
      // Object.entries gives the codes as strings, so they are turned back into numbers. For
      // 'InProgress' the keys are the number 862590009, 'InProgress' and 'inprogress', all leading
      // to 862590009.
      for (const spelling of [Number(code), label, comparable(label)]) this.codes.set(spelling, Number(code));
    }
  }

  /** The code that a code, its digits or its label stands for; undefined when the set has none. */
  codeOf(value: unknown): number | undefined {
    // A Map tells the number 0 from the text '0', so digits sent as text miss here and are
    // converted below.
    const exact = this.codes.get(value);
    if (exact !== undefined) return exact;
    const text = String(value).trim();
    // Digits may carry a fraction of zeros: '862590009.0' is parsed to 862590009 and looked up as
    // a number. Other text is looked up as a reduced label. An unknown code gives undefined, which
    // storedValue turns into an InvalidValueError.
    return this.codes.get(/^\d+(\.0+)?$/.test(text) ? Number.parseInt(text, 10) : comparable(text));
  }
}

export function optionSetOf(table: string, column: string): OptionSet | null {
  const options = OPTION_SETS[`${table}.${column}`] ?? OPTION_SETS[column];
  return options ? new OptionSet(options) : null;
}
