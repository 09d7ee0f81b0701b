// Which columns hold an option of the server's record model, and the label of each numeric code. Rows store the
// label; the same maps turn stored labels back into the codes that a push sends.

import type { OptionSetCodes } from '../../config/optionSets';
import { byTable, columnsOf } from './schema/TABLES';
import { BOOKKEEPING_COLUMNS, type Column } from './schema/table';

type OptionColumns = ReadonlyMap<string, OptionSetCodes>;

const COMMON_COLUMNS = optionColumnsAmong(BOOKKEEPING_COLUMNS);
const OPTION_COLUMNS = byTable((table) => optionColumnsAmong([...BOOKKEEPING_COLUMNS, ...columnsOf(table)]));

/** By column name in lower case. */
export const optionColumnsOf = (table: string): OptionColumns =>
  OPTION_COLUMNS[table.toLowerCase()] ?? COMMON_COLUMNS;

export const optionSetMapFor = (table: string, column: string): OptionSetCodes | undefined =>
  optionColumnsOf(table).get(column.toLowerCase());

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

function optionColumnsAmong(columns: readonly [name: string, column: Column][]): OptionColumns {
  return new Map(
    columns.flatMap(([name, { options }]) => (options ? [[name.toLowerCase(), options] as const] : [])),
  );
}
