// What somebody wrote for the session on this device before another device's note took its place: to be read, taken up
// again, or removed.
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { usePalette } from '../../../components/hooks/usePalette';
import { ask } from '../../../ground/platform/ask';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { dropReplacedNote, type ReplacedNote } from '../../../queries/notes/replacedNotes';
import { useShownNote } from '../model/NoteContext';
import { openEdit } from '../review/openSheet';
import { NoteCard } from './NoteCard';

export interface ReplacedNoteCardProps {
  readonly replaced: ReplacedNote;
  /**
   * Called once the text has been dropped, not when the question is cancelled.
   */
  readonly onRemoved: () => void;
}

/**
 * Offers two ways out: openEdit takes the text into the editing sheet, and remove drops it for
 * good after a question. Opening it drops nothing here.
 */
export function ReplacedNoteCard({ replaced, onRemoved }: ReplacedNoteCardProps) {
  // Kept whole, since openEdit takes the shown note with its state and not just the note.
  const shown = useShownNote();
  const palette = usePalette();
  const remove = async () => {
    const isSure = await ask(
      'Remove Your Text?',
      'It is on this device alone, and removing it can’t be undone.',
      [
        { text: 'Cancel', answer: false, style: 'cancel' },
        { text: 'Remove', answer: true, style: 'destructive' },
      ],
    );
    // Cancel answers false and leaves the text where it is.
    if (!isSure) return;
    // Awaited before onRemoved, so a caller that reads the replaced notes again finds this one
    // gone. If dropping fails, onRemoved isn't called and the card stays.
    await dropReplacedNote(replaced);
    onRemoved();
  };
  // The text can be selected and copied in any mode, but "Use My Text" appears in narrativeView
  // alone. In other modes "Remove" is the one button and takes the whole row.
  return (
    <NoteCard title="What You Wrote on This Device">
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        Another note was saved for this session in the meantime, and that one counts. Yours is kept here.
      </Text>
      <Text selectable style={[typography.subhead, { color: palette.text }]}>
        {replaced.text}
      </Text>
      <View style={styles.buttons}>
        {shown.state.mode === 'narrativeView' ? (
          <SmallButton
            label="Use My Text"
            style={styles.button}
            accessibilityHint="Opens your text, to be edited and saved as the session’s note"
            onPress={() => void openEdit(shown, replaced)}
          />
        ) : null}
        <SmallButton label="Remove" style={styles.button} onPress={() => void remove()} />
      </View>
    </NoteCard>
  );
}

/**
 * The buttons share a row of at least 280 plus the gap; in a narrower one the second wraps below.
 */
const styles = StyleSheet.create({
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
  button: { flex: 1, minWidth: 140 },
});
