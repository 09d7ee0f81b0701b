import { ensureParentEncounter } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Encounters of a series name their parent. */
export const m17ParentEncounter: Migration = {
  version: 17,
  run: ensureParentEncounter,
};
