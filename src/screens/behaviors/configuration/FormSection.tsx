/*
 * Puts a title, announced to screen readers as a level 2 heading, above a grouped card whose
 * separators are inset by `spacing.md`.
 */
import type { ReactNode } from 'react';
import { Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { commonStyles, spacing } from '../../../ground/theme/themeTokens';

interface FormSectionProps {
  readonly title: string;
  /**
   * May contain null: the measure settings pass it in place of each row that the form of measure
   * doesn't use.
   */
  readonly children?: ReactNode;
}

/** A titled card of a configuration form. */
export function FormSection({ title, children }: FormSectionProps) {
  const palette = usePalette();
  return (
    <>
      <Text
        accessibilityRole="header"
        aria-level={2}
        style={[commonStyles.sectionHeader, { color: palette.textSecondary }]}
      >
        {title}
      </Text>
      <GroupedList separatorInset={spacing.md}>{children}</GroupedList>
    </>
  );
}
