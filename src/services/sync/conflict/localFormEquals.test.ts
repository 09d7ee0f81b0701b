/*
 * Checks that a stored value and the server's spelling of it count as equal, for decimals, times,
 * option numbers, booleans, ids and line ends. For example, 09:45:10 at -04:00 is the stored
 * 13:45:10.
 */
import { expect, it } from 'vitest';
import { columnsOf, TABLES } from '../../../database/tables/schema/TABLES';
import { localFormEquals } from './localFormEquals';

it.each([
  ['kvt_endlatitude', 14, '14.0000000000'],
  ['kvt_duration', 60, '60'],
  ['kvt_periodstart', '2026-05-01 13:45:10', '2026-05-01T09:45:10.000-04:00'],
  ['statuscode', 'Submitted', 862590008],
  ['kvt_bcbasupervisionviatelehealth', 1, true],
  ['kvt_encounter_id', 'f9162236-88f1-528d-8993-51310f73c54c', 'F9162236-88F1-528D-8993-51310F73C54C'],
  ['kvt_form_reasondenied', 'No\nhours', 'No\r\nhours'],
])('takes %s %j and %j of the server for the same', (column, stored, sent) => {
  const table = TABLES.find(({ name }) => name === 'kvt_encounterassignment');
  // Should the table not be found, the map is empty and no column has a type.
  const types = new Map(table && columnsOf(table).map(([name, { type }]) => [name, type]));
  expect(localFormEquals('kvt_encounterassignment', types)(column, stored, sent)).toBe(true);
});
