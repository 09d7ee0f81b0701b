// The rules by which a target moves on to its next phase.

import { float, id, integer, reference, table, text } from './table';

/**
 * Describes how phase change rules are stored, pulled and pushed, one entry per table. Only the
 * rules of a target go out: tier 13 puts them behind their target (tier 11) and the library
 * definitions (tier 2) that they refer to, while templates and their rules are only pulled. A
 * target's rule names the template rule in `kvt_phasechangecriteriadefinition_id`, holds a phase,
 * score and session count of its own, and is deleted with its target. Columns that a migration
 * added stand in `lastColumns`, so that new and migrated databases agree on the order; the two of
 * migration 60 go to the platform alone.
 */
export const PHASE_RULE_TABLES = [
  // A phase change rule of a target.
  table('kvt_phasechangecriteria', {
    pull: { place: 30 },
    push: { label: 'Goal settings', tier: 13, after: ['msemr_goal', 'msemr_plandefinitiongoal'] },
    partOf: { table: 'msemr_goal', column: 'kvt_target_id' },
    columns: {
      kvt_target_id: reference('msemr_goal', 'kvt_Target', { index: 'IX_PhaseChangeCriteria_TargetId' }),
      kvt_phasechangecriteriadefinition_id: id({
        index: 'IX_PhaseChangeCriteria_PhaseChangeCriteriaDefinitionId',
      }),
      kvt_phase_id: id({ index: 'IX_PhaseChangeCriteria_PhaseId' }),
      kvt_score: float(),
      kvt_consecutivesessions: integer(),
      kvt_changeto_id: id({ index: 'IX_PhaseChangeCriteria_ChangeToId' }),
      kvt_author_id: id({ index: 'IX_PhaseChangeCriteria_AuthorId' }),
    },
    lastColumns: {
      kvt_conditionname: text({ since: 2 }),
      kvt_plandefinitiongoal_id: id({ since: 56 }),
      kvt_comparison: integer({ since: 56 }),
      kvt_basis: integer({ since: 56 }),
      kvt_minimumproviders: integer({ since: 56 }),
      kvt_scoreused: integer({ since: 60, sent: 'toPlatform' }),
      kvt_promptreset: integer({ since: 60, sent: 'toPlatform' }),
    },
  }),
  // A rule of a phase change template.
  table('kvt_phasechangecriteriadefinition', {
    pull: { place: 31 },
    columns: {
      kvt_template_id: id({ index: 'IX_PhaseChangeCriteriaDefinition_TemplateId' }),
      kvt_phase_id: id({ index: 'IX_PhaseChangeCriteriaDefinition_PhaseId' }),
      kvt_score: float(),
      kvt_consecutivesessions: integer(),
      kvt_changeto_id: id({ index: 'IX_PhaseChangeCriteriaDefinition_ChangeToId' }),
    },
  }),
  // A phase change template for a form of measure.
  table('kvt_phasechangetemplate', {
    pull: { place: 32 },
    columns: {
      kvt_name: text(),
      kvt_formofmeasure_id: id({ index: 'IX_PhaseChangeTemplate_FormOfMeasureId' }),
      kvt_author_id: id({ index: 'IX_PhaseChangeTemplate_AuthorId' }),
    },
  }),
] as const;
