import { ensureStepRules } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Phase change rules can count steps and restart prompting. */
export const m60StepRules: Migration = {
  version: 60,
  run: ensureStepRules,
  repullIfNotOwed: { kvt_phasechangecriteria: null, kvt_goallifecycleactivity: null },
};
