// The line of a form: a label, and at the right its value. Fields of every kind share it, as they stand below one another.
import { StyleSheet } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';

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
});
