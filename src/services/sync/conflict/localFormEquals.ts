// Compares values that may come in the server's form or in the stored one: both are put into the stored form first.

import { type ColumnTypes, columnCoercersOf } from '../../../database/tables/columnCoercers';
import { typedValueEquals, type ValueEquals } from './compareValues';

export function localFormEquals(table: string, columnTypes: ColumnTypes): ValueEquals {
  const spelling = new Map([...columnTypes.keys()].map((column) => [column.toLowerCase(), column]));
  const coercerOf = columnCoercersOf(table, columnTypes);
  const equals = typedValueEquals(columnTypes);
  return (column, a, b) => {
    const toStored = coercerOf(spelling.get(column.toLowerCase()) ?? column);
    return equals(column, toStored(a), toStored(b));
  };
}
