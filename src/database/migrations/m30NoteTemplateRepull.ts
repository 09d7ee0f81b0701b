import type { Migration } from './Migration';

/** Fetches the note templates for the tables that stand ready for them. */
export const m30NoteTemplateRepull: Migration = {
  version: 30,
  repull: {
    kvt_sessionnotetemplate: null,
    kvt_templateservicetype: null,
    kvt_section: null,
    kvt_sectionfield: null,
  },
};
