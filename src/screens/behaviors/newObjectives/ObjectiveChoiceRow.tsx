/*
 * Draws one kind of objective as a checkbox row that the user can tick for adding. The row holds
 * no state: it looks ticked if the behaviour has the objective already or if the user has selected
 * it, and a press sends the name to the parent, which changes the selection. An objective that
 * exists is ticked and disabled, so it can't be unticked here.
 */
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { CheckCircle } from '../../carePlan/CheckCircle';

interface ObjectiveChoiceRowProps {
  /** What the objective will be called. */
  readonly name: string;
  readonly sublabel?: string;
  readonly isAdded: boolean;
  /** Says in words that the behaviour has the objective already. */
  readonly tellsAdded: boolean;
  /**
   * Ticked by the user but not saved yet; isAdded is about what is stored.
   */
  readonly isSelected: boolean;
  readonly onToggle: (name: string) => void;
}

const ADDED_TEXT = 'Already added';

export const ObjectiveChoiceRow = memo(function ObjectiveChoiceRow(props: ObjectiveChoiceRowProps) {
  const { name, sublabel, isAdded, isSelected, onToggle } = props;
  const palette = usePalette();
  const isChecked = isAdded || isSelected;
  // Turns the name into an element id: "Reduce Rate" gives "objective-reduce-rate". Two rows with
  // the same name would share ids, so names must be unique on the screen.
  const baseId = `objective-${name.toLowerCase().replace(/\s+/g, '-')}`;
  const sublabelId = `${baseId}-description`;
  const addedId = `${baseId}-already-added`;
  // Being added always disables the row, but the words appear only if the parent asks for them.
  const addedText = isAdded && props.tellsAdded ? ADDED_TEXT : undefined;
  // The same extra texts are offered twice, as a spoken hint and as references to the elements
  // that show them. An id is listed only if its element is drawn, and with neither text both
  // properties are undefined instead of an empty string.
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={name}
      accessibilityHint={[sublabel, addedText].filter(Boolean).join(' ') || undefined}
      accessibilityState={{ checked: isChecked, disabled: isAdded }}
      aria-checked={isChecked}
      aria-describedby={[sublabel && sublabelId, addedText && addedId].filter(Boolean).join(' ') || undefined}
      disabled={isAdded}
      onPress={() => onToggle(name)}
      style={styles.row}
    >
      <View style={styles.texts}>
        <Text
          style={[typography.body, { color: isAdded ? palette.textTertiaryStronger : palette.textSecondary }]}
        >
          {name}
        </Text>
        {sublabel ? (
          <Text id={sublabelId} style={[typography.caption1, { color: palette.textTertiaryStronger }]}>
            {sublabel}
          </Text>
        ) : null}
      </View>
      {addedText ? (
        <Text
          id={addedId}
          numberOfLines={1}
          style={[typography.caption1, { color: palette.textTertiaryStronger }]}
        >
          {addedText}
        </Text>
      ) : null}
      <CheckCircle checked={isChecked} disabled={isAdded} theme={palette} />
    </Touchable>
  );
});

/**
 * The texts take the free width and may shrink, so a long description wraps and leaves the circle
 * its place.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 50,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
