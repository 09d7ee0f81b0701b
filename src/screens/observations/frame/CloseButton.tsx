/*
 * Draws the cross that closes a view from its header and passes the press straight to the caller.
 * It also sets the size that the header's buttons share.
 */
import { StyleSheet } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';

/**
 * Also the height here, and both the height and the least width of HeaderTextButton.
 */
export const HEADER_SLOT_WIDTH = 44;

export function CloseButton({ onPress }: { readonly onPress: () => void }) {
  return (
    <Touchable accessibilityRole="button" accessibilityLabel="Close" onPress={onPress} style={styles.button}>
      <Icon name="close" size={24} color={usePalette().text} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: {
    width: HEADER_SLOT_WIDTH,
    height: HEADER_SLOT_WIDTH,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
