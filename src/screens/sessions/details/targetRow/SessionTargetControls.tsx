// The right end of a target's row: what was collected, and while the session runs the buttons that record more. Each form
// of measure has its own controls.
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import type { ThemePalette } from '../../../../ground/theme/themeTokens';
import type { MeasureDetail } from '../../../../services/observations/scores';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { isStopwatchActive, type OptionalStopwatch } from '../stopwatches/Stopwatch';
import { CountControls, SessionRateControls } from './CountControls';
import { DurationControls } from './DurationControls';
import { percentText } from './formatTargetScore';
import { RatePeriodControls } from './RatePeriodControls';
import { ScoreText, ValueText } from './ScoreTexts';
import { DttControls, PromptingControls, TaskAnalysisControls } from './TrialControls';

export interface SessionTargetControlsProps {
  readonly target: TargetListItem;
  /** The target takes data now. */
  readonly isInProgress: boolean;
  readonly sessionDurationMinutes?: number;
  readonly isStarted?: boolean;
  readonly durationTimer?: OptionalStopwatch;
  readonly rateOpCurrentCount?: number;
  /** Changes while a stopwatch runs, so that its time is drawn anew. */
  readonly timerTick?: number;
  readonly onCount?: () => void;
  readonly onDttYes?: () => void;
  readonly onDttNo?: () => void;
  readonly onDurationStart?: () => void;
  readonly onDurationPause?: () => void;
  readonly onDurationResume?: () => void;
  readonly onDurationStop?: () => void;
  readonly onRateOpCount?: () => void;
  readonly onRateOpPause?: () => void;
  readonly onRateOpResume?: () => void;
  readonly onRateOpStop?: () => void;
  readonly onRateOpStart?: () => void;
}

export interface MeasureControlsProps extends SessionTargetControlsProps {
  readonly buttonColor: string;
}

const CONTROLS: Partial<Record<MeasureDetail, (props: MeasureControlsProps) => ReactElement | null>> = {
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
