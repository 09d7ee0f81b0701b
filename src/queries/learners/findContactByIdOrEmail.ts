// The signed-in user's row among the contacts: by its id, else by the e-mail address. Somebody who is also a learner's parent
// may have two with the same address: the practitioner's counts.

import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';

export interface ContactName {
  id: string | null;
  firstName: string | null;
  lastName: string | null;
}

const SELECT_CONTACT = 'SELECT id, firstname AS firstName, lastname AS lastName FROM contact';

export async function findContactByIdOrEmail(
  email: string | null | undefined,
  contactId: string | null | undefined,
  db: SqlRunner = databaseService,
): Promise<ContactName | null> {
  const id = contactId?.trim();
  if (id) {
    const [contact] = await db.executeSql<ContactName>(`${SELECT_CONTACT} WHERE id ${IN_ID_LIST} LIMIT 1`, [
      idInAnyCase(id),
    ]);
    if (contact) return trimmed(contact);
  }
  if (!email) return null;
  const [contact] = await db.executeSql<ContactName>(
    `${SELECT_CONTACT} WHERE LOWER(emailaddress1) = LOWER(?)
     ORDER BY EXISTS (SELECT 1 FROM msemr_practitionerrole WHERE msemr_practitioner_id = contact.id) DESC, id LIMIT 1`,
    [email],
  );
  return contact ? trimmed(contact) : null;
}

const trimmed = ({ id, firstName, lastName }: ContactName): ContactName => ({
  id: id?.trim() || null,
  firstName: firstName?.trim() || null,
  lastName: lastName?.trim() || null,
});
