/*
 * Connects the note's participants to an EntryList. The list hands back functions over the
 * entries, and these run on the note's current state, not on the rendered copy, so quick changes
 * in a row build on each other.
 */
import { participantPlaceholder } from '../../../services/notes/narrative/defaultParticipants';
import { useShownNote } from '../model/NoteContext';
import { toggleEntry } from '../model/techniques';
import { EntryList } from './EntryList';

/** Who took part in the session. */
export function ParticipantList() {
  const { note, state } = useShownNote();
  const { participants, templateType, isDirClient } = state;
  return (
    <EntryList
      entries={participants}
      onToggle={(id) => note.edit((current) => ({ participants: toggleEntry(current.participants, id) }))}
      change={(change, isEdit) => {
        // Ticking counts as an edit in any case; here an empty row that comes or goes passes false
        // and takes note.show instead.
        const apply = isEdit ? note.edit : note.show;
        apply((current) => ({ participants: change(current.participants) }));
      }}
      copy={{
        addLabel: 'Add participant',
        inputLabel: 'Participant name input',
        editorTestID: 'participant-name-editor',
        placeholder: participantPlaceholder(templateType, isDirClient),
      }}
    />
  );
}
