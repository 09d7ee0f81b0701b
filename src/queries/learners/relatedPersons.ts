// The people around a learner.
import { NON_BILLABLE_CONTACT_ID } from '../../config/clinicalIds';
import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import { PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';
import { isActiveOrNewSql } from '../clinicalSql';

/**
 * One entry for each relationship, not for each person: somebody with two active relationships to
 * the learner comes twice, with the same id and another relationshipId.
 */
export interface RelatedPerson {
  /** The person's contact id. */
  id: string;
  relationshipId: string;
  name: string | null;
  role: string | null;
  phone: string | null;
  email: string | null;
}

export interface PersonPresentOption {
  id: string;
  name: string;
  role: string | null;
}

/**
 * Needs a join under the alias "relationship". The text wins unless it is null or empty. Both
 * queries use a LEFT JOIN for it, so a relationship without a concept has a null label and is
 * still listed.
 */
const RELATIONSHIP_LABEL = "COALESCE(NULLIF(relationship.msemr_text, ''), relationship.msemr_name)";

/** Without those from whom the office has taken the relationship: they are neither called nor listed as present. */
export async function listRelatedPersons(learnerId: string): Promise<RelatedPerson[]> {
  const persons = await databaseService.executeSql<RelatedPerson>(
    `SELECT person.id, related.id AS relationshipId, NULLIF(trim(person.fullname), '') AS name,
       ${RELATIONSHIP_LABEL} AS role, COALESCE(NULLIF(person.mobilephone, ''), NULLIF(person.telephone2, '')) AS phone,
       NULLIF(person.emailaddress1, '') AS email
     FROM msemr_relatedperson related
     JOIN contact person ON person.id = related.msemr_relatedperson_id
     LEFT JOIN msemr_codeableconcept relationship ON relationship.id = related.msemr_relationship_id
     WHERE related.msemr_patient_id = ?
       AND ${isActiveOrNewSql('related')} AND ${isActiveOrNewSql('person')}
     ORDER BY person.fullname, person.id, related.id`,
    [learnerId],
  );
  return persons.map((person) => ({ ...person, role: capitalized(person.role) }));
}

/** The caregivers who may have been present in a session. */
export async function listPeoplePresentOptions(sessionId: string): Promise<PersonPresentOption[]> {
  // Whoever has a practitioner role is left out, and so is a contact that is related to itself.
  // The query gives a row for each relationship; the loop below makes one option of them.
  const rows = await databaseService.executeSql<PersonPresentOption>(
    `SELECT person.id, person.fullname AS name, trim(${RELATIONSHIP_LABEL}) AS role
     FROM kvt_encounterassignment ea ${PATIENT_JOINS}
     JOIN msemr_relatedperson related ON related.msemr_patient_id = c.id
     JOIN contact person ON person.id = related.msemr_relatedperson_id
     LEFT JOIN msemr_codeableconcept relationship ON relationship.id = related.msemr_relationship_id
     WHERE ea.id ${IN_ID_LIST} AND c.id <> '${NON_BILLABLE_CONTACT_ID}' AND person.id <> c.id
       AND ${isActiveOrNewSql('related')} AND ${isActiveOrNewSql('person')}
       AND NOT EXISTS (SELECT 1 FROM msemr_practitionerrole role
         WHERE role.msemr_practitioner_id = person.id AND ${isActiveOrNewSql('role')})
     ORDER BY person.fullname, person.id, related.id`,
    [idInAnyCase(sessionId)],
  );
  // A Map keeps the order in which its keys were first set, so the people stay sorted by name.
  // Roles are keyed in lower case: "Mother", "mother" and "Guardian" of one person become "Mother,
  // Guardian".
  const people = new Map<string, { person: PersonPresentOption; roles: Map<string, string> }>();
  for (const row of rows) {
    const entry = people.get(row.id) ?? { person: row, roles: new Map() };
    people.set(row.id, entry);
    // Of two spellings the first one stays.
    if (row.role && !entry.roles.has(row.role.toLowerCase()))
      entry.roles.set(row.role.toLowerCase(), row.role);
  }
  // Joining no roles gives an empty string, which becomes null. The full name can be null in the
  // database, whatever the row type says.
  return [...people.values()].map(({ person, roles }) => ({
    id: person.id,
    name: person.name ?? '',
    role: [...roles.values()].join(', ') || null,
  }));
}

/**
 * Only the first letter changes: "legal guardian" becomes "Legal guardian". Null and an empty text
 * come back as they are.
 */
const capitalized = (text: string | null): string | null =>
  text && text.charAt(0).toUpperCase() + text.slice(1);
