/*
 * Shows the top row of the feedback sheet: its title, the choice of a feedback type and a button
 * to close it. It keeps no state of its own. The selected value comes in from the sheet, a press
 * hands the new one back through onSelect, and the row changes once the draft has. The choices
 * come from FEEDBACK_TYPES, the same list in which the sheet finds the placeholder and the type to
 * send.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { FEEDBACK_TYPES, type FeedbackTypeValue } from './feedbackTypes';

export interface FeedbackSheetHeaderProps {
  /**
   * Null matches none of the choices, so nothing looks selected until the user decides, and the
   * sheet refuses to send until then.
   */
  readonly selected: FeedbackTypeValue | null;
  readonly onSelect: (type: FeedbackTypeValue) => void;
  readonly onClose: () => void;
}

export function FeedbackSheetHeader({ selected, onSelect, onClose }: FeedbackSheetHeaderProps) {
  const palette = usePalette();
  return (
    <View style={styles.header}>
      <Text accessibilityRole="header" numberOfLines={1} style={[styles.title, { color: palette.text }]}>
        Share Feedback
      </Text>
      <View
        testID="feedback-type-group"
        accessibilityRole="radiogroup"
        accessibilityLabel="Feedback type, required"
        style={styles.types}
      >
        {FEEDBACK_TYPES.map(({ value, icon, label, title }) => {
          // Decides colours, weight, border and background together with the state given to screen
          // readers, so what is seen and what is read out can't drift apart.
          const isSelected = value === selected;
          const color = isSelected ? palette.primaryTextStrong : palette.textSecondary;
          return (
            <Touchable
              key={value}
              testID={`feedback-type-${value}`}
              accessibilityRole="radio"
              accessibilityLabel={label}
              accessibilityHint="Feedback type, required"
              accessibilityState={{ selected: isSelected }}
              onPress={() => onSelect(value)}
              style={[
                styles.type,
                { borderColor: isSelected ? palette.primary : palette.separator },
                isSelected && { backgroundColor: palette.surfaceHighlight },
              ]}
            >
              <Icon name={icon} size={24} color={color} />
              <Text style={[typography.caption1, { color, fontWeight: isSelected ? '600' : '400' }]}>
                {title}
              </Text>
            </Touchable>
          );
        })}
      </View>
      <Touchable accessibilityRole="button" accessibilityLabel="Close" onPress={onClose} style={styles.close}>
        <Icon name="close" size={24} color={palette.textSecondary} />
      </Touchable>
    </View>
  );
}

/**
 * The title takes the free width and is cut to one line, so the types and the close button keep
 * their place on a narrow screen. Both are at least 44 high, which leaves enough room for a
 * finger.
 */
const styles = StyleSheet.create({
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, padding: spacing.md },
  title: { ...typography.title3, flex: 1 },
  types: { flexDirection: 'row', gap: spacing.sm },
  type: {
    minWidth: 56,
    minHeight: 44,
    paddingHorizontal: spacing.sm,
    paddingVertical: 4,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
    alignItems: 'center',
  },
  close: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
