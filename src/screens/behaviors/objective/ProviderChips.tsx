// Narrows a history to the data points of chosen people.
import { ScrollView, StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import type { MultiSelectChips } from '../../../components/hooks/useMultiSelectChips';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

/**
 * The caller holds the choice, because it needs it to narrow the entries; the chips only show and
 * change it.
 */
interface ProviderChipsProps {
  /**
   * Has to be free of duplicates, as each name is also the key of its chip.
   */
  readonly names: readonly string[];
  readonly chips: MultiSelectChips<string>;
}

/**
 * "All" is no choice of its own but the state of having none: it is active while the set is empty,
 * and pressing it clears the set. Taking back the last chosen name therefore makes it active
 * again.
 */
export function ProviderChips({ names, chips }: ProviderChipsProps) {
  const { selected, toggle, clear } = chips;
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.row}>
      <Chip label="All" spokenLabel="Show all providers" isActive={selected.size === 0} onPress={clear} />
      {names.map((name) => (
        <Chip key={name} label={name} isCheckbox isActive={selected.has(name)} onPress={() => toggle(name)} />
      ))}
    </ScrollView>
  );
}

interface ChipProps {
  readonly label: string;
  /**
   * Read out in place of the label, which is used when this is left out.
   */
  readonly spokenLabel?: string;
  readonly isCheckbox?: boolean;
  readonly isActive: boolean;
  readonly onPress: () => void;
}

/**
 * A name can be combined with others and is announced as a checkbox, while "All" is a button that
 * is selected or not. aria-checked stays undefined for the button, so it claims no checked state.
 * The chip is 28 high, and a hitSlop of 8 above and below makes 44 to press.
 */
function Chip({ label, spokenLabel = label, isCheckbox = false, isActive, onPress }: ChipProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole={isCheckbox ? 'checkbox' : 'button'}
      accessibilityLabel={spokenLabel}
      accessibilityState={isCheckbox ? { checked: isActive } : { selected: isActive }}
      aria-checked={isCheckbox ? isActive : undefined}
      hitSlop={8}
      onPress={onPress}
      style={[styles.chip, { backgroundColor: isActive ? palette.primaryFillStrong : palette.controlFill }]}
    >
      <Text style={[styles.label, { color: isActive ? palette.surface : palette.textSecondary }]}>
        {label}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  chip: {
    height: 28,
    justifyContent: 'center',
    paddingHorizontal: spacing.smd,
    borderRadius: borderRadius.round,
  },
  label: { ...typography.caption1, fontWeight: '600' },
});
