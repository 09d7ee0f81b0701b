// The people who treat a learner, and what they write to each other.

import { dateTime, id, table, text } from './table';

export const CARE_TEAM_TABLES = [
  // The care team of an episode of care.
  table('msemr_careteam', {
    pull: { place: 15, scopeRevision: 1 },
    push: { label: 'Care team', tier: 10, after: [] },
    columns: {
      msemr_episodeofcare_id: id({ index: 'IX_CareTeam_EpisodeOfCareId' }),
    },
  }),
  // A member of a care team for a period. The server spells the member's column so.
  table('msemr_careteamparticipant', {
    pull: { place: 16, scopeRevision: 1 },
    push: { label: 'Care team', tier: 13, after: ['msemr_careteam'] },
    partOf: { table: 'msemr_careteam', column: 'msemr_careteam_id' },
    columns: {
      msemr_careteam_id: id({ index: 'IX_CareTeamParticipant_CareTeamId' }),
      msemr_memberpractioner_id: id({ index: 'IX_CareTeamParticipant_PractitionerId' }),
      kvtemr_memberpractitionerrole_id: id({ index: 'IX_CareTeamParticipant_PractitionerRoleId' }),
      msemr_periodstart: dateTime({ index: 'IX_CareTeamParticipant_PeriodStart' }),
      msemr_periodend: dateTime({ index: 'IX_CareTeamParticipant_PeriodEnd' }),
    },
  }),
  // A note of the care team about a learner. Its text is the annotation with the same id.
  table('kvt_careteamnote', {
    pull: { place: 51, flag: 'enableCareTeamNoteComposer', optional: true },
    columns: {
      kvt_patient_id: id(),
      kvt_authorcontact_id: id(),
      kvt_title: text(),
    },
  }),
  // A text about any record.
  table('annotation', {
    pull: { place: 50, optional: true, losesRows: true },
    columns: {
      objectid_id: id({ index: 'IX_Annotation_ObjectId' }),
      notetext: text(),
      createdby_id: id(),
    },
  }),
] as const;
