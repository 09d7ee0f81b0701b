// The columns by which a session on this device is compared with the server's copy before a verdict is taken over: the
// verdict is only about the session that the server saw.

import type { SqlRow } from '../../../database/base/types';
import { optionSetMapFor } from '../../../database/tables/optionSetMaps';
import { type ColumnName, TABLES, type TableName } from '../../../database/tables/schema/TABLES';
import { BOOKKEEPING_COLUMNS, type Column } from '../../../database/tables/schema/table';
import { parseLenientBoolean } from '../../../shared/text/lenientBoolean';
import { parseUtcMs } from '../../../shared/time/dates';
import { columnsDecidedWith } from '../../sync/conflict/propertyGroups';
import { brevanPushOrgIdIfEnabled } from '../../sync/push/platform/brevanPushRoute';

export interface ComparedField {
  readonly table: string;
  /** The server's name. */
  readonly field: string;
  /** The local column. */
  readonly column: string;
  readonly rules: Column;
}

export type ServerRow = Readonly<Record<string, unknown>>;

export const SESSIONS = 'kvt_encounterassignment';
export const ENCOUNTERS = 'msemr_encounter';

const DIGITS = /^\d+$/;

/** All of a session that a push sends. */
export const ASSIGNMENT_READ_FIELDS = fieldsOf(SESSIONS);

/** An encounter never takes over the server's version. So, of the columns that it got later, only judged ones count. */
export const ENCOUNTER_READ_FIELDS = fieldsOf(ENCOUNTERS).filter(
  ({ column, rules }) => column !== 'statecode' && (rules.since === undefined || rules.judged),
);

const isJudged = ({ rules }: ComparedField) => rules.judged === true;
const isOf =
  (...columns: ColumnName<typeof SESSIONS>[]) =>
  ({ column }: ComparedField) =>
    columns.some((name) => name === column);

/** Must agree before a verdict is applied, as must those of the encounter. */
export const ASSIGNMENT_GATE_FIELDS = ASSIGNMENT_READ_FIELDS.filter(isJudged);
export const ENCOUNTER_GATE_FIELDS = ENCOUNTER_READ_FIELDS.filter(isJudged);

/** What a check of a declined session puts right. */
export const DECLINED_RECHECK_FIELDS = ASSIGNMENT_READ_FIELDS.filter(isOf('statuscode', 'kvt_submittedon'));

const isVerdict = isOf('kvt_encounter_id', 'kvt_validationstatus', 'kvt_form_reasondenied');

/**
 * Must agree too before the local row may carry the server's version: what this device sends next would replace whatever
 * else the server has.
 */
export const ASSIGNMENT_MIRROR_FIELDS = ASSIGNMENT_READ_FIELDS.filter(
  (field) => !isJudged(field) && !isVerdict(field),
);

/** The columns of a session that have no rules of their own, as its status has. */
export const FOLLOWED_FIELDS = ASSIGNMENT_READ_FIELDS.filter(
  (field) =>
    !isVerdict(field) &&
    field.column !== 'statecode' &&
    !columnsDecidedWith(SESSIONS, 'statuscode').includes(field.column),
);

/** While one of these columns waits to be pushed, the server's verdict is not about this row. */
export const VERDICT_COLUMNS: readonly string[] = ['kvt_validationstatus', 'statuscode'];

/** Those of the fields that the server can be asked for: some only the platform knows. */
export const askedOf = (fields: readonly ComparedField[]): readonly ComparedField[] =>
  brevanPushOrgIdIfEnabled() === null ? fields.filter((field) => !isForPlatform(field)) : fields;

export function differingFields(
  fields: readonly ComparedField[],
  server: ServerRow,
  local: SqlRow,
): ComparedField[] {
  return fields.filter(
    (field) =>
      (field.field in server || !isForPlatform(field)) &&
      comparable(field, server[field.field]) !== comparable(field, local[field.column]),
  );
}

function comparable(
  { table, column, rules }: ComparedField,
  value: unknown,
): string | number | boolean | null {
  if (value === null || value === undefined || value === '') return null;
  const text = String(value).trim();
  if (column.endsWith('_id')) return text.toLowerCase();
  if (rules.options) return (DIGITS.test(text) && optionSetMapFor(table, column)?.[Number(text)]) || text;
  switch (rules.type) {
    case 'DATETIME':
      // Local rows hold whole seconds.
      return Math.floor(parseUtcMs(text) / 1000) || text;
    case 'BOOLEAN':
      return parseLenientBoolean(value) ?? text.toLowerCase();
    case 'TEXT':
      return text;
    default:
      return Number.isNaN(Number(text)) ? text : Number(text);
  }
}

function fieldsOf(name: TableName): readonly ComparedField[] {
  const { columns = {}, lastColumns = {} } = TABLES.find((table) => table.name === name) ?? {};
  return [...Object.entries(columns), ...Object.entries(lastColumns), ...BOOKKEEPING_COLUMNS]
    .filter(([column, { sent }]) => column !== 'version' && sent !== 'never')
    .map(([column, rules]) => ({ table: name, field: column.replace(/_id$/, ''), column, rules }));
}

function isForPlatform({ rules: { sent } }: ComparedField): boolean {
  return sent === 'heldForPlatform' || sent === 'toPlatform';
}
