// Literals and conditions for SQL that the interface composes. Quoting keeps any text inside its
// literal; column names are always the program's own.

import type { OptionSetCodes } from '../../config/optionSets';

type SqlValue = string | number;

export function sqlQuote(value: SqlValue): string {
  return `'${String(value).replaceAll("'", "''")}'`;
}

const lowerList = (values: readonly SqlValue[]): string =>
  values.map((value) => sqlQuote(String(value).toLowerCase())).join(', ');

export function sqlLowerIn(column: string, values: readonly SqlValue[]): string {
  return `lower(${column}) IN (${lowerList(values)})`;
}

export function sqlLowerNotIn(column: string, values: readonly SqlValue[]): string {
  return `lower(${column}) NOT IN (${lowerList(values)})`;
}

/** Each label with its codes, since a stored row may hold either. */
export function withOptionSetCodes(codeMap: OptionSetCodes, labels: readonly string[]): SqlValue[] {
  return labels.flatMap((label) => [
    label,
    ...codesOf(codeMap)
      .filter(([, known]) => known === label)
      .map(([code]) => code),
  ]);
}

/** SQL that shows a stored code as its label and leaves anything else as stored. */
export function sqlCaseMap(column: string, codeMap: OptionSetCodes): string {
  const arms = codesOf(codeMap).flatMap(([code, label]) =>
    // A code stored as a real number reads back with ".0".
    [`${code}`, `${code}.0`].map((stored) => `WHEN ${sqlQuote(stored)} THEN ${sqlQuote(label)}`),
  );
  return `CASE CAST(${column} AS TEXT) ${arms.join(' ')} ELSE ${column} END`;
}

function codesOf(codeMap: OptionSetCodes): [code: number, label: string][] {
  return Object.entries(codeMap)
    .map(([code, label]): [number, string] => [Number(code), label])
    .sort(([first], [second]) => first - second);
}
