import { expect, it } from 'vitest';
import { tableNamed } from '../../../practice-server/store/tables';
import { columnsOf, TABLES } from '../tables/schema/TABLES';
import { MIGRATIONS } from './MIGRATIONS';

/** Up to the version of that time, the columns that came with their table. */
const RELEASED = { version: 67, columns: 381 };

const columns = TABLES.flatMap((table) =>
  columnsOf(table).map(([column, rules]) => ({ table, column, name: `${table.name}.${column}`, ...rules })),
);

it('brings every new column to the databases that are out there', () => {
  const released = columns.filter(
    ({ table, since }) => since === undefined && (table.since ?? 0) <= RELEASED.version,
  );
  // One more is a column without `since`, the number of its migration: only new databases would have it.
  expect(released).toHaveLength(RELEASED.columns);
});

it('fetches the rows that the server had before a new column or table', () => {
  const unfetched = columns.filter(({ table, since = table.since ?? 0 }) => {
    const { repull, repullIfNotOwed } = MIGRATIONS.find(({ version }) => version === since) ?? {};
    return table.pull && since > 60 && !(table.name in { ...repull, ...repullIfNotOwed });
  });
  expect(unfetched.map(({ name }) => name)).toEqual([]);
});

it('has a practice server that keeps what is sent to it', () => {
  const lost = columns.filter(
    ({ table, column, type, sent }) =>
      (table.pull || table.push) &&
      sent !== 'never' &&
      !type.includes('GENERATED') &&
      !(column in { ...table.formerColumns }) &&
      !tableNamed(table.name).columns.has(column.toLowerCase()),
  );
  expect(lost.map(({ name }) => name)).toEqual([]);
});
