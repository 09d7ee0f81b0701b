import type { Migration } from './Migration';

/** Fetches the care teams with the people and roles in them. */
export const m49CareTeamRepull: Migration = {
  version: 49,
  repullIfNotOwed: {
    msemr_careteam: null,
    msemr_careteamparticipant: null,
    msemr_practitionerrole: null,
    msemr_practitionerrolecode: null,
    contact: null,
  },
};
