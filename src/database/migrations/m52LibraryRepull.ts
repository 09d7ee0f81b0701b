import type { Migration } from './Migration';

/** Fetches the code systems, the library and the locations. */
export const m52LibraryRepull: Migration = {
  version: 52,
  repullIfNotOwed: {
    kvtemr_codesystem: null,
    kvtemr_codesystemconcept: null,
    msemr_codeableconcept: null,
    msemr_plandefinitiongoal: null,
    msemr_plandefinitiongoaltarget: null,
    msemr_location: null,
  },
};
