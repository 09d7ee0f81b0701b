// A titled card of rows with hairlines between them.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { GroupedList } from '../../components/lists/GroupedList';
import { spacing, typography } from '../../ground/theme/themeTokens';

export interface SettingsCardProps {
  /** In capital letters. */
  readonly title?: string;
  /**
   * Set when the rows are choices of which one holds. The title then also names the group to
   * screen readers.
   */
  readonly role?: 'radiogroup';
  readonly children: ReactNode;
}

/**
 * The title is always drawn as a header when there is one, but becomes the outer view's label only
 * together with a role. A card without a role gets no label, and one without a title is just the
 * list.
 */
export function SettingsCard({ title, role, children }: SettingsCardProps) {
  const palette = usePalette();
  return (
    <View role={role} accessibilityLabel={role && title}>
      {title ? (
        <Text accessibilityRole="header" style={[styles.title, { color: palette.textSecondary }]}>
          {title}
        </Text>
      ) : null}
      <GroupedList separatorInset={spacing.md}>{children}</GroupedList>
    </View>
  );
}

const styles = StyleSheet.create({
  title: { ...typography.footnote, paddingHorizontal: spacing.lg, paddingTop: spacing.md },
});
