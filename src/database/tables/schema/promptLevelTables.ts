// How much help a learner gets with a target.

import { boolean, dateTime, id, integer, reference, table, text } from './table';

/**
 * Describes prompt levels in the library, those of a target, and the changes between them, all of
 * which are pulled and pushed. The tiers follow the references: a library level goes out at 10,
 * the target itself at 11, its levels at 12 and a change of level at 13, so a target made offline
 * with a new level reaches the server in an order in which each row finds what it names. Levels
 * and changes are deleted with the target in `kvt_target_id`; a shared level names no target and
 * so isn't part of one.
 */
export const PROMPT_LEVEL_TABLES = [
  // A prompt level; a row without `kvt_target_id` is shared by all targets.
  table('kvt_promptlevel', {
    pull: { place: 23 },
    push: {
      label: 'Prompt level',
      tier: 12,
      after: ['msemr_goal', 'kvt_promptleveldefinition', 'kvt_observationresponse'],
    },
    partOf: { table: 'msemr_goal', column: 'kvt_target_id' },
    columns: {
      kvt_name: text(),
      kvt_description: text(),
      kvt_scoreascorrect: boolean(),
      kvt_sequence: integer(),
      kvt_target_id: id({ index: 'IX_PromptLevel_TargetId' }),
      kvt_response_id: id({ index: 'IX_PromptLevel_ResponseId' }),
      kvt_targetdefinition_id: id({ index: 'IX_PromptLevel_TargetDefinitionId' }),
    },
  }),
  // A library prompt level.
  table('kvt_promptleveldefinition', {
    pull: { place: 22 },
    push: { label: 'Prompt level', tier: 10, after: [] },
    columns: {
      kvt_author_id: id({ index: 'IX_PromptLevelDefinition_AuthorId' }),
      kvt_derivesfrom_id: id({ index: 'IX_PromptLevelDefinition_DerivesFromId' }),
      kvt_name: text(),
      kvt_description: text(),
      kvt_scoreascorrect: boolean(),
    },
  }),
  // A change of a target's prompt level.
  table('kvt_promptlifecycleactivity', {
    pull: { place: 29 },
    push: { label: 'Prompt level', tier: 13, after: ['kvt_promptlevel', 'msemr_goal'] },
    partOf: { table: 'msemr_goal', column: 'kvt_target_id' },
    columns: {
      kvt_target_id: reference('msemr_goal', 'kvt_Target', { index: 'IX_PromptLifecycleActivity_TargetId' }),
      kvt_promptlevel_id: id({ index: 'IX_PromptLifecycleActivity_PromptLevelId' }),
      kvt_changedby_id: id({ index: 'IX_PromptLifecycleActivity_ChangedBy' }),
      kvt_changedon: dateTime(),
    },
  }),
] as const;
