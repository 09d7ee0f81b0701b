// The organisation's library, from which goals and targets are made.

import { boolean, dateTime, id, integer, table, text } from './table';

/**
 * Describes library definitions and their detail rows, which are both pulled and pushed. A
 * definition goes out at tier 2, after the concepts it refers to, and its details follow at tier 3
 * because `kvtemr_goalid_id` names the definition; both are ahead of the targets at tier 11, which
 * may refer to a definition made on the same device. Both pushes carry the same label, so the user
 * reads them as one kind of change. `statuscode` is plain text without an option set here, unlike
 * the one of a session, though it too is marked as sent by its code.
 */
export const TARGET_LIBRARY_TABLES = [
  // A library goal or target definition.
  table('msemr_plandefinitiongoal', {
    pull: { place: 33, scopeRevision: 1 },
    push: { label: 'Goal template', tier: 2, after: ['msemr_codeableconcept'] },
    columns: {
      msemr_name: text(),
      kvt_instructions: text(),
      kvt_requiredmaterial: text(),
      kvt_minimumtrials: integer(),
      kvt_expectedtrials: integer(),
      kvt_discriminativestimulus: text(),
      kvt_sequence: integer(),
      kvt_author_id: id({ index: 'IX_PlanDefinitionGoal_AuthorId' }),
      kvt_derivesfrom_id: id({ index: 'IX_PlanDefinitionGoal_DerivesFromId' }),
      kvt_careplandefinitionconcept_id: id({
        index: 'IX_PlanDefinitionGoal_CarePlanDefinitionCodeableConceptId',
      }),
      kvt_promptingprocedure: text(),
      statuscode: text({ index: 'IX_PlanDefinitionGoal_Status', sentAsCode: true }),
    },
  }),
  // A detail row of a library definition.
  table('msemr_plandefinitiongoaltarget', {
    pull: { place: 34, scopeRevision: 1 },
    push: { label: 'Goal template', tier: 3, after: ['msemr_plandefinitiongoal'] },
    columns: {
      kvtemr_name: text(),
      kvtemr_detailtype: text(),
      kvtemr_detailtext: text(),
      kvtemr_detailinteger: integer(),
      kvtemr_detailboolean: boolean(),
      kvt_detailcode_id: id({ index: 'IX_PlanDefinitionGoalTarget_DetailCodeId' }),
      kvtemr_goalid_id: id({ index: 'IX_PlanDefinitionGoalTarget_GoalDefinitionId' }),
      msemr_goalmeasure_id: id({ index: 'IX_PlanDefinitionGoalTarget_MeasureId' }),
      kvtemr_duetype: text(),
      msemr_duration: integer(),
      kvtemr_duedate: dateTime(),
      kvt_sequence: integer(),
    },
  }),
] as const;
