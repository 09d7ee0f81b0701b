/*
 * Draws the options of a single choice as bordered cards with their label inside. OptionChoices
 * does the listing, the pressing and the marking for screen readers; this component hands it a
 * style function and a label renderer and keeps no state.
 */
import { type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { isOtherOption } from '../../../services/observations/abcMeasureRules';
import { type ChoiceOption, type OptionChoiceProps, OptionChoices } from './OptionChoices';

/**
 * An alpha as a fraction of 255: 20 / 255 is about 0.08, a faint tint that leaves the label
 * readable in its usual colour.
 */
const SELECTED_FILL_ALPHA = 0x14 / 0xff;

/** Options as cards, two to a row. */
export function OptionCardGrid(props: OptionChoiceProps) {
  const { theme } = props;
  // Later entries win, so the selected colours must stay last. They change no width or line style,
  // which is why a selected "other" card keeps its dashed border.
  const cardStyle = (option: ChoiceOption, isSelected: boolean): StyleProp<ViewStyle> => [
    styles.card,
    { backgroundColor: theme.surface, borderColor: theme.separator },
    isOtherOption(option.label) && styles.otherCard,
    isSelected && {
      borderColor: theme.primary,
      backgroundColor: withAlpha(theme.primary, SELECTED_FILL_ALPHA),
    },
  ];
  return (
    <OptionChoices {...props} optionStyle={cardStyle}>
      {({ label }) => <Text style={[typography.subhead, { color: theme.text }]}>{label}</Text>}
    </OptionChoices>
  );
}

/**
 * Two cards of 47% and the gap fit in a row and a third does not. Growing then fills the row, so a
 * card left alone at the end takes its full width.
 */
const styles = StyleSheet.create({
  card: {
    flexGrow: 1,
    flexBasis: '47%',
    minHeight: 48,
    justifyContent: 'center',
    paddingHorizontal: spacing.smd,
    paddingVertical: spacing.sm,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 12,
  },
  otherCard: { borderWidth: 1, borderStyle: 'dashed' },
});
