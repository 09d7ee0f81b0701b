/*
 * Draws the care team as a row of pills that scrolls sideways, with the selected member filled in.
 * It keeps no choice of its own: a press hands the id to onSelect, and the highlight moves once
 * the owner passes that id back. An empty list leaves the title above an empty row.
 */
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';
import type { CareTeamMember } from '../../../queries/learners/careTeamMembers';

export interface ProviderPickerProps {
  readonly providers: readonly CareTeamMember[];
  /**
   * Null, or an id that isn't in the list, leaves all pills unfilled.
   */
  readonly selectedProviderId: string | null;
  readonly onSelect: (providerId: string) => void;
}

/** Chooses one member of the care team. */
export function ProviderPicker({ providers, selectedProviderId, onSelect }: ProviderPickerProps) {
  const palette = usePalette();
  return (
    <View style={styles.picker}>
      <Text style={[styles.title, { color: palette.textSecondary }]}>Provider</Text>
      <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.pills}>
        {providers.map(({ id, fullName }) => {
          // Drives the colours and the accessibility state together, so a screen reader announces
          // the same choice that is seen.
          const isSelected = id === selectedProviderId;
          // Also the border colour of a selected pill. The border stays one unit wide either way,
          // so selecting doesn't shift the row.
          const fill = isSelected ? palette.primaryFillStrong : palette.surface;
          return (
            <Touchable
              key={id}
              accessibilityRole="button"
              accessibilityLabel={`Provider ${fullName}`}
              accessibilityState={{ selected: isSelected }}
              onPress={() => onSelect(id)}
              style={[
                styles.pill,
                { backgroundColor: fill, borderColor: isSelected ? fill : palette.border },
              ]}
            >
              <Text
                numberOfLines={1}
                style={[typography.subhead, { color: isSelected ? lightTheme.surface : palette.text }]}
              >
                {fullName}
              </Text>
            </Touchable>
          );
        })}
      </ScrollView>
    </View>
  );
}

/**
 * A pill grows with its name up to 220; a longer name is cut off on its single line, while the
 * accessibility label still has it whole.
 */
const styles = StyleSheet.create({
  picker: { marginTop: spacing.sm },
  title: { ...typography.caption1, marginHorizontal: spacing.md, marginBottom: spacing.xs },
  pills: { gap: spacing.sm, paddingHorizontal: spacing.md },
  pill: {
    maxWidth: 220,
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderWidth: 1,
    borderRadius: borderRadius.round,
  },
});
