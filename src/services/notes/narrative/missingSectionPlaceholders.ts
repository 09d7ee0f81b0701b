// What stands in the text field of a checklist item whose entries could not be filled in from the day's data.
import type { AutoPopulatedSection } from '../NdtAutoPopulationService';

export const MISSING_SECTION_PLACEHOLDERS: Readonly<Record<AutoPopulatedSection, string>> = {
  createdSkillTargets:
    'Could not load the targets added on the day of this session — check your connection and reopen this note. List targets.',
  createdBehaviors:
    'Could not load the behaviors added on the day of this session — check your connection and reopen this note. List behaviors.',
  carePlanUpdates:
    'Could not load care plan updates for the day of this session — check your connection and reopen this note. Describe updates and rationale.',
  observedTargets:
    'Could not load skill acquisition data for the day of this session — check your connection and reopen this note. Describe skill levels.',
  observedBehaviors:
    'Could not load behavior data for the day of this session — check your connection and reopen this note. Describe behavior levels.',
};
