// The targets of a learner with their settings and the phases that they went through.

import { LIFECYCLE_STATUS_OPTIONS } from '../../../config/optionSets';
import { boolean, dateTime, float, id, integer, option, reference, table, text } from './table';

/**
 * Describes a target, its settings and its history of phases, which are pulled and pushed as
 * separate rows. The target goes out at tier 11, after its care team and library definition;
 * settings and changes follow at 13, since they name it, and are deleted with it. The phase is
 * held twice, in the target and in each change, so both columns need the same `sentFor`: a stored
 * baseline goes out as Accepted, and a key there must be in lower case. Columns in
 * `strandedConfig` are those where a full pull shows what the server lacks. `kvt_stepstaught` goes
 * only to the platform.
 */
export const TARGET_TABLES = [
  // A target, with the phase in which it stands.
  table('msemr_goal', {
    pull: { place: 17 },
    push: { label: 'Goal', tier: 11, after: ['msemr_careteam', 'msemr_plandefinitiongoal'] },
    columns: {
      msemr_name: text(),
      kvt_discriminativestimulus: text(),
      msemr_goaldescription_id: id(),
      kvtemr_descriptiontype: text(),
      kvt_instructions: text(),
      kvt_requiredmaterial: text(),
      kvt_baselinetrialscount: integer(),
      kvt_minimumtrials: integer(),
      kvt_expectedtrials: integer(),
      msemr_goalpriority_id: id({ index: 'IX_Goal_GoalPriorityId' }),
      msemr_goalpriority_name: text(),
      kvtemr_lifecyclestatus: option(LIFECYCLE_STATUS_OPTIONS, { sentFor: { baseline: 'Accepted' } }),
      kvtemr_achievementstatus_id: id({ index: 'IX_Goal_AchievementStatus' }),
      kvt_careteam_id: id({ index: 'IX_Goal_CareTeamId' }),
      kvt_targetmasterydate: dateTime(),
      kvt_Instantiatescanonical_id: id({ index: 'IX_Goal_InstantiatesCanonical' }),
      kvt_activeprompt_id: id({ index: 'IX_Goal_ActivePromptId' }),
    },
    strandedConfig: [
      'kvt_minimumtrials',
      'kvt_expectedtrials',
      'kvt_discriminativestimulus',
      'kvt_instructions',
      'kvt_requiredmaterial',
      'kvt_targetmasterydate',
      'msemr_goalpriority_name',
    ],
  }),
  // One setting of a target: its form of measure, a step, its prompting.
  table('kvtemr_goaltarget', {
    pull: { place: 18 },
    push: { label: 'Goal settings', tier: 13, after: ['msemr_goal'] },
    partOf: { table: 'msemr_goal', column: 'kvtemr_goalid_id' },
    columns: {
      kvtemr_name: text(),
      kvtemr_detailtext: text(),
      kvtemr_detailinteger: integer(),
      kvtemr_detailboolean: boolean(),
      kvtemr_detailrangehigh: float(),
      kvtemr_detailrangelow: float(),
      kvtemr_detailquantity: float(),
      kvtemr_detailcode_id: id({ index: 'IX_CarePlanGoalTarget_DetailCodeId' }),
      kvtemr_detailtype: text(),
      kvtemr_goalid_id: id({ index: 'IX_CarePlanGoalTarget_GoalId' }),
      kvtemr_goalid_name: text(),
      kvtemr_goalid_logical_name: text(),
      kvtemr_measure_id: id({ index: 'IX_CarePlanGoalTarget_MeasureId' }),
      kvtemr_measure_name: text(),
      kvtemr_measure_logical_name: text(),
      kvtemr_duetype: text(),
      kvtemr_dueduration: integer(),
      kvt_sequence: integer(),
    },
    strandedConfig: ['kvtemr_detailinteger', 'kvtemr_detailtext'],
  }),
  // A target's change of phase, or of the steps that are taught when `kvt_stepstaught` is set.
  table('kvt_goallifecycleactivity', {
    pull: { place: 28 },
    push: { label: 'Goal status change', tier: 13, after: ['msemr_goal'] },
    partOf: { table: 'msemr_goal', column: 'kvt_goal_id' },
    columns: {
      kvt_goal_id: reference('msemr_goal', 'kvt_Goal', { index: 'IX_GoalLifecycleActivity_GoalId' }),
      kvt_phasechangecriteria_id: id({ index: 'IX_GoalLifecycleActivity_PhaseChangeCriteriaId' }),
      kvt_changedby_id: reference('contact', 'kvt_ChangedBy', {
        index: 'IX_GoalLifecycleActivity_ChangedBy',
      }),
      kvt_changedon: dateTime({ index: 'IX_GoalLifecycleActivity_ChangedOn' }),
      kvt_lifecyclestatus: option(LIFECYCLE_STATUS_OPTIONS, {
        index: 'IX_GoalLifecycleActivity_LifecycleStatus',
        sentFor: { baseline: 'Accepted' },
      }),
      kvt_achievementstatus_id: id({ index: 'IX_GoalLifecycleActivity_AchievementStatus' }),
    },
    lastColumns: {
      kvt_stepstaught: integer({ since: 60, sent: 'toPlatform' }),
    },
  }),
] as const;
