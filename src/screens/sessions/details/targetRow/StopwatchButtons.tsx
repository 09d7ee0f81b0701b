// Pauses, resumes and stops a stopwatch that runs on a target's row.
import { StyleSheet } from 'react-native';
import { RecordButton } from './RecordButton';

/**
 * Shows two buttons for a stopwatch: the first swaps between pause and resume with isRunning, the
 * second is there in both states. No time or state is kept here, so the first button changes only
 * when the parent passes a new isRunning. Both go through TimerButton, which gives RecordButton a
 * fixed size and a label that names the target.
 */
export interface StopwatchButtonsProps {
  readonly isRunning: boolean;
  readonly targetName: string;
  readonly color: string;
  readonly onPause?: () => void;
  readonly onResume?: () => void;
  readonly onStop?: () => void;
}

export function StopwatchButtons(props: StopwatchButtonsProps) {
  const { isRunning, targetName, color, onPause, onResume, onStop } = props;
  const shared = { targetName, color };
  return (
    <>
      {isRunning ? (
        <TimerButton {...shared} icon="pause" label="Pause" onPress={onPause} />
      ) : (
        <TimerButton {...shared} icon="play" label="Resume" onPress={onResume} />
      )}
      <TimerButton {...shared} icon="stop" label="Stop" onPress={onStop} />
    </>
  );
}

interface TimerButtonProps {
  readonly icon: string;
  readonly label: string;
  readonly targetName: string;
  readonly color: string;
  readonly accessibilityLabel?: string;
  readonly onPress?: () => void;
}

/**
 * Label "Stop" and target "Reading" give "Stop timer for Reading". Only a null or undefined
 * accessibilityLabel falls back to this text.
 */
export function TimerButton({ targetName, label, accessibilityLabel, ...props }: TimerButtonProps) {
  return (
    <RecordButton
      {...props}
      label={label}
      accessibilityLabel={accessibilityLabel ?? `${label} timer for ${targetName}`}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({ button: { width: 58, height: 50 } });
