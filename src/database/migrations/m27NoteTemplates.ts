import { ensureNoteTemplates } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** The organisation's note templates are kept on the device. */
export const m27NoteTemplates: Migration = {
  version: 27,
  run: ensureNoteTemplates,
};
