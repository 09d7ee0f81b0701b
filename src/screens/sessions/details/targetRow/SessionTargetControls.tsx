// The right end of a target's row: what was collected, and while the session runs the buttons that record more. Each form
// of measure has its own controls.
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { ThemePalette } from '../../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { MeasureKind } from '../../../../shared/measures/Measure';
import { isStopwatchActive } from '../stopwatches/Stopwatch';
import { CountControls, type CountControlsProps, SessionRateControls } from './CountControls';
import { DurationControls, type DurationControlsProps } from './DurationControls';
import { percentText } from './formatTargetScore';
import { RatePeriodControls, type RatePeriodControlsProps } from './RatePeriodControls';
import { ScoreText, ValueText } from './ScoreTexts';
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

const CONTROLS: Partial<Record<MeasureKind, (props: MeasureControlsProps) => ReactElement | null>> = {
  count: CountControls,
  rate_session_duration: SessionRateControls,
  dtt: DttControls,
  dtt_prompting: PromptingControls,
  task_analysis: TaskAnalysisControls,
  duration_average: DurationControls,
  duration_total: DurationControls,
  rate_observation_period: RatePeriodControls,
};

export function SessionTargetControls(props: SessionTargetControlsProps) {
  const palette = usePalette();
  if (isUntouchedBehavior(props)) return null;
  const Controls = CONTROLS[props.target.formOfMeasureDetail] ?? OtherMeasure;
  return (
    <View style={styles.controls}>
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

function OtherMeasure({ target }: MeasureControlsProps) {
  const { hasObservations, score, totalTrials } = target;
  if (!hasObservations) return null;
  if (score !== null) return <ScoreText target={target} text={percentText(score)} />;
  return totalTrials > 0 ? <ValueText text={totalTrials} /> : null;
}

const styles = StyleSheet.create({
  controls: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 8 },
});
