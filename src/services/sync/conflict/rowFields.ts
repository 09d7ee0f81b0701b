// Server rows and local rows spell the same column in different letter case: these find it in either.

type Row = Readonly<Record<string, unknown>>;

/** The row's own key for the column. */
export function keyOf(row: Row, column: string): string | undefined {
  if (Object.hasOwn(row, column)) return column;
  const wanted = column.toLowerCase();
  return Object.keys(row).find((key) => key.toLowerCase() === wanted);
}

export function fieldValue(row: Row, column: string): unknown {
  const key = keyOf(row, column);
  return key === undefined ? undefined : row[key];
}

/** The same values under their keys in lower case. */
export const lowerCased = (row: Row): Record<string, unknown> =>
  Object.fromEntries(Object.entries(row).map(([key, value]) => [key.toLowerCase(), value]));

/** Each column's name in lower case, with the name as the last of the rows spells it. */
export const columnNamesOf = (...rows: readonly Row[]): Map<string, string> =>
  new Map(
    rows.flatMap((row) => Object.keys(row).map((name): [string, string] => [name.toLowerCase(), name])),
  );
