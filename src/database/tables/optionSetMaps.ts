// Which columns hold an option of the server's record model, and the label of each numeric code. Rows store the
// label; the same maps turn stored labels back into the codes that a push sends.

import {
  OBSERVATION_COMPONENT_STATUS_CODES,
  type OptionSetCodes,
  SERVICE_TYPE_CODES,
  SESSION_SERVICE_TYPE_CODES,
  SESSION_STATUS_CODES,
  VALIDATION_STATUS_CODES,
} from '../../config/optionSets';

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

/** By column name in lower case; holds for the column in every table that has no override. */
export const OPTION_SET_MAPS: Readonly<Record<string, OptionSetCodes>> = {
  statecode: { 0: 'Active', 1: 'Inactive' },
  gendercode: { 1: 'Male', 2: 'Female' },
  kvt_scheduletype: {
    606210000: 'RecurringEncounter',
    606210001: 'EncounterOccurrence',
    606210002: 'SingleEncounter',
  },
  kvt_servicetype: SESSION_SERVICE_TYPE_CODES,
  msemr_planintent: { 935000000: 'Proposal', 935000001: 'Plan', 935000002: 'Order', 935000003: 'Option' },
  kvtemr_lifecyclestatus: LIFECYCLE_STATUS_OPTIONS,
  kvt_cancellationreason: {
    117540000: 'ProviderCancellation',
    117540001: 'StudentAbsence',
    117540002: 'StudentUnavailable',
    117540003: 'MandateCompletedThisWeek',
    117540004: 'SchoolClosure',
    117540005: 'SchoolEventTrip',
    117540006: 'Holiday',
  },
  kvt_validationstatus: VALIDATION_STATUS_CODES,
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
};

export const TABLE_OPTION_SET_OVERRIDES: Readonly<Record<string, Readonly<Record<string, OptionSetCodes>>>> =
  {
    kvt_encounterassignment: { statuscode: SESSION_STATUS_CODES },
    msemr_observationcomponent: { statuscode: OBSERVATION_COMPONENT_STATUS_CODES },
    msemr_healthcareservice: { kvt_servicetype: SERVICE_TYPE_CODES },
    // Here the column holds the code as the server sent it.
    kvt_templateservicetype: { kvt_servicetype: {} },
    kvt_goallifecycleactivity: { kvt_lifecyclestatus: LIFECYCLE_STATUS_OPTIONS },
  };

export function optionSetMapFor(table: string, column: string): OptionSetCodes | undefined {
  const key = column.toLowerCase();
  const map = TABLE_OPTION_SET_OVERRIDES[table.toLowerCase()]?.[key] ?? OPTION_SET_MAPS[key];
  return map && Object.keys(map).length > 0 ? map : undefined;
}

const codesByLabel = new WeakMap<OptionSetCodes, ReadonlyMap<string, number>>();

/** The code of the option with this label, however it is written; the lowest one where two labels read alike. */
export function optionCodeOf(options: OptionSetCodes, label: string): number | undefined {
  let codes = codesByLabel.get(options);
  if (!codes) {
    // Integer keys come in ascending order, and the last entry of a key stays.
    const entries = Object.entries(options).reverse();
    codes = new Map(entries.map(([code, text]) => [normalizeColumnKey(text), Number(code)]));
    codesByLabel.set(options, codes);
  }
  return codes.get(normalizeColumnKey(label));
}

/** The form in which option labels are compared. */
export const normalizeColumnKey = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]/g, '');
