// What the note can print of the session as it stands in the form.
import type { CategorizedInsight } from '../../../services/notes/insights/CategorizedInsight';
import { buildSessionDataSentences } from '../../../services/notes/narrative/buildSessionDataSentences';
import type { SessionDataSentences } from '../../../services/notes/narrative/sessionDataSentences';
import type { NoteState } from './NoteState';

export interface CollectedData {
  readonly insights: readonly CategorizedInsight[];
  /** How many skill targets the session lists. */
  readonly skillTargetCount: number;
}

type DataState = Pick<
  NoteState,
  | 'templateType'
  | 'participants'
  | 'checklistItems'
  | 'additionalActivities'
  | 'techniques'
  | 'selectedTechniqueIds'
  | 'addedTechniques'
>;

/**
 * Only includedComments has a default, so a caller that leaves it out passes an empty list on.
 */
export function sessionDataItems(
  state: DataState,
  collected: CollectedData,
  includedComments: readonly string[] = [],
): SessionDataSentences {
  const { techniques, addedTechniques, selectedTechniqueIds } = state;
  // An added technique counts only while it is checked and its name holds more than whitespace; a
  // blank row gives no id.
  const added = addedTechniques.filter(({ checked, name }) => checked && name.trim());
  // The keys after the two spreads replace those of the state, so their order matters. With
  // selected ids ['a'] and a checked, named addition 'x', the ids become ['a', 'x'], while
  // techniques takes in every added entry, checked or not.
  return buildSessionDataSentences({
    ...state,
    ...collected,
    includedComments,
    techniques: [...techniques, ...addedTechniques],
    selectedTechniqueIds: [...selectedTechniqueIds, ...added.map(({ id }) => id)],
  });
}
