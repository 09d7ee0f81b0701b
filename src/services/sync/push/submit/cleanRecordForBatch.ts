// Turns a local row into the form in which the record API takes many rows at once: references as bindings, some option
// sets as codes and the others as labels, and nothing that the server computes itself.
import type { OptionSetCodes } from '../../../../config/optionSets';
import type { SqlRow, SqlValue } from '../../../../database/base/types';
import { NAV_PROPERTY_BINDINGS } from '../../../../database/tables/navPropertyBindings';
import { optionSetMapFor } from '../../../../database/tables/optionSetMaps';
import {
  BOOLEAN_COLUMNS,
  hasServerEtag,
  isAssignmentTravelColumn,
  isBrevanPushOnlyColumn,
  isEncounterPeriodColumn,
  isJsonValueColumn,
  NON_PUSHED_COLUMNS,
  NUMERIC_OPTION_SET_COLUMNS,
  skipsStatecodeInPush,
} from '../../../../database/tables/pushColumns';
import { parseLenientBoolean } from '../../../../shared/text/lenientBoolean';
import { codeOfLabel } from '../../../../shared/text/optionLabels';
import { isInactiveStatecode } from '../rows/readServerRecords';

export interface BatchRecord {
  readonly columns: Readonly<Record<string, unknown>>;
  /** A value could not be put into the server's terms and stays out. */
  readonly isMissingValue: boolean;
}

const CODE_TEXT = /^\d+(\.\d+)?$/;

/** `changedColumns`: names in lower case, as far as they are known. */
export function cleanRecordForBatch(
  table: string,
  row: SqlRow,
  isInsert: boolean,
  changedColumns?: ReadonlySet<string> | null,
): BatchRecord {
  const columns: Record<string, unknown> = {};
  let isMissingValue = false;
  for (const [name, value] of Object.entries(row)) {
    const column = name.toLowerCase();
    if (isLeftOut(table, column, isInsert)) continue;
    const binding = NAV_PROPERTY_BINDINGS[table]?.[column];
    if (value === null) {
      // Any other null may only mean that this device never learned the server's value.
      const isCleared = changedColumns?.has(column) && !binding;
      if (isCleared || (isJsonValueColumn(table, column) && hasServerEtag(row.version))) columns[name] = null;
      continue;
    }
    if (binding && typeof value === 'string' && value !== '') {
      columns[`${binding.property}@odata.bind`] = `/${binding.entitySet}(${value})`;
      continue;
    }
    const sent = sentValue(table, column, value);
    if (sent === undefined) isMissingValue = true;
    else columns[name] = sent;
  }
  return { columns, isMissingValue };
}

const isLeftOut = (table: string, column: string, isInsert: boolean): boolean =>
  column === 'id' ||
  column === 'version' ||
  NON_PUSHED_COLUMNS.has(column) ||
  (column === 'statecode' && skipsStatecodeInPush(table, isInsert)) ||
  isEncounterPeriodColumn(table, column, isInsert) ||
  isAssignmentTravelColumn(table, column) ||
  isBrevanPushOnlyColumn(table, column);

/** Undefined when the server has no word for the value. */
function sentValue(table: string, column: string, value: NonNullable<SqlValue>): unknown {
  if (column === 'statecode') {
    return typeof value === 'string' ? Number(isInactiveStatecode(value)) : value;
  }
  const options = optionSetMapFor(table, column);
  if (NUMERIC_OPTION_SET_COLUMNS.has(column)) return codeOf(value) ?? codeOfLabel(value, options ?? {});
  if (options) return labelOf(options, value);
  return BOOLEAN_COLUMNS.has(column) ? (parseLenientBoolean(value) ?? value) : value;
}

function codeOf(value: NonNullable<SqlValue>): number | undefined {
  const isCode = typeof value === 'number' || (typeof value === 'string' && CODE_TEXT.test(value));
  return isCode ? Math.round(Number(value)) : undefined;
}

function labelOf(options: OptionSetCodes, value: NonNullable<SqlValue>): unknown {
  const code = codeOf(value);
  if (code !== undefined) return options[code] ?? (typeof value === 'number' ? value : undefined);
  return Object.values(options).includes(String(value)) ? value : undefined;
}
