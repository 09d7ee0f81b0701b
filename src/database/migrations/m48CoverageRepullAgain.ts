import type { Migration } from './Migration';

/** Coverages and what belongs to them are fetched once more where nothing owes them yet. */
export const m48CoverageRepullAgain: Migration = {
  version: 48,
  repullIfNotOwed: {
    msemr_coverage: 'msemr_subscriberid',
    kvtemr_insuranceplan: null,
    account: null,
    kvt_insuranceplanbillingrequirement: null,
  },
};
