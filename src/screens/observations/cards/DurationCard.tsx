// Times occurrences one by one, and shows their total or their average.
import { InfoBanner } from '../../../components/banners/InfoBanner';
import { usePalette } from '../../../components/hooks/usePalette';
import { DURATION_TYPE_UNCONFIGURED_MESSAGE } from '../../../config/measures';
import { lacksDurationType } from '../../../services/observations/targetRules';
import { formatDurationMs } from '../../../shared/time/durations';
import { useTargetStopwatch } from '../stopwatch/TargetStopwatch';
import { CardLabel, Figure } from './EntryCard';
import type { EntryProps } from './EntryProps';
import { ScoredEntryCard } from './ScoredEntryCard';
import { StopwatchControls } from './StopwatchControls';

/**
 * Shows the stopwatch of a duration target together with the total or average it has reached.
 * While a time runs or is paused, the figure is the stopwatch; otherwise it is a resting time,
 * taken from the score outside a live session. Starting and stopping are passed on to the shared
 * stopwatch, which also records. A target without a duration type gets a banner instead.
 */
export function DurationCard(props: EntryProps) {
  const palette = usePalette();
  const { view, target, figures } = props;
  const { isRunning, isPaused, formattedTime, start, stopAndRecord } = useTargetStopwatch();
  // Stands after the hooks, which have to run in the same order on each render.
  if (lacksDurationType(target)) {
    return <InfoBanner message={DURATION_TYPE_UNCONFIGURED_MESSAGE} theme={palette} />;
  }
  const hasControls = view.isLiveMode || view.disabledReason === 'session_not_started';
  // A time that was never recorded is no result.
  const isIdle = !hasControls || (!isRunning && !isPaused);
  const label = target.durationType === 'TotalDuration' ? 'Total duration' : 'Average duration';
  // With 3 expected, two items leave the label empty and the third fills it in. The first
  // condition keeps it empty at 0 items even if 0 are expected.
  const hasResult = figures.items.length > 0 && figures.items.length >= figures.expected;
  const hasScore = figures.items.length > 0 || target.score !== null;
  // In a live session it rests at 00:00, ready for the next occurrence, since the result is in the
  // label above.
  const restingTime = !view.isLiveMode && hasScore ? formatDurationMs(target.score) : '00:00';
  return (
    <ScoredEntryCard {...props} isRingHidden={!isIdle}>
      {isIdle && !view.isLiveMode ? <CardLabel text={label} /> : null}
      {hasControls ? (
        <CardLabel text={hasResult ? `${label} ${formatDurationMs(target.score)}` : ''} />
      ) : null}
      <Figure text={isIdle ? restingTime : formattedTime} />
      {hasControls ? (
        <StopwatchControls
          target={target}
          isLive={view.isLiveMode}
          startLabel="Start timer"
          onStart={start}
          onStop={stopAndRecord}
        />
      ) : null}
    </ScoredEntryCard>
  );
}
