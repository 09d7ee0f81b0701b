// Stands beside figures of days that this device may not have all data of: they would pass for days on which nothing happened.
import { StyleSheet, Text } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { missingHistoryNote, readHistoryBounds } from '../../services/sync/backfill/historyBounds';
import { usePalette } from '../hooks/usePalette';
import { useShownSync } from '../hooks/useShownSync';

interface MissingHistoryNoteProps {
  /** Null when the figures are of all time. */
  readonly firstDay: Date | null;
}

export function MissingHistoryNote({ firstDay }: MissingHistoryNoteProps) {
  const palette = usePalette();
  const text = useMissingHistoryText(firstDay);
  return text ? <Text style={[styles.note, { color: palette.textSecondary }]}>{text}</Text> : null;
}

/** Null when nothing is missing from the day on. */
export function useMissingHistoryText(firstDay: Date | null): string | null {
  const note = useShownSync(() => missingHistoryNote(firstDay));
  const isComing = useShownSync(() => readHistoryBounds().downloading);
  const remedy = isComing
    ? 'They are still being downloaded.'
    : 'To have them here, use Settings → Sync Historical Data.';
  return note && `${note} ${remedy}`;
}

const styles = StyleSheet.create({
  note: {
    ...typography.caption1,
    textAlign: 'center',
    marginHorizontal: spacing.md,
    marginBottom: spacing.sm,
  },
});
