// The profile fields that an organisation defines for its learners.

import { boolean, dateTime, float, id, integer, table, text } from './table';

export const CLIENT_FIELD_TABLES = [
  // A section of client profile fields.
  table('kvt_clientfieldsection', {
    pull: { place: 52, flag: 'enableClientProfileFields', optional: true, whole: true },
    columns: {
      kvt_name: text(),
      kvt_systemkey: text(),
      kvt_sortorder: integer(),
    },
  }),
  // A client profile field.
  table('kvt_clientfielddefinition', {
    pull: { place: 53, flag: 'enableClientProfileFields', optional: true, whole: true },
    columns: {
      kvt_section_id: id(),
      kvt_name: text(),
      kvt_systemkey: text(),
      kvt_description: text(),
      kvt_fieldtype: text(),
      kvt_notevisibility: text(),
      kvt_sortorder: integer(),
    },
  }),
  // A learner's value of a client profile field.
  table('kvt_clientfieldvalue', {
    pull: { place: 54, flag: 'enableClientProfileFields', optional: true, whole: true },
    columns: {
      kvt_patient_id: id({ index: 'IX_ClientFieldValue_PatientId' }),
      kvt_definition_id: id(),
      kvt_systemkey: text(),
      kvt_option_id: id(),
      kvt_valuetext: text(),
      kvt_valuenumber: float(),
      kvt_valuedate: dateTime(),
      kvt_valuebool: boolean(),
      kvt_displaytext: text(),
      kvt_items: text(),
    },
  }),
] as const;
