import type { Migration } from './Migration';

/** Fetches coverages with their plans, payers and billing rules. */
export const m37CoverageRepull: Migration = {
  version: 37,
  repull: {
    msemr_coverage: 'msemr_subscriberid',
    kvtemr_insuranceplan: null,
    account: null,
    kvt_insuranceplanbillingrequirement: null,
  },
};
