// Stands beside figures of days that this device may not have all data of: they would pass for days on which nothing happened.
import { useCallback } from 'react';
import { StyleSheet, Text } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { readFirstSessionStart } from '../../queries/learners/learners';
import { missingHistoryNote, readHistoryBounds } from '../../services/sync/backfill/historyBounds';
import { useLoaded } from '../hooks/useLoaded';
import { usePalette } from '../hooks/usePalette';
import { useShownSync } from '../hooks/useShownSync';

interface MissingHistoryNoteProps {
  /** Null when the figures are of all time. */
  readonly firstDay: Date | null;
  /** Whom the figures are about. */
  readonly learnerId?: string;
}

export function MissingHistoryNote({ firstDay, learnerId }: MissingHistoryNoteProps) {
  const palette = usePalette();
  const load = useCallback(async () => (learnerId ? readFirstSessionStart(learnerId) : null), [learnerId]);
  const { value: start, isLoading } = useLoaded('MissingHistoryNote', load, learnerId !== undefined);
  const text = useMissingHistoryText(firstDay, start);
  // The text would change while somebody reads it.
  return text && !isLoading ? (
    <Text style={[styles.note, { color: palette.textSecondary }]}>{text}</Text>
  ) : null;
}

/** As `missingHistoryNote`, with what helps. */
export function useMissingHistoryText(firstDay: Date | null, start: Date | null): string | null {
  const note = useShownSync(() => missingHistoryNote(firstDay, start));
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
