// The people of an organisation, their roles, and the places where sessions are held.

import { GENDER_CODES } from '../../../config/optionSets';
import { dateTime, id, option, table, text } from './table';

export const PERSON_TABLES = [
  // A learner, a practitioner, or somebody close to a learner.
  table('contact', {
    pull: { place: 6, scopeRevision: 2 },
    columns: {
      firstname: text(),
      middlename: text(),
      lastname: text(),
      fullname: text(),
      nickname: text(),
      birthdate: dateTime(),
      gendercode: option(GENDER_CODES, { since: 33, awaited: true }),
      address1_city: text(),
      address1_composite: text(),
      address1_line1: text(),
      address1_line2: text(),
      address1_postalcode: text(),
      address1_stateorprovince: text(),
      telephone1: text(),
      telephone2: text(),
      mobilephone: text(),
      emailaddress1: text(),
      kvt_schoolname: text({ since: 33 }),
      enc_school_id: id(),
    },
  }),
  // What one person is to a learner; the relationship is a concept.
  table('msemr_relatedperson', {
    pull: { place: 44 },
    columns: {
      msemr_relatedperson_id: id({ index: 'IX_RelatedPerson_RelatedPersonId' }),
      msemr_relationship_id: id({ index: 'IX_RelatedPerson_RelationshipId' }),
      msemr_patient_id: id({ index: 'IX_RelatedPerson_PatientId' }),
    },
  }),
  // A role of a practitioner.
  table('msemr_practitionerrole', {
    pull: { place: 12, scopeRevision: 1 },
    columns: {
      msemr_practitioner_id: id({ index: 'IX_PractitionerRole_PractitionerId' }),
    },
  }),
  // The concept that says which role it is.
  table('msemr_practitionerrolecode', {
    pull: { place: 13, scopeRevision: 1 },
    columns: {
      msemr_practitionerrole_id: id({ index: 'IX_PractitionerRoleCode_PractitionerRoleId' }),
      msemr_code_id: id({ index: 'IX_PractitionerRoleCode_CodeId' }),
    },
  }),
  // A place where sessions are held; some belong to a learner.
  table('msemr_location', {
    pull: { place: 9, scopeRevision: 1 },
    heldWhileActive: true,
    columns: {
      msemr_description: text(),
      kvt_locationtype: text({ index: 'IX_Location_Type' }),
      kvt_addresstype: text({ index: 'IX_Location_AddressType' }),
      kvt_patient_id: id({ index: 'IX_Location_PatientId' }),
      msemr_addressline1: text(),
      msemr_addressline2: text(),
      msemr_addresscity: text(),
      msemr_addressstate: text(),
      msemr_addresspostalcode: text(),
      kvt_additionaldirections: text(),
    },
  }),
  // A payer or another organisation.
  table('account', {
    pull: { place: 39, scopeRevision: 1 },
    columns: {
      name: text(),
    },
  }),
  // The organisation itself, with the first day of its week.
  table('organization', {
    pull: { place: 40 },
    columns: {
      weekstartdaycode: text(),
    },
  }),
] as const;
