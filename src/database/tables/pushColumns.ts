// The columns that a push leaves out or sends in a special form. Tables and columns are given in lower case.

import { isUsableEtag, normalizeEtag } from '../../shared/ids/entityTags';
import { columnNamesWhere, columnsWhere, EVERY_COLUMN, tablesWhere } from './schema/TABLES';

type ColumnsByTable = Readonly<Record<string, ReadonlySet<string>>>;
type MaybeName = string | null | undefined;

/** Older copies of a database have columns that nobody describes any more. */
export const NON_PUSHED_COLUMNS: ReadonlySet<string> = new Set([
  ...columnNamesWhere(({ sent }) => sent === 'never'),
  'commenteditedat',
]);

/** Sent as true or false when the stored value reads as one. */
export const BOOLEAN_COLUMNS: ReadonlySet<string> = columnNamesWhere(({ type }) => type === 'BOOLEAN');

/** Sent as the code of the stored label; other option-set columns go out as labels. */
export const NUMERIC_OPTION_SET_COLUMNS: ReadonlySet<string> = columnNamesWhere(
  ({ sentAsCode }) => sentAsCode,
);

/** By lifecycle column: the stored value in lower case and what the server takes for it. */
export const LIFECYCLE_VALUE_ALIASES: Readonly<Record<string, Readonly<Record<string, string>>>> =
  Object.fromEntries(
    EVERY_COLUMN.flatMap(([name, { sentFor }]) => (sentFor ? [[name.toLowerCase(), sentFor]] : [])),
  );

/** Where an observation holds its result. */
export const OBSERVATION_RESULT_COLUMNS: ReadonlySet<string> = new Set(
  columnsWhere(({ holds, sentEmpty }) => holds === 'trialValue' && sentEmpty).msemr_observation,
);

const JSON_VALUE_COLUMNS = columnsWhere(({ sentEmpty }) => sentEmpty === 'always');
const OBSERVATION_VALUE_COLUMNS = columnsWhere(({ sentEmpty }) => sentEmpty === 'singly');
const ENCOUNTER_PERIOD_COLUMNS = columnsWhere(({ sent }) => sent === 'onCreate');
export const ASSIGNMENT_TRAVEL_COLUMNS = columnsWhere(({ sent }) => sent === 'heldForPlatform');

/** Only the platform push knows these columns. */
export const BREVAN_PUSH_ONLY_COLUMNS = columnsWhere(({ sent }) => sent === 'toPlatform');

const STATE_KEEPING_TABLES: readonly string[] = tablesWhere(({ push }) => push?.keepsState);

/** The server has given this version out: the row exists there. */
export function hasServerEtag(version: unknown): boolean {
  const etag = typeof version === 'string' ? normalizeEtag(version) : null;
  return etag === '*' || isUsableEtag(etag);
}

/** An observation's record state is the server's, except when the body creates the row. */
export const skipsStatecodeInPush = (table: MaybeName, isCreate: boolean): boolean =>
  table != null && STATE_KEEPING_TABLES.includes(table) && !isCreate;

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
