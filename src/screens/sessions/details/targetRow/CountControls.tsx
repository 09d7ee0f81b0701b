// Counts, and events counted over the whole session, which are shown as a rate.
import { StyleSheet } from 'react-native';
import { sessionRateText } from './formatTargetScore';
import { RecordButton } from './RecordButton';
import { Labelled, ValueText } from './ScoreTexts';
import type { MeasureControlsProps } from './SessionTargetControls';

export function CountControls(props: MeasureControlsProps) {
  const { target, isInProgress } = props;
  if (isInProgress) {
    return isUntouched(props) ? null : (
      <>
        <Labelled label="Total Count">
          <ValueText text={target.totalTrials} />
        </Labelled>
        <CountButton {...props} />
      </>
    );
  }
  return target.hasObservations ? <ValueText text={target.totalTrials} /> : null;
}

export function SessionRateControls(props: MeasureControlsProps) {
  const { target, isInProgress, sessionDurationMinutes } = props;
  if (isUntouched({ ...props, isStarted: isInProgress && props.isStarted })) return null;
  const rate = <ValueText text={sessionRateText(target, sessionDurationMinutes)} />;
  if (!isInProgress) return rate;
  return (
    <>
      <Labelled label="Rate">{rate}</Labelled>
      <CountButton {...props} />
    </>
  );
}

function isUntouched({ target, isStarted }: MeasureControlsProps): boolean {
  return target.totalTrials === 0 && !target.confirmedZero && !isStarted;
}

function CountButton({ target, buttonColor, onCount }: MeasureControlsProps) {
  return (
    <RecordButton
      sign="+"
      label="Count"
      color={buttonColor}
      accessibilityLabel={`Add count for ${target.name}`}
      onPress={onCount}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({ button: { minWidth: 86, minHeight: 48 } });
