// The search row of the side panes.
import { type StyleProp, StyleSheet, TextInput, View, type ViewStyle } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { FRAMES_FIELD } from '../../components/fields/SearchField';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { spacing, tapTarget } from '../../ground/theme/themeTokens';

/**
 * Draws a search input with a magnifier before it and a clear button after it. It keeps no text of
 * its own: typing and clearing both go out through onChangeText, and the input changes once the
 * caller passes the new value back. While disabled it can't be edited and has no clear button.
 */
export interface LearnerSearchFieldProps {
  readonly value: string;
  readonly onChangeText: (text: string) => void;
  readonly placeholder: string;
  readonly accessibilityLabel: string;
  readonly isDisabled?: boolean;
  /**
   * Comes last in the row's style array, so it overrides the row's own height, margins and fill.
   */
  readonly style?: StyleProp<ViewStyle>;
}

export function LearnerSearchField(props: LearnerSearchFieldProps) {
  const { value, onChangeText, isDisabled = false } = props;
  const palette = usePalette();
  // The clear button hangs on a ternary that ends in null. With a bare && an empty value would
  // leave '' as a child of the View, and React Native wants strings inside a Text.
  return (
    <View dataSet={FRAMES_FIELD} style={[styles.row, { backgroundColor: palette.controlFill }, props.style]}>
      <Icon name="search" size={13} color={palette.textTertiaryStronger} />
      <TextInput
        value={value}
        onChangeText={onChangeText}
        editable={!isDisabled}
        placeholder={props.placeholder}
        placeholderTextColor={palette.textTertiaryStronger}
        role="searchbox"
        accessibilityLabel={props.accessibilityLabel}
        aria-disabled={isDisabled}
        autoCorrect={false}
        autoCapitalize="none"
        style={[styles.input, { color: palette.text }]}
      />
      {value && !isDisabled ? (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Clear search"
          hitSlop={7}
          onPress={() => onChangeText('')}
          style={tapTarget}
        >
          <Icon name="close-circle" size={14} color={palette.textTertiary} />
        </Touchable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    height: 32,
    paddingHorizontal: 10,
    marginHorizontal: spacing.smd,
    marginBottom: spacing.sm,
    borderRadius: 8,
  },
  input: { flex: 1, minWidth: 0, height: '100%', fontSize: 13, borderRadius: 6 },
});
