import type { Migration } from './Migration';

/** Fetches the authorizations, and the care-team notes where nothing owes them yet. */
export const m64AuthorizationRepull: Migration = {
  version: 64,
  repullIfNotOwed: { kvtemr_authorization: null, kvt_careteamnote: null },
};
