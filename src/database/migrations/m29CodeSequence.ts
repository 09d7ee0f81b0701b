import { ensureCodeSequenceAndValues } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Concepts have an order; trials and observations hold texts. */
export const m29CodeSequence: Migration = {
  version: 29,
  run: ensureCodeSequenceAndValues,
  repull: { msemr_codeableconcept: 'kvt_sequence' },
};
