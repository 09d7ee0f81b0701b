/*
 * Draws a centred row with the button that starts adding an account. It keeps no state: the parent
 * says through `isAdding` whether an addition is running and learns of a tap through `onPress`.
 * While one runs, the button stays in place, disabled and announced as busy, and a spinner joins
 * it.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { Spinner } from '../../components/display/Spinner';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { spacing, typography } from '../../ground/theme/themeTokens';

export interface AddAccountButtonProps {
  /**
   * Blocks further taps as well as showing the spinner, so it must return to false after a failed
   * addition too.
   */
  readonly isAdding: boolean;
  readonly onPress: () => void;
}

export function AddAccountButton({ isAdding, onPress }: AddAccountButtonProps) {
  const palette = usePalette();
  return (
    <View style={styles.row}>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel="Add account"
        accessibilityState={{ disabled: isAdding, busy: isAdding }}
        disabled={isAdding}
        onPress={onPress}
        style={styles.button}
      >
        <Icon name="add" size={20} color={palette.primaryTextStrong} />
        <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>Add account</Text>
      </Touchable>
      {isAdding ? <Spinner size="small" color={palette.primary} /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
  button: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, minHeight: 48 },
});
