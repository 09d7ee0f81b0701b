import type { Migration } from './Migration';

/** Fetches the people anew. */
export const m53ContactRepull: Migration = {
  version: 53,
  repullIfNotOwed: { contact: null },
};
