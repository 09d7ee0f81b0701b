/*
 * Draws the options of a single choice as small filled pills, as wide as their labels. Like the
 * cards it supplies just looks to OptionChoices, which lays the pills out in wrapping rows and
 * reports presses by option id.
 */
import { type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { type ChoiceOption, type OptionChoiceProps, OptionChoices } from './OptionChoices';

/** Options as chips, for lists of short labels. */
export function OptionChipRow(props: OptionChoiceProps) {
  const { theme } = props;
  // The look depends on the selection alone. Fill and label colour change together: the strong
  // fill needs the white label that is set below.
  const chipStyle = (_option: ChoiceOption, isSelected: boolean): StyleProp<ViewStyle> => [
    styles.chip,
    { backgroundColor: isSelected ? theme.primaryFillStrong : theme.controlFill },
  ];
  return (
    <OptionChoices {...props} optionStyle={chipStyle}>
      {({ label }, isSelected) => (
        <Text style={[typography.subhead, isSelected ? styles.selectedLabel : { color: theme.text }]}>
          {label}
        </Text>
      )}
    </OptionChoices>
  );
}

const styles = StyleSheet.create({
  chip: { paddingHorizontal: spacing.smd, paddingVertical: 5, borderRadius: 16 },
  selectedLabel: { color: '#FFFFFF', fontWeight: '600' },
});
