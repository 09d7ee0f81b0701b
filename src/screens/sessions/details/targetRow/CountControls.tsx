// Counts, and events counted over the whole session, which are shown as a rate.
import { StyleSheet } from 'react-native';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { sessionRateText } from './formatTargetScore';
import { RecordButton } from './RecordButton';
import { Labelled, ValueText } from './ScoreTexts';

export interface CountControlsProps {
  readonly target: TargetListItem;
  /** The target takes data now. */
  readonly isInProgress: boolean;
  readonly buttonColor: string;
  readonly isStarted?: boolean;
  readonly sessionDurationMinutes?: number;
  readonly onCount?: () => void;
}

export function CountControls(props: CountControlsProps) {
  // A rate reaches this component only as events over the whole session.
  return measureOf(props.target).unit === 'rate' ? <SessionRate {...props} /> : <Count {...props} />;
}

function Count(props: CountControlsProps) {
  const { target, isInProgress } = props;
  if (isInProgress) {
    // A target begun without a count does appear, with 0 and the button, because `isStarted` makes
    // it touched.
    return isUntouched(props) ? null : (
      <>
        <Labelled label="Total Count">
          <ValueText text={target.totalTrials} />
        </Labelled>
        <CountButton {...props} />
      </>
    );
  }
  // Asks for observations and not for a count above zero, so a recorded zero is shown as 0.
  return target.hasObservations ? <ValueText text={target.totalTrials} /> : null;
}

function SessionRate(props: CountControlsProps) {
  const { target, isInProgress, sessionDurationMinutes } = props;
  // Having been started matters only while data is taken. Afterwards a started target with no
  // events and no confirmed zero shows nothing rather than a rate of zero.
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

function isUntouched({ target, isStarted }: CountControlsProps): boolean {
  // Zero events alone don't decide: with `confirmedZero` the 0 is a result and has to be shown.
  return target.totalTrials === 0 && !target.confirmedZero && !isStarted;
}

function CountButton({ target, buttonColor, onCount }: CountControlsProps) {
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
