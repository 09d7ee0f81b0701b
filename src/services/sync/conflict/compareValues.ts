// When two values of a column count as the same, and which columns are compared at all. The local database, the record
// API and the platform write the same date, number or truth value in different forms.

import type { ColumnTypes } from '../../../database/tables/columnCoercers';
import { GUID_PATTERN } from '../../../ground/ids/ids';

export type ValueEquals = (column: string, a: unknown, b: unknown) => boolean;
type ColumnNames = ReadonlySet<string>;
type Row = Readonly<Record<string, unknown>>;

/** Kept by the database and the server, never by a person. */
const CONFLICT_SYSTEM_COLUMNS: ColumnNames = new Set(['id', 'version', 'updatedat', 'createdat', 'deleted']);

const STARTS_WITH_DATE_TIME = /^\d{4}-\d{2}-\d{2}[ T]/;
const ENDS_IN_ZONE = /(?:Z|\d[+-]\d{2}:\d{2})$/i;

/** `only` holds names in lower case. */
export function isComparableColumn(name: string, only?: ColumnNames): boolean {
  const key = name.toLowerCase();
  return !name.includes('@') && !CONFLICT_SYSTEM_COLUMNS.has(key) && (only?.has(key) ?? true);
}

export const hasComparableColumn = (row: Row, only?: ColumnNames): boolean =>
  Object.keys(row).some((name) => isComparableColumn(name, only));

export function hasAllComparableColumns(row: Row, names: Iterable<string>, only?: ColumnNames): boolean {
  const present = new Set(Object.keys(row).map((name) => name.toLowerCase()));
  return [...names].every((name) => !isComparableColumn(name, only) || present.has(name.toLowerCase()));
}

const sameText = (a: unknown, b: unknown): boolean => String(a ?? '') === String(b ?? '');

/** Columns declared as date-times are compared by instant. */
export function typedValueEquals(columnTypes: ColumnTypes): ValueEquals {
  const types = new Map([...columnTypes].map(([column, type]) => [column.toLowerCase(), type]));
  return (column, a, b) => {
    if (types.get(column.toLowerCase()) === 'DATETIME') {
      const [first, second] = [parseInstant(a), parseInstant(b)];
      if (first !== null && second !== null) return first === second;
    }
    return sameText(normalizeForCompare(a), normalizeForCompare(b));
  };
}

export function differsForConflict(a: unknown, b: unknown): boolean {
  if (a === b) return false;
  if (isNothing(a) || isNothing(b)) return !(isNothing(a) && isNothing(b));
  const [first, second] = [numberOf(a), numberOf(b)];
  return first !== null && second !== null ? first !== second : String(a) !== String(b);
}

export function sameStoredValue(stored: unknown, incoming: unknown): boolean {
  if (sameText(stored, typeof incoming === 'boolean' ? Number(incoming) : incoming)) return true;
  if (!isDateTime(stored) || !isDateTime(incoming)) return false;
  const instant = parseInstant(stored);
  return instant !== null && instant === parseInstant(incoming);
}

/** The server has its own line ends, and its own letter case of an id. */
function normalizeForCompare(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  return GUID_PATTERN.test(value) ? value.toLowerCase() : value.replaceAll('\r\n', '\n');
}

/** Milliseconds; a text without a zone is UTC. */
function parseInstant(value: unknown): number | null {
  if (typeof value !== 'string' || value === '') return null;
  const ms = Date.parse(ENDS_IN_ZONE.test(value) ? value : `${value.replace(' ', 'T')}Z`);
  return Number.isNaN(ms) ? null : ms;
}

const isNothing = (value: unknown): boolean => value === null || value === undefined;

const isDateTime = (value: unknown): boolean =>
  typeof value === 'string' && STARTS_WITH_DATE_TIME.test(value);

function numberOf(value: unknown): number | null {
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isNumeric && Number.isFinite(Number(value)) ? Number(value) : null;
}
