// Timed behaviours and skills: a stopwatch on the row, and the total or the average of what it has recorded.
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { lacksDurationType } from '../../../../services/observations/targetRules';
import { formatStopwatchClock } from '../../../../shared/time/durations';
import { elapsedMs, type OptionalStopwatch, type Stopwatch } from '../stopwatches/Stopwatch';
import { Labelled, LabelText, ScoreText, ValueText } from './ScoreTexts';
import { StartTimerButton } from './StartTimerButton';
import { StopwatchButtons } from './StopwatchButtons';

export interface DurationControlsProps {
  readonly target: TargetListItem;
  /** The target takes data now. */
  readonly isInProgress: boolean;
  readonly buttonColor: string;
  readonly durationTimer?: OptionalStopwatch;
  readonly onDurationStart?: () => void;
  readonly onDurationPause?: () => void;
  readonly onDurationResume?: () => void;
  readonly onDurationStop?: () => void;
}

export function DurationControls(props: DurationControlsProps) {
  const { target, isInProgress, buttonColor } = props;
  // Comes before all else, in a session or out of it: without a duration type it is unknown
  // whether to show a total or an average.
  if (lacksDurationType(target)) {
    return (
      <Labelled label="Setup needed">
        <ValueText text="Ask your BCBA" />
      </Labelled>
    );
  }
  if (!isInProgress) return target.hasObservations ? <Score {...props} /> : null;
  // Null also for a completed stopwatch whose recording is no longer the last one; the row then
  // falls back to the stored score.
  const stopwatch = currentStopwatch(props);
  if (!stopwatch) return <IdleDuration {...props} />;
  return (
    <>
      <Labelled label={<Heading {...props} />}>
        <ScoreText target={target} text={formatStopwatchClock(shownMs(props, stopwatch))} />
      </Labelled>
      {stopwatch.status === 'completed' ? (
        <StartButton {...props} />
      ) : (
        <StopwatchButtons
          isRunning={stopwatch.status === 'running'}
          targetName={target.name}
          color={buttonColor}
          onPause={props.onDurationPause}
          onResume={props.onDurationResume}
          onStop={props.onDurationStop}
        />
      )}
    </>
  );
}

/**
 * The row without a stopwatch to show. It stays empty until there are observations, then shows the
 * score with a start button, or only the number of trials if there is no score.
 */
function IdleDuration(props: DurationControlsProps) {
  const { type, hasObservations, score, totalTrials, confirmedZero } = props.target;
  if (!hasObservations) return null;
  if (score !== null) {
    // For a behavior an unconfirmed 0 is no result and is hidden. A target of another type with a
    // score of 0 shows it.
    if (type === 'behavior' && score === 0 && !confirmedZero) return null;
    return (
      <>
        <Labelled label={measureLabel(props)}>
          <Score {...props} />
        </Labelled>
        <StartButton {...props} />
      </>
    );
  }
  return totalTrials > 0 ? (
    <Labelled label="Trials">
      <ValueText text={totalTrials} />
    </Labelled>
  ) : null;
}

function Score({ target }: DurationControlsProps) {
  // Tests for null and not for falsiness, so a score of 0 is still drawn as a time.
  return target.score === null ? null : (
    <ScoreText marked target={target} text={formatStopwatchClock(target.score)} />
  );
}

function Heading(props: DurationControlsProps) {
  const { formOfMeasureDetail, totalTrials, expectedTrials } = props.target;
  // The loose comparison covers undefined as well as null. Totals, targets without a trial yet and
  // targets without an expected number get the plain label.
  if (formOfMeasureDetail !== 'duration_average' || totalTrials === 0 || expectedTrials == null) {
    return <LabelText text={measureLabel(props)} />;
  }
  // With 2 of 5 expected trials recorded this reads "Trial 2/5".
  return <ScoreText plain marked target={props.target} text={`Trial ${totalTrials}/${expectedTrials}`} />;
}

function StartButton({ target, buttonColor, onDurationStart }: DurationControlsProps) {
  return <StartTimerButton targetName={target.name} buttonColor={buttonColor} onPress={onDurationStart} />;
}

const isTotal = ({ target }: DurationControlsProps) => target.formOfMeasureDetail === 'duration_total';

/**
 * Whatever isn't a total is labelled as an average.
 */
const measureLabel = (props: DurationControlsProps) =>
  isTotal(props) ? 'Total duration' : 'Average duration';

/** A stopped stopwatch counts only as long as the recording that it stands for is the last one. */
function currentStopwatch({ durationTimer, target }: DurationControlsProps): Stopwatch | null {
  if (!durationTimer) return null;
  // Without a noted number the default equals the current one, so a stopwatch completed by a reset
  // stays shown. With 3 noted, an undo to 2 or a further recording to 4 makes the result null.
  const { status, trialsAtCompletion = target.totalTrials } = durationTimer;
  return status === 'completed' && trialsAtCompletion !== target.totalTrials ? null : durationTimer;
}

/** Of a stopped stopwatch the new total, or the timing just recorded; after an undo the average that is left. */
function shownMs(props: DurationControlsProps, stopwatch: Stopwatch): number {
  const { score } = props.target;
  // An average timing stopped at 42 000 ms shows those 42 seconds, while a total shows the score
  // that includes them. If the score is null, the stopwatch's own time is shown instead.
  const showsScore = stopwatch.status === 'completed' && (isTotal(props) || stopwatch.accumulatedMs === 0);
  return showsScore && score !== null ? score : elapsedMs(stopwatch);
}
