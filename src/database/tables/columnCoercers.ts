// Turns a server value into what the local column stores: option codes into labels, date-times into UTC text,
// versions into ETags, numbers and texts into what the column holds of the two, lists and objects into JSON. Other values of
// an unexpected kind stay.

import type { OptionSetCodes } from '../../config/optionSets';
import { normalizeEtag } from '../../shared/ids/entityTags';
import { normalizeDateValue } from '../../shared/time/dates';
import type { SqlValue } from '../base/types';
import { optionCodeOf, optionSetMapFor } from './optionSetMaps';

export type ColumnCoercer = (value: unknown) => SqlValue;
/** A table's local column names with their declared types in upper case. */
export type ColumnTypes = ReadonlyMap<string, string>;

const NUMBER = /^-?\d+(\.\d+)?$/;

type CoercersByTable = Map<string, Map<string, ColumnCoercer>>;

const coercersWithoutTypes: CoercersByTable = new Map();
const coercersByTypes = new WeakMap<ColumnTypes, CoercersByTable>();

/** Fresh coercers for each call, in the order of the columns; the caller keeps them for the table's stream. */
export function buildColumnCoercers(
  table: string,
  localColumns: readonly string[],
  columnTypes?: ColumnTypes,
): ColumnCoercer[] {
  return localColumns.map((column) => createCoercer(table, column, columnTypes?.get(column)));
}

/** The kept coercers of a table: they live as long as its column types do, or as the app without types. */
export function columnCoercersOf(
  table: string,
  columnTypes?: ColumnTypes,
): (column: string) => ColumnCoercer {
  let byTable = columnTypes ? coercersByTypes.get(columnTypes) : coercersWithoutTypes;
  if (!byTable) {
    byTable = new Map();
    if (columnTypes) coercersByTypes.set(columnTypes, byTable);
  }
  let byColumn = byTable.get(table);
  if (!byColumn) {
    byColumn = new Map();
    byTable.set(table, byColumn);
  }
  const kept = byColumn;
  return (column) => {
    let coercer = kept.get(column);
    if (!coercer) {
      coercer = createCoercer(table, column, columnTypes?.get(column));
      kept.set(column, coercer);
    }
    return coercer;
  };
}

function createCoercer(table: string, column: string, declaredType: string | undefined): ColumnCoercer {
  if (column.toLowerCase() === 'version') return coerceVersion;
  const holdsDates = !declaredType || declaredType === 'DATETIME';
  const holdsText = /CHAR|CLOB|TEXT/.test(declaredType ?? '');
  const holdsNumbers = /INT|REAL|FLOA/.test(declaredType ?? '');
  const options = optionSetMapFor(table, column);
  const labelOf = options ? optionLabeller(options) : undefined;
  return (value) => {
    if (value === null || value === undefined) return null;
    if (value === true) return 1;
    if (value === false) return 0;
    const label = labelOf?.(value);
    if (label !== undefined) return label;
    if (typeof value === 'string') {
      if (holdsNumbers && NUMBER.test(value)) return Number(value);
      return holdsDates ? normalizeDateValue(value) : value;
    }
    if (holdsText && Number.isSafeInteger(value)) return String(value);
    // The database takes none, and one refused value would end the first download of everything.
    if (typeof value === 'object') return JSON.stringify(value);
    return value as SqlValue;
  };
}

function coerceVersion(value: unknown): SqlValue {
  return typeof value === 'string' && value !== '' ? normalizeEtag(value) : ((value ?? null) as SqlValue);
}

const optionLabeller =
  (options: OptionSetCodes) =>
  (value: unknown): string | undefined => {
    if (typeof value === 'number') return options[value] ?? options[Math.round(value)];
    if (typeof value !== 'string') return undefined;
    if (/^\d+(\.\d+)?$/.test(value)) return options[Math.round(Number(value))];
    const code = optionCodeOf(options, value);
    return code === undefined ? undefined : options[code];
  };
