/*
 * Shows the one free text of a note in a section that starts expanded, with the counts of that
 * text below the box. Typing hands the new text to note.edit, and both the box and the counts
 * render from the narrativeText of the note's state, so neither keeps a copy of its own.
 */
import { StyleSheet, View } from 'react-native';
import { ExpandableSection } from '../../../components/lists/ExpandableSection';
import { spacing } from '../../../ground/theme/themeTokens';
import { NoteTextBox } from '../controls/NoteTextBox';
import { TextCounts } from '../controls/TextCounts';
import { useShownNote } from '../model/NoteContext';

/** The note of a session without a template: one text. */
export function PlainNote() {
  // Throws when rendered without a NoteContext provider above it.
  const { note, state } = useShownNote();
  return (
    <ExpandableSection title="Session Notes" initiallyExpanded>
      <View style={styles.content}>
        <NoteTextBox
          value={state.narrativeText}
          onChangeText={(narrativeText) => note.edit({ narrativeText })}
          placeholder="Write your session notes here…"
          accessibilityLabel="Session notes"
          style={styles.text}
        />
        <TextCounts text={state.narrativeText} />
      </View>
    </ExpandableSection>
  );
}

const styles = StyleSheet.create({
  content: { paddingHorizontal: spacing.md, paddingBottom: spacing.md },
  text: { minHeight: 200 },
});
