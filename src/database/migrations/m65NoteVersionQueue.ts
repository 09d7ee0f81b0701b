import { ensureNoteVersionQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Signed note versions wait on the device until the server has them. */
export const m65NoteVersionQueue: Migration = {
  version: 65,
  run: ensureNoteVersionQueue,
};
