// The codes by which the server names measures, phases, relationships and much else.

import { boolean, dateTime, id, integer, table, text } from './table';

export const CODE_SYSTEM_TABLES = [
  // A code system.
  table('kvtemr_codesystem', {
    pull: { place: 35, scopeRevision: 1 },
    push: { label: 'Reference data', tier: 0, after: [] },
    columns: {
      kvtemr_name: text(),
      kvtemr_version: text(),
      kvtemr_versionneeded: boolean(),
      kvtemr_publisher: text(),
      kvtemr_experimental: boolean(),
      kvtemr_url: text({ index: 'IX_CodeSystem_Url' }),
      kvtemr_title: text(),
      kvtemr_status: text(),
      kvtemr_date: dateTime(),
    },
  }),
  // A concept of a code system, with its parent concept.
  table('kvtemr_codesystemconcept', {
    pull: { place: 36, scopeRevision: 1 },
    push: { label: 'Reference data', tier: 1, after: ['kvtemr_codesystem', 'msemr_codeableconcept'] },
    columns: {
      kvtemr_display: text(),
      kvtemr_name: text(),
      kvtemr_code: text(),
      kvtemr_codesystem_id: id({ index: 'IX_CodeSystemConcept_CodeSystemId' }),
      kvtemr_parentcodesystemconcept_id: id({ index: 'IX_CodeSystemConcept_ParentId' }),
      kvtemr_parentcodesystemconcept_name: text(),
      kvt_codeableconcept_id: id({ index: 'IX_CodeSystemConcept_CodeableConceptId' }),
    },
  }),
  // A codeable concept: text, code and system URL.
  table('msemr_codeableconcept', {
    pull: { place: 14, scopeRevision: 1 },
    push: { label: 'Reference data', tier: 0, after: [] },
    columns: {
      msemr_text: text(),
      msemr_name: text(),
      msemr_code: text({ index: 'IX_CodeableConcept_Code' }),
      kvtemr_system: text({ index: 'IX_CodeableConcept_SystemUrl' }),
      msemr_type: text(),
      kvtemr_userselected: boolean(),
      kvt_sequence: integer({ since: 29 }),
    },
  }),
] as const;
