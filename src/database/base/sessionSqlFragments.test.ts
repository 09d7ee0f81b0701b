/*
 * Splices the shared join fragments into one real query and runs it on a newly opened test
 * database that has the clinical tables. The setup stores the learner, the test adds the rows that
 * link a session to that learner, and a single expected row proves filter and joins together.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { clinicalTableStatements } from '../tables/clinicalSchema';
import { ENCOUNTER_FROM, HS_SVC_JOIN, PATIENT_JOINS } from './sessionSqlFragments';

let db: TestDatabase;
beforeEach(async () => {
  db = await openTestDatabase('memory');
  await db.executeBatch(clinicalTableStatements());
  await db.executeSql("INSERT INTO contact (id, firstname) VALUES ('c2', 'Ben')");
});
afterEach(() => db.close());

it('leads from sessions to learner and service, without the templates of series', async () => {
  // The two encounters differ only in schedule type. For e1, COALESCE turns NULL into a string,
  // since NULL NOT IN (...) would be NULL and drop the row; e2 matches a template value and goes.
  // Neither assignment names an authorization, so learner and service both come from the fallback.
  await db.executeBatch([
    [
      "INSERT INTO msemr_encounter (id, kvt_scheduletype, kvt_form_service_id) VALUES ('e1', NULL, 'h'), ('e2', '606210000', 'h')",
      [],
    ],
    [
      "INSERT INTO kvt_encounterassignment (id, kvt_encounter_id, kvt_careplanactivity_id) VALUES ('s1', 'e1', 'a'), ('s2', 'e2', 'a')",
      [],
    ],
    ["INSERT INTO msemr_careplanactivity (id, msemr_careplan_id) VALUES ('a', 'p')", []],
    ["INSERT INTO msemr_careplan (id, msemr_patientidentifier_id) VALUES ('p', 'c2')", []],
    ["INSERT INTO msemr_healthcareservice (id, msemr_name) VALUES ('h', 'Treatment')", []],
  ]);
  const sessions = await db.executeSql(
    `SELECT ea.id AS id, c.firstname AS learner, hs_svc.msemr_name AS service
     ${ENCOUNTER_FROM} ${PATIENT_JOINS} ${HS_SVC_JOIN} WHERE e.id IS NOT NULL`,
  );
  expect(sessions).toEqual([{ id: 's1', learner: 'Ben', service: 'Treatment' }]);
});
