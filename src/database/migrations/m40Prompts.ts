import { ensurePrompts } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Template sections and fields carry prompts. */
export const m40Prompts: Migration = {
  version: 40,
  run: ensurePrompts,
  repullIfNotOwed: { kvt_section: null, kvt_sectionfield: null },
};
