import { StyleSheet } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import type { StatusIconComponent } from '../../../components/icons/statusIcons';

export interface RowIconButtonProps {
  readonly icon: StatusIconComponent;
  readonly label: string;
  /** The entry of the row, where the label tells only what is done with it. */
  readonly entry?: string;
  readonly onPress: () => void;
}

/** Stands at the end of a row. */
export function RowIconButton({ icon: Icon, label, entry, onPress }: RowIconButtonProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={entry}
      onPress={onPress}
      style={styles.button}
    >
      <Icon size={20} color={usePalette().textTertiaryStrong} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
});
