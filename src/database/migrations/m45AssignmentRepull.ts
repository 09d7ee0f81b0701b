import type { Migration } from './Migration';

/** Fetches the sessions anew. */
export const m45AssignmentRepull: Migration = {
  version: 45,
  repullIfNotOwed: { kvt_encounterassignment: null },
};
