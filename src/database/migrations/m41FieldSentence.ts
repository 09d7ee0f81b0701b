import { ensureFieldSentence, ensureSnapshotNarrative } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Template fields carry a sentence, signed notes their structured narrative. */
export const m41FieldSentence: Migration = {
  version: 41,
  run: async (connection) => {
    await ensureFieldSentence(connection);
    await ensureSnapshotNarrative(connection);
  },
  repullIfNotOwed: { kvt_sectionfield: null },
};
