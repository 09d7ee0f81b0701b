// The columns that a push leaves out or sends in a special form. Tables and columns are given in lower case.

import { isUsableEtag, normalizeEtag } from '../../shared/ids/entityTags';

type ColumnsByTable = Readonly<Record<string, ReadonlySet<string>>>;
type MaybeName = string | null | undefined;

export const NON_PUSHED_COLUMNS: ReadonlySet<string> = new Set([
  'deleted',
  'createdat',
  'updatedat',
  'commenteditedat',
  'capturecontext',
  'kvt_utcoffset',
]);

/** Sent as true or false when the stored value reads as one. */
export const BOOLEAN_COLUMNS: ReadonlySet<string> = new Set([
  'kvt_bcbasupervisionviatelehealth',
  'kvt_telehealthallowed',
  'kvt_addedaftersession',
  'kvtemr_detailboolean',
  'msemr_valueboolean',
  'kvt_scoreascorrect',
  'kvtemr_versionneeded',
  'kvtemr_experimental',
  'kvtemr_userselected',
  'kvt_requirespatientpresent',
  'kvt_requiresassignment',
]);

/** Sent as the code of the stored label; other option-set columns go out as labels. */
export const NUMERIC_OPTION_SET_COLUMNS: ReadonlySet<string> = new Set([
  'statuscode',
  'kvt_servicetype',
  'kvt_validationstatus',
  'kvt_cancellationreason',
  'kvt_scheduletype',
  'msemr_status',
]);

/** By lifecycle column: the stored value in lower case and what the server takes for it. */
export const LIFECYCLE_VALUE_ALIASES: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  kvt_lifecyclestatus: { baseline: 'Accepted' },
  kvtemr_lifecyclestatus: { baseline: 'Accepted' },
};

const JSON_VALUE_COLUMNS: ColumnsByTable = { msemr_observation: new Set(['kvt_valuejson']) };

const OBSERVATION_VALUE_COLUMNS: ColumnsByTable = {
  msemr_observation: new Set([
    'msemr_valuetypequantityvalue',
    'msemr_valuerationumeratorvalue',
    'msemr_valueratiodenominatorvalue',
    'msemr_valuestring',
    'kvtemr_valueinteger',
    'msemr_valuecodeableconcept_id',
  ]),
};

const ENCOUNTER_PERIOD_COLUMNS: ColumnsByTable = {
  msemr_encounter: new Set(['msemr_periodstart', 'kvtemr_periodend', 'kvtemr_duration']),
};

const ASSIGNMENT_TRAVEL_COLUMNS: ColumnsByTable = {
  kvt_encounterassignment: new Set([
    'kvt_location_id',
    'kvt_endlocation_id',
    'kvt_mileage',
    'kvt_mileagesource',
  ]),
};

/** Only the platform push knows these columns. */
export const BREVAN_PUSH_ONLY_COLUMNS: ColumnsByTable = {
  kvt_goaltargetobservation: new Set(['kvt_promptlevel_id']),
  kvt_phasechangecriteria: new Set(['kvt_scoreused', 'kvt_promptreset']),
  kvt_goallifecycleactivity: new Set(['kvt_stepstaught']),
};

/** The server has given this version out: the row exists there. */
export function hasServerEtag(version: unknown): boolean {
  const etag = typeof version === 'string' ? normalizeEtag(version) : null;
  return etag === '*' || isUsableEtag(etag);
}

/** An observation's record state is the server's, except when the body creates the row. */
export const skipsStatecodeInPush = (table: MaybeName, isCreate: boolean): boolean =>
  table === 'msemr_observation' && !isCreate;

/** An encounter's period is only sent with the body that creates it. */
export const isEncounterPeriodColumn = (table: MaybeName, column: string, isCreate: boolean): boolean =>
  !isCreate && has(ENCOUNTER_PERIOD_COLUMNS, table, column.toLowerCase());

export const isAssignmentTravelColumn = (table: MaybeName, column: string): boolean =>
  has(ASSIGNMENT_TRAVEL_COLUMNS, table, column.toLowerCase());

export const isBrevanPushOnlyColumn = (table: MaybeName, column: string): boolean =>
  has(BREVAN_PUSH_ONLY_COLUMNS, table, column);

/** A null goes out as an explicit null when the server holds the row. */
export const isJsonValueColumn = (table: MaybeName, column: string): boolean =>
  has(JSON_VALUE_COLUMNS, table?.toLowerCase(), column.toLowerCase());

/** As `isJsonValueColumn`. */
export const isObservationValueColumn = (table: MaybeName, column: string): boolean =>
  has(OBSERVATION_VALUE_COLUMNS, table?.toLowerCase(), column.toLowerCase());

function has(columns: ColumnsByTable, table: MaybeName, column: string): boolean {
  return table != null && (columns[table]?.has(column) ?? false);
}
