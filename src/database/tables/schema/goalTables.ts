// The goals and behaviors of a learner. The table that is called a goal holds their targets: see `targetTables`.

import { PLAN_INTENT_CODES } from '../../../config/optionSets';
import { dateTime, id, option, table, text } from './table';

export const GOAL_TABLES = [
  // A goal of a learner, or a behavior: its category tells.
  table('msemr_careplan', {
    pull: { place: 8 },
    push: { label: 'Care plan', tier: 4, after: ['msemr_plandefinitiongoal'] },
    columns: {
      msemr_title: text(),
      msemr_subjecttype: text(),
      msemr_planstatus: text(),
      msemr_patientidentifier_id: id({ index: 'IX_CarePlan_PatientId' }),
      msemr_planintent: option(PLAN_INTENT_CODES, { index: 'IX_CarePlan_PlanIntent' }),
      msemr_GroupIdentifier_id: id(),
      msemr_EpisodeOfCare_id: id({ index: 'IX_CarePlan_EpisodeOfCareId' }),
      msemr_planstartdate: dateTime(),
      msemr_planenddate: dateTime(),
      kvt_topography: text(),
      kvt_antecedentintervention: text(),
      kvt_consequentialintervention: text(),
      kvt_goaldefinition_id: id({ index: 'IX_CarePlan_GoalDefinitionId' }),
    },
  }),
  // The concept that says of which category a goal is.
  table('msemr_careplancategory', {
    pull: { place: 26 },
    push: { label: 'Care plan', tier: 13, after: ['msemr_careplan', 'msemr_codeableconcept'] },
    partOf: { table: 'msemr_careplan', column: 'msemr_careplan_id' },
    columns: {
      msemr_careplan_id: id({ index: 'IX_CarePlanCategory_CarePlanId' }),
      msemr_plancategoryidentifier_id: id({ index: 'IX_CarePlanCategory_CodeableConceptId' }),
    },
  }),
  // Puts a target under a goal.
  table('msemr_careplangoal', {
    pull: { place: 25 },
    push: { label: 'Care plan', tier: 13, after: ['msemr_careplan', 'msemr_goal'] },
    partOf: { table: 'msemr_goal', column: 'kvtemr_goal_id' },
    columns: {
      msemr_careplan_id: id({ index: 'IX_CarePlanGoal_CarePlanId' }),
      kvtemr_goal_id: id({ index: 'IX_CarePlanGoal_GoalId' }),
    },
  }),
] as const;
