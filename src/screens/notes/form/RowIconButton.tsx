import { StyleSheet } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';

export interface RowIconButtonProps {
  readonly icon: string;
  readonly label: string;
  readonly onPress: () => void;
}

/** Stands at the end of a row. */
export function RowIconButton({ icon, label, onPress }: RowIconButtonProps) {
  return (
    <Touchable accessibilityRole="button" accessibilityLabel={label} onPress={onPress} style={styles.button}>
      <Icon name={icon} size={20} color={usePalette().textTertiaryStrong} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
