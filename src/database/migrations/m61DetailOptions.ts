import { ensureDetailOptions } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Template fields choose the details that they show. */
export const m61DetailOptions: Migration = {
  version: 61,
  run: ensureDetailOptions,
  repullIfNotOwed: { kvt_sectionfield: null },
};
