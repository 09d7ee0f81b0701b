// One choice out of the options of an ABC section. Whether pressing the chosen option again takes the choice back is the
// owner's decision.
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { spacing, type ThemePalette } from '../../../ground/theme/themeTokens';

/**
 * The id must be unique within a list: it is the React key, part of the test id and what selection
 * is compared by, so two options sharing one would both look chosen.
 */
export interface ChoiceOption {
  readonly id: string;
  readonly label: string;
}

/** What the cards and the chips both take. */
export interface OptionChoiceProps {
  readonly options: readonly ChoiceOption[];
  /**
   * Null, undefined or an id that isn't in the list leaves all options unmarked.
   */
  readonly selectedId: string | null | undefined;
  /**
   * Also called for the option that is already chosen.
   */
  readonly onSelect: (optionId: string) => void;
  readonly theme: ThemePalette;
  readonly testID?: string;
}

interface OptionChoicesProps extends OptionChoiceProps {
  /**
   * Gets the same isSelected as `children`, so box and content can't disagree about the selection.
   */
  readonly optionStyle: (option: ChoiceOption, isSelected: boolean) => StyleProp<ViewStyle>;
  readonly children: (option: ChoiceOption, isSelected: boolean) => ReactNode;
}

/**
 * Holds no choice itself: a press reports the id, and the mark moves once the owner passes a new
 * selectedId. The style function and the render function are what the cards and the chips differ
 * in.
 */
export function OptionChoices({
  options,
  selectedId,
  onSelect,
  testID,
  optionStyle,
  children,
}: OptionChoicesProps) {
  return (
    <View role="radiogroup" testID={testID} style={styles.options}>
      {options.map((option) => {
        const isSelected = option.id === selectedId;
        // The selection is told twice, as accessibilityState and as aria-selected; both have to
        // follow the same flag.
        return (
          <Touchable
            key={option.id}
            accessibilityRole="radio"
            accessibilityState={{ selected: isSelected }}
            aria-selected={isSelected}
            testID={`abc-option-${option.id}`}
            onPress={() => onSelect(option.id)}
            style={optionStyle(option, isSelected)}
          >
            {children(option, isSelected)}
          </Touchable>
        );
      })}
    </View>
  );
}

const styles = StyleSheet.create({
  options: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm },
});
