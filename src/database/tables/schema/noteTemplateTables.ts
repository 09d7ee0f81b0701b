// The templates of session notes. Without them a note has its plain text box: a first load may end before they came.

import { boolean, dateTime, id, integer, sameAsId, table, text } from './table';

export const NOTE_TEMPLATE_TABLES = [
  // What a session note consists of.
  table('kvt_sessionnotetemplate', {
    since: 27,
    pull: { place: 45, canFollow: true },
    columns: {
      kvt_name: text(),
      kvt_templatecategory: text(),
      kvt_templatetype: text(),
      kvt_servicecode: text(),
      kvt_headerfields: text(),
      kvt_summaryinputs: text(),
      kvt_summarysequence: integer(),
      kvt_publishedon: dateTime(),
      kvt_issystem: boolean(),
      kvt_signaturerequirements: text({ since: 47 }),
      statuscode: text(),
    },
    lastColumns: {
      kvt_sessionnotetemplateid: sameAsId(),
    },
  }),
  // For which types of service a template is meant.
  table('kvt_templateservicetype', {
    since: 27,
    pull: { place: 46, canFollow: true },
    columns: {
      kvt_name: text(),
      kvt_template_id: id(),
      // The option's code, as the server sent it
      kvt_servicetype: text({ index: 'IX_TemplateServiceType_ServiceType' }),
      kvt_islocked: boolean(),
    },
  }),
  // A section of a template.
  table('kvt_section', {
    since: 27,
    pull: { place: 47, canFollow: true },
    columns: {
      kvt_name: text(),
      kvt_regardingtype: text(),
      kvt_regarding_id: id({ index: 'IX_Section_RegardingId' }),
      kvt_systemkey: text(),
      kvt_sequence: integer(),
      kvt_candelete: boolean(),
      kvt_canrename: boolean(),
      kvt_canreorder: boolean(),
      kvt_hidefieldlabelwhensinglefield: boolean(),
      kvt_sectionprompt: text({ since: 40 }),
    },
    lastColumns: {
      kvt_sectionid: sameAsId(),
    },
  }),
  // A field of a section, and which data it shows.
  table('kvt_sectionfield', {
    since: 27,
    pull: { place: 48, canFollow: true },
    columns: {
      kvt_section_id: id({ index: 'IX_SectionField_SectionId' }),
      kvt_name: text(),
      kvt_sectionfieldtype: text(),
      kvt_fieldoptions: text(),
      kvt_sequence: integer(),
      kvt_isrequired: boolean(),
      kvt_candelete: boolean(),
      kvt_canrename: boolean(),
      kvt_dataparts: text({ since: 36 }),
      kvt_fieldprompt: text({ since: 40 }),
      kvt_sentence: text({ since: 41 }),
      kvt_detailoptions: text({ since: 61 }),
    },
    lastColumns: {
      kvt_sectionfieldid: sameAsId(),
    },
  }),
  // The template for a procedure code, a payer or a service.
  table('kvt_templateassignment', {
    since: 31,
    pull: { place: 49, flag: 'enableTemplateAssignmentByPayerCode', optional: true, canFollow: true },
    columns: {
      kvt_name: text(),
      kvt_template_id: id(),
      kvt_payer_id: id(),
      kvt_procedurecode_id: id({ index: 'IX_TemplateAssignment_ProcedureCode' }),
      kvt_healthcareservice_id: id({ since: 62 }),
    },
  }),
] as const;
