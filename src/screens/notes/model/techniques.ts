// The intervention techniques that a note offers: those set up on the session's targets, and what the clinician added.
import type { ParticipantEntry } from '../../../services/notes/narrative/noteFormTypes';
import type { NoteState } from './NoteState';

type TechniqueState = Pick<
  NoteState,
  'techniques' | 'preselectedTechniqueIds' | 'selectedTechniqueIds' | 'addedTechniques'
>;

/** None while no target has one. */
export function offeredTechniques(state: TechniqueState): readonly ParticipantEntry[] {
  const { techniques, preselectedTechniqueIds, selectedTechniqueIds, addedTechniques } = state;
  // This holds back the added ones too: without a preselected id the list is empty, even if
  // addedTechniques has entries.
  if (preselectedTechniqueIds.length === 0) return [];
  // The set-up ones keep the order of techniques and take their tick from selectedTechniqueIds,
  // whereas an added entry carries its own checked flag.
  const setUp = techniques
    .filter(({ id }) => preselectedTechniqueIds.includes(id))
    .map(({ id, name }) => ({ id, name, checked: selectedTechniqueIds.includes(id) }));
  return [...setUp, ...addedTechniques];
}

/**
 * Returns just the one field that changes. Added entries are looked up first, so their ids never
 * get into selectedTechniqueIds from here.
 */
export function toggleTechnique(state: TechniqueState, id: string): Partial<NoteState> {
  const { selectedTechniqueIds, addedTechniques } = state;
  if (addedTechniques.some((technique) => technique.id === id)) {
    return { addedTechniques: toggleEntry(addedTechniques, id) };
  }
  const isSelected = selectedTechniqueIds.includes(id);
  return {
    selectedTechniqueIds: isSelected
      ? selectedTechniqueIds.filter((selected) => selected !== id)
      : [...selectedTechniqueIds, id],
  };
}

/**
 * The entry that flips is copied, not changed in place; an unknown id gives a new list of the same
 * entries.
 */
export const toggleEntry = (entries: readonly ParticipantEntry[], id: string): ParticipantEntry[] =>
  entries.map((entry) => (entry.id === id ? { ...entry, checked: !entry.checked } : entry));
