import type { Migration } from './Migration';

/** The server serves these tables in a wider scope: what was pulled before is incomplete. */
export const m58ScopeRepull: Migration = {
  version: 58,
  repullIfNotOwed: {
    msemr_coverage: null,
    kvtemr_insuranceplan: null,
    account: null,
    kvt_insuranceplanbillingrequirement: null,
    msemr_careteam: null,
    msemr_careteamparticipant: null,
    msemr_practitionerrole: null,
    msemr_practitionerrolecode: null,
    contact: null,
    kvtemr_codesystem: null,
    kvtemr_codesystemconcept: null,
    msemr_codeableconcept: null,
    msemr_plandefinitiongoal: null,
    msemr_plandefinitiongoaltarget: null,
    msemr_location: null,
  },
};
