// Lists comments on a target in a sheet.
import { StyleSheet, Text, View } from 'react-native';
import { BottomSheet } from '../../../components/modals/BottomSheet';
import { formatDate } from '../../../ground/dates/formatDates';
import { spacing, type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';

/**
 * The part of a comment that the sheet draws. `observationId` serves as the React key, so it must
 * be unique within the list.
 */
export interface SheetComment {
  readonly observationId: string;
  readonly noteText: string;
  readonly performerName?: string | null;
  readonly authorIsBcba?: boolean;
  readonly date?: string | null;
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

/**
 * Everything not named here (`visible`, `title`, `onClose`, `closeLabel`) goes on to the bottom
 * sheet as it is. The notes are drawn in the order in which they are given, so sorting is up to
 * the caller.
 */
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

/** Who wrote a comment, and when. */
function commentMetaLine({ performerName, authorIsBcba, date }: SheetComment): string {
  // Without a name there is no author part, and `authorIsBcba` then has no effect.
  const author = performerName && `${performerName}${authorIsBcba ? ' (BCBA)' : ''}`;
  // Drops the missing parts before joining, so no stray dot remains: name and date give "name ·
  // date", a date alone gives just the date, and neither gives an empty string.
  return [author, date && formatDate(date)].filter(Boolean).join(' · ');
}

const styles = StyleSheet.create({ note: { gap: spacing.xs, padding: spacing.smd, borderRadius: 12 } });
