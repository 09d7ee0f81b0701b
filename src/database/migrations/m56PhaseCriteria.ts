import { ensurePhaseCriteriaAndQueue } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Phase change rules gain comparison, basis and providers; phase changes can wait to be applied. */
export const m56PhaseCriteria: Migration = {
  version: 56,
  run: ensurePhaseCriteriaAndQueue,
  repullIfNotOwed: { kvt_phasechangecriteria: null },
};
