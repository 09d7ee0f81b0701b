import type { Migration } from './Migration';

/** Fetches the texts of the care-team notes. */
export const m35AnnotationRepull: Migration = {
  version: 35,
  repull: { annotation: null },
};
