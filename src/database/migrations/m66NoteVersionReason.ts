import { ensureNoteVersionQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Waiting note versions say what they were signed for. */
export const m66NoteVersionReason: Migration = {
  version: 66,
  run: ensureNoteVersionQueue,
};
