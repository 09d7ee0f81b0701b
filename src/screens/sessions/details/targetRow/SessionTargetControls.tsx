// The right end of a target's row: what was collected, and while the session runs the buttons that record more. Each kind
// of entry has its own controls.
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { ThemePalette } from '../../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { EntryKind } from '../../../../shared/measures/entries';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { isStopwatchActive } from '../stopwatches/Stopwatch';
import { CountControls, type CountControlsProps } from './CountControls';
import { DurationControls, type DurationControlsProps } from './DurationControls';
import { isTimed } from './quickEntryRules';
import { RatePeriodControls, type RatePeriodControlsProps } from './RatePeriodControls';
import { ValueText } from './ScoreTexts';
import {
  DttControls,
  PromptingControls,
  TaskAnalysisControls,
  type TrialControlsProps,
} from './TrialControls';

type MeasureControlsProps = CountControlsProps &
  DurationControlsProps &
  RatePeriodControlsProps &
  TrialControlsProps;

export interface SessionTargetControlsProps extends Omit<MeasureControlsProps, 'buttonColor'> {
  /** Changes while a stopwatch runs, so that its time is drawn anew. */
  readonly timerTick?: number;
}

const CONTROLS: Readonly<Record<EntryKind, (props: MeasureControlsProps) => ReactElement | null>> = {
  event: CountControls,
  trial: DttControls,
  promptedTrial: PromptingControls,
  steps: TaskAnalysisControls,
  episode: DurationControls,
  period: RatePeriodControls,
  choices: ChoicesText,
};

export function SessionTargetControls(props: SessionTargetControlsProps) {
  const palette = usePalette();
  if (isUntouchedBehavior(props)) return null;
  const Controls = CONTROLS[measureOf(props.target).entry];
  const { durationTimer } = props;
  const resting = durationTimer?.isPeriodOver ? 'over' : 'idle';
  const stopwatch = isStopwatchActive(durationTimer) ? durationTimer?.status : resting;
  return (
    // A press exchanges the buttons of a stopwatch for others (see takePressesAsMeant).
    <View dataSet={isTimed(props.target) ? { stopwatch } : undefined} style={styles.controls}>
      <Controls {...props} buttonColor={controlColor(props.target, palette)} />
    </View>
  );
}

/** Behaviours and skills are told apart at a glance. */
export const controlColor = ({ type }: Pick<TargetListItem, 'type'>, palette: ThemePalette): string =>
  type === 'behavior' ? palette.statusScheduled : palette.statusInProgress;

function isUntouchedBehavior(props: SessionTargetControlsProps): boolean {
  const { target, isInProgress, isStarted, durationTimer } = props;
  if (target.type !== 'behavior' || target.hasObservations) return false;
  return !isInProgress || !(target.confirmedZero || isStarted || isStopwatchActive(durationTimer));
}

/** How often options were chosen. */
function ChoicesText({ target: { hasObservations, totalTrials } }: MeasureControlsProps) {
  return hasObservations && totalTrials > 0 ? <ValueText text={totalTrials} /> : null;
}

const styles = StyleSheet.create({
  controls: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 8 },
});
