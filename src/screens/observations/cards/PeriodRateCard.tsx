// Counts the events of a timed observation period; each period gives a rate.
import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { typography } from '../../../ground/theme/themeTokens';
import { isPositiveCount } from '../../../shared/measures/entries';
import { rateUnitLabel } from '../../../shared/targets/rates';
import { useTargetStopwatch } from '../stopwatch/TargetStopwatch';
import { CardLabel, EntryCard, Figure } from './EntryCard';
import type { EntryProps } from './EntryProps';
import { StopwatchControls } from './StopwatchControls';

/**
 * Records events within a timed period and shows the average rate when no session is live. While a
 * period runs or is paused, the card shows its time and the events counted so far; at rest it
 * shows a zero time or the rate. The stopwatch holds both time and count, and the controls start
 * the period, count events and stop and record it.
 */
export function PeriodRateCard(props: EntryProps) {
  const { view, target } = props;
  const { isRunning, isPaused, ...stopwatch } = useTargetStopwatch();
  // Without a valid length no period can be started. The controls stay visible, and a line below
  // them gives the reason.
  const hasPeriod = isPositiveCount(target.observationPeriodSeconds);
  const hasControls = view.isLiveMode || view.disabledReason === 'session_not_started';
  // A time that was never recorded is no result.
  const isIdle = !hasControls || (!isRunning && !isPaused);
  return (
    <EntryCard>
      {isIdle ? (
        <RestingFigure {...props} />
      ) : (
        <>
          <PeriodTime text={stopwatch.formattedTime} />
          <Figure text={String(stopwatch.periodCount)} />
        </>
      )}
      {hasControls ? (
        <>
          <StopwatchControls
            target={target}
            isLive={view.isLiveMode}
            canStart={view.isLiveMode && hasPeriod}
            startLabel="Start observation period"
            onStart={stopwatch.startPeriod}
            onStop={stopwatch.stopAndRecordPeriod}
            onCount={stopwatch.countEvent}
          />
          {isIdle && !hasPeriod ? (
            <CardLabel text="No observation period configured for this target." />
          ) : null}
        </>
      ) : null}
    </EntryCard>
  );
}

/** Keeps its line while no period runs: the buttons below stay where the finger is. */
function PeriodTime({ text }: { readonly text: string }) {
  // Drawn with an empty text at rest in a live session, so the figure below doesn't jump when a
  // period starts.
  const color = usePalette().textSecondary;
  return <Text style={[styles.time, { color }]}>{text}</Text>;
}

function RestingFigure({ view, target, figures }: EntryProps) {
  // Has the same two lines as a running period. The average is left for the view outside a live
  // session.
  if (view.isLiveMode) {
    return (
      <>
        <PeriodTime text="" />
        <Figure text="00:00" />
      </>
    );
  }
  // Only null means that there is no rate. A rate of 0 is a result and is shown with its unit.
  const { periodRate } = figures;
  return (
    <>
      <CardLabel text="Average rate" />
      {periodRate === null ? (
        <Figure text="—" isLight />
      ) : (
        <Figure text={String(periodRate)} unit={rateUnitLabel(target.ratePeriod, 'lower')} />
      )}
    </>
  );
}

/**
 * The minimum height holds the line when the text is empty, and digits of equal width keep the
 * time from shaking.
 */
const styles = StyleSheet.create({
  time: { ...typography.title3, minHeight: typography.title3.lineHeight, fontVariant: ['tabular-nums'] },
});
