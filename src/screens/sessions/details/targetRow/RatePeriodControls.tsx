// Rates counted in observation periods: a period runs on the row with a count of its own.

import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { formatRateScore } from '../../../../shared/targets/rates';
import { formatStopwatchClock } from '../../../../shared/time/durations';
import { elapsedMs, type OptionalStopwatch, type Stopwatch } from '../stopwatches/Stopwatch';
import { hasObservationPeriod } from './quickEntryRules';
import { Labelled, ValueText } from './ScoreTexts';
import { StartTimerButton } from './StartTimerButton';
import { StopwatchButtons, TimerButton } from './StopwatchButtons';

export interface RatePeriodControlsProps {
  readonly target: TargetListItem;
  /** The target takes data now. */
  readonly isInProgress: boolean;
  readonly buttonColor: string;
  readonly durationTimer?: OptionalStopwatch;
  readonly rateOpCurrentCount?: number;
  readonly onRateOpCount?: () => void;
  readonly onRateOpPause?: () => void;
  readonly onRateOpResume?: () => void;
  readonly onRateOpStop?: () => void;
  readonly onRateOpStart?: () => void;
}

export function RatePeriodControls(props: RatePeriodControlsProps) {
  // The order of the branches matters: a target that takes no data shows only its result, an
  // unfinished period takes over the row, and what is left is the last result with a button for
  // the next period. A completed stopwatch falls through to that last branch.
  const { isInProgress, durationTimer } = props;
  if (!isInProgress) return <CollectedRate {...props} />;
  if (durationTimer && durationTimer.status !== 'completed') {
    return <RunningPeriod {...props} period={durationTimer} />;
  }
  // Without a result there is no Start button here either, so a first period has to begin some
  // other way, such as the row's swipe.
  const result = periodResult(props);
  if (!result) return null;
  return (
    <>
      <Labelled label={result.label}>
        <ValueText text={result.value} />
      </Labelled>
      <StartTimerButton
        targetName={props.target.name}
        buttonColor={props.buttonColor}
        disabled={!hasObservationPeriod(props.target)}
        onPress={props.onRateOpStart}
      />
    </>
  );
}

function RunningPeriod(props: RatePeriodControlsProps & { readonly period: Stopwatch }) {
  const { target, period, buttonColor: color, rateOpCurrentCount = 0 } = props;
  // Count is offered only while the clock runs. During a pause the count stays in view but can't
  // be raised from here.
  const isRunning = period.status === 'running';
  return (
    <>
      <Labelled label={<ValueText text={`Count: ${rateOpCurrentCount}`} />}>
        <ValueText text={formatStopwatchClock(elapsedMs(period))} />
      </Labelled>
      {isRunning ? (
        <TimerButton
          icon="add"
          label="Count"
          targetName={target.name}
          accessibilityLabel={`Count for ${target.name}`}
          color={color}
          onPress={props.onRateOpCount}
        />
      ) : null}
      <StopwatchButtons
        isRunning={isRunning}
        targetName={target.name}
        color={color}
        onPause={props.onRateOpPause}
        onResume={props.onRateOpResume}
        onStop={props.onRateOpStop}
      />
    </>
  );
}

/** Null when nothing was recorded that a new period could follow. */
function periodResult({ target, durationTimer }: RatePeriodControlsProps) {
  const { hasObservations, score, totalTrials, type, confirmedZero } = target;
  // A period that has just ended counts as a result even while the target has no observations yet,
  // so the row doesn't go blank. With no score and no trials it reads "Periods 0".
  const isCompleted = durationTimer?.status === 'completed';
  if (!isCompleted && !hasObservations) return null;
  if (!isCompleted && totalTrials === 0) {
    // A behavior with a score of 0 and no trials shows a result only once the zero is confirmed. A
    // skill in the same state shows the clock at zero.
    const isUnconfirmed = type === 'behavior' && score === 0 && !confirmedZero;
    return score === null || isUnconfirmed ? null : { label: 'Periods', value: formatStopwatchClock(0) };
  }
  // Compared with null because 0 is a real rate. Three trials without a score read "Periods 3",
  // while a score of 1.5 reads as a rate.
  return score === null
    ? { label: 'Periods', value: String(totalTrials) }
    : { label: 'Rate', value: formatRateScore(score, target.ratePeriod) };
}

function CollectedRate({ target }: RatePeriodControlsProps) {
  const { type, hasObservations, score, totalTrials, confirmedZero, ratePeriod } = target;
  // Behaviors without observations don't get this far: SessionTargetControls draws nothing for
  // them outside data taking. The zero rate is for the other targets.
  if (!hasObservations) return <ValueText text={formatRateScore(0, ratePeriod)} />;
  if (type === 'behavior' && !score && totalTrials === 0 && !confirmedZero) return null;
  return <ValueText text={score === null ? totalTrials : formatRateScore(score, ratePeriod)} />;
}
