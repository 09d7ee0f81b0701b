import { ensureLearnerAndCoverage } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Learners gain gender and school, coverages the subscriber. */
export const m33LearnerAndCoverage: Migration = {
  version: 33,
  run: ensureLearnerAndCoverage,
  repull: { contact: 'gendercode', msemr_coverage: 'msemr_subscriberid' },
};
