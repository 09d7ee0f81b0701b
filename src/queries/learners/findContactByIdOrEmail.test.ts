/*
 * Looks up contacts in an in-memory database that is opened and filled anew for each test, and
 * passes it to the function as its third argument.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { clinicalTableStatements } from '../../database/tables/clinicalSchema';
import { findContactByIdOrEmail } from './findContactByIdOrEmail';

// Replaces the app's own database, which is the function's default, so a call without `db` would
// fail here.
vi.mock('../../database/databaseService', () => ({ databaseService: null }));

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase('memory');
  await db.executeBatch(clinicalTableStatements());
  await db.executeSql(
    `INSERT INTO contact (id, firstname, lastname, emailaddress1) VALUES
       ('a parent', 'Ann', 'Moss', 'ann@x.org'), ('c1', ' Ann ', '', 'Ann@x.org'), ('c2', 'Ben', 'B', NULL)`,
  );
  await db.executeSql("INSERT INTO msemr_practitionerrole (id, msemr_practitioner_id) VALUES ('r', 'c1')");
});
afterEach(() => db.close());

// In turn: a blank id is skipped, a known id outranks the address in either case, an unknown id
// falls back to the address, and without an address nothing is found. 'a parent' would come first
// by id, so getting c1 shows that the practitioner role decides.
it.each([
  ['ann@X.org', ' ', { id: 'c1', firstName: 'Ann', lastName: null }],
  ['ann@x.org', 'c2', { id: 'c2', firstName: 'Ben', lastName: 'B' }],
  ['ann@x.org', 'C2', { id: 'c2', firstName: 'Ben', lastName: 'B' }],
  ['ann@x.org', 'unknown', { id: 'c1', firstName: 'Ann', lastName: null }],
  [null, 'unknown', null],
])('finds the contact of %j and %j', async (email, id, expected) => {
  expect(await findContactByIdOrEmail(email, id, db)).toEqual(expected);
});
