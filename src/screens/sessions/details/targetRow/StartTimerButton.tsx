/*
 * Draws the Start button of a timer on top of RecordButton, adding the target's name for screen
 * readers and, when disabled, the reason.
 */
import { StyleSheet } from 'react-native';
import { RecordButton } from './RecordButton';

export interface StartTimerButtonProps {
  readonly targetName: string;
  readonly buttonColor: string;
  readonly onPress?: () => void;
  /** The target has no observation period yet. */
  readonly disabled?: boolean;
}

export function StartTimerButton({ targetName, buttonColor, onPress, disabled }: StartTimerButtonProps) {
  return (
    <RecordButton
      icon="play"
      label="Start"
      color={buttonColor}
      accessibilityLabel={`Start timer for ${targetName}`}
      accessibilityHint={disabled ? 'No observation period configured for this target' : undefined}
      disabled={disabled}
      onPress={onPress}
      style={styles.button}
    />
  );
}

/**
 * RecordButton sets no size of its own, so the minimum touch area is set here.
 */
const styles = StyleSheet.create({ button: { minWidth: 86, minHeight: 48 } });
