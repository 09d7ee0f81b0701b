// Sorts the columns that conflicts touch by what they hold, so that counters can tell lost trial data from the rest
// without naming values.

import { columnNamesWhere } from '../../../database/tables/schema/TABLES';

export type ColumnClass = 'trial_value' | 'clinical' | 'other';

const MAX_SUMMARY_LENGTH = 180;

const TRIAL_VALUE_COLUMNS = columnNamesWhere(({ holds }) => holds === 'trialValue');
const CLINICAL_COLUMNS = columnNamesWhere(({ holds }) => holds === 'clinical');

export function columnClassOf(column: string): ColumnClass {
  const name = column.toLowerCase();
  if (TRIAL_VALUE_COLUMNS.has(name)) return 'trial_value';
  return CLINICAL_COLUMNS.has(name) ? 'clinical' : 'other';
}

export function summarizeColumns(names: Iterable<string>): string {
  return joinWhatFits([...names].sort());
}

/** Once an item doesn't fit, it and all after it are only counted. */
export function joinWhatFits(items: readonly string[]): string {
  let text = '';
  for (const [index, item] of items.entries()) {
    const longer = index === 0 ? item : `${text},${item}`;
    if (longer.length > MAX_SUMMARY_LENGTH) return `${text},+${items.length - index}`;
    text = longer;
  }
  return text;
}
