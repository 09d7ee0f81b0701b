// Lists comments on a target in a sheet.
import { StyleSheet, Text, View } from 'react-native';
import { BottomSheet } from '../../../components/modals/BottomSheet';
import { spacing, type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { type AuthoredComment, commentMetaLine } from './commentMetaLine';

export interface SheetComment extends AuthoredComment {
  readonly observationId: string;
  readonly noteText: string;
}

export interface TargetNotesSheetProps {
  readonly visible: boolean;
  readonly title: string;
  readonly intro?: string;
  readonly notes: readonly SheetComment[];
  readonly onClose: () => void;
  readonly closeLabel?: string;
  readonly theme: ThemePalette;
}

const TINT_ALPHA = 0.08;

export function TargetNotesSheet({ intro, notes, theme, ...sheet }: TargetNotesSheetProps) {
  const secondary = [typography.footnote, { color: theme.textSecondary }];
  return (
    <BottomSheet {...sheet} theme={theme} closeTestID="target-notes-close">
      {intro ? <Text style={secondary}>{intro}</Text> : null}
      {notes.map((note) => (
        <View
          key={note.observationId}
          style={[styles.note, { backgroundColor: withAlpha(theme.primary, TINT_ALPHA) }]}
        >
          <Text style={secondary}>{commentMetaLine(note)}</Text>
          <Text selectable style={[typography.subhead, { color: theme.text }]}>
            {note.noteText}
          </Text>
        </View>
      ))}
    </BottomSheet>
  );
}

const styles = StyleSheet.create({ note: { gap: spacing.xs, padding: spacing.smd, borderRadius: 12 } });
