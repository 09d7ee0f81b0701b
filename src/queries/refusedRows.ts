// New rows that the server will never take, because what they refer to was deleted there. They stay on this device, where
// they were recorded; other devices don't know them.
import { sqlQuote } from '../shared/text/sqlText';

const PREFIX = 'SettledOrphanInsert:';

/** Name of the local variable that marks such a row. */
export const refusedRowKey = (table: string, id: string): string => `${PREFIX}${table}:${id.toLowerCase()}`;

/** What every device scores alike leaves them out. The alias is one of the table. */
export const notRefusedSql = (table: string, alias: string): string =>
  `NOT EXISTS (SELECT 1 FROM AppLocalVariable refused
    WHERE refused.variable_name = ${sqlQuote(`${PREFIX}${table}:`)} || lower(${alias}.id))`;
