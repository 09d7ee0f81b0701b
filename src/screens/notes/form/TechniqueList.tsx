/*
 * Shows the techniques offered for the note's state as an EntryList. Ticking works on the whole
 * state, whereas adding and renaming touch addedTechniques alone, so a change never reaches
 * offered entries that come from elsewhere.
 */
import { useShownNote } from '../model/NoteContext';
import { offeredTechniques, toggleTechnique } from '../model/techniques';
import { EntryList } from './EntryList';

const COPY = {
  addLabel: 'Add technique',
  inputLabel: 'Technique name input',
  editorTestID: 'technique-name-editor',
  placeholder: 'Technique name',
} as const;

/** The intervention techniques of the session; nothing while none is offered. */
export function TechniqueList() {
  const { note, state } = useShownNote();
  const offered = offeredTechniques(state);
  if (offered.length === 0) return null;
  return (
    <EntryList
      entries={offered}
      onToggle={(id) => note.edit((current) => toggleTechnique(current, id))}
      change={(change, isEdit) => {
        // Only an empty row coming or going arrives with isEdit false.
        const apply = isEdit ? note.edit : note.show;
        apply((current) => ({ addedTechniques: change(current.addedTechniques) }));
      }}
      copy={COPY}
    />
  );
}
