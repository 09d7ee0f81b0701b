// Starts, pauses and ends the timing of an occurrence or an observation period.
import { usePalette } from '../../../components/hooks/usePalette';
import { announceForAccessibility } from '../../../components/page/announceForAccessibility';
import { useFocusAfterwards } from '../../../components/page/useFocusAfterwards';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { useTargetStopwatch } from '../stopwatch/TargetStopwatch';
import { accentColor, EntryButton } from './EntryButton';
import { ButtonRow } from './EntryCard';

interface StopwatchControlsProps {
  readonly target: TargetListItem;
  readonly isLive: boolean;
  readonly canStart?: boolean;
  readonly startLabel: string;
  readonly onStart: () => void;
  readonly onStop: () => void;
  /** Counts an event of the running period. */
  readonly onCount?: () => void;
}

/** By then a second press of the key that stopped the time is over. */
const START_FOCUS_MS = 300;

export function StopwatchControls(props: StopwatchControlsProps) {
  const { isLive, canStart = isLive, onCount } = props;
  const { isRunning, isPaused, isPeriodOver, start, stop } = useTargetStopwatch();
  const color = accentColor(props.target, usePalette());
  const startButton = useFocusAfterwards(isRunning || isPaused, START_FOCUS_MS);
  if (!isRunning && !isPaused) {
    return (
      <ButtonRow stopwatch={isPeriodOver ? 'over' : 'idle'}>
        <EntryButton
          // Who was still counting as the period ended would start another one.
          ref={isPeriodOver ? undefined : startButton}
          label="Start"
          accessibilityLabel={props.startLabel}
          color={color}
          disabled={!canStart}
          onPress={aloud('Timer started', props.onStart)}
        />
      </ButtonRow>
    );
  }
  const common = { color, disabled: !isLive, isSecondary: true };
  return (
    <ButtonRow stopwatch={isRunning ? 'running' : 'paused'}>
      {isRunning ? (
        <EntryButton
          {...common}
          label="Pause"
          accessibilityLabel="Pause timer"
          onPress={aloud('Timer paused', stop)}
        />
      ) : (
        <EntryButton
          {...common}
          label="Resume"
          accessibilityLabel="Resume timer"
          onPress={aloud('Timer resumed', start)}
        />
      )}
      {isRunning && onCount ? (
        <EntryButton
          {...common}
          isSecondary={false}
          icon="add"
          label="Count"
          accessibilityLabel="Add count"
          onPress={onCount}
        />
      ) : null}
      <EntryButton
        {...common}
        isSecondary={onCount !== undefined}
        label="Stop"
        accessibilityLabel="Stop and record"
        onPress={props.onStop}
      />
    </ButtonRow>
  );
}

/** The pressed button only changes its name, which screen readers don't tell. */
const aloud = (message: string, press: () => void) => () => {
  press();
  announceForAccessibility(message);
};
