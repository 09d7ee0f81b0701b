import { ensureFieldDataParts } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Template fields choose the parts of the data that they show. */
export const m36FieldDataParts: Migration = {
  version: 36,
  run: ensureFieldDataParts,
  repull: { kvt_sectionfield: null },
};
