// The line of a form: a label, and at the right its value. Fields of every kind share it, as they stand below one another.
import { StyleSheet } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';

/**
 * For a field without a frame of its own: its focus ring stands clear of the text, and the text in line with what is
 * around it.
 */
export const RING_ROOM = { marginHorizontal: -6, paddingHorizontal: 6, borderRadius: 6 } as const;

export const fieldRowStyles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
    minHeight: 44,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  label: { ...typography.body, flexShrink: 1 },
  /** What opens under the line, below its value. */
  picker: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    paddingHorizontal: spacing.md,
    paddingBottom: spacing.sm,
  },
});
