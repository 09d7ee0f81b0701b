// Trials: discrete ones are answered on the row, prompted ones and task analyses on the target's own screen.
import { StyleSheet, View } from 'react-native';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { percentText } from './formatTargetScore';
import { areTrialsComplete } from './quickEntryRules';
import { RecordButton } from './RecordButton';
import { ScoreAndResponse, ScoreText, ValueText } from './ScoreTexts';

/**
 * Chooses what a row shows for its target's trials: nothing, a progress text, answer buttons or a
 * score. The three exported components keep no state and derive everything from the target and the
 * flags in their props. DttControls alone offers buttons, and their presses go straight to the
 * callbacks it was given. Outside data collection the most that any of them shows is the score.
 */
export interface TrialControlsProps {
  readonly target: TargetListItem;
  /** The target takes data now. */
  readonly isInProgress: boolean;
  readonly buttonColor: string;
  readonly isStarted?: boolean;
  readonly onDttYes?: () => void;
  readonly onDttNo?: () => void;
}

const NO_RESPONSE = '--';

/**
 * The Yes and No buttons give way to the score only when the planned trials are done and a score
 * exists. With 10 planned they go at totalTrials 10; with no planned number areTrialsComplete
 * stays false, so they remain as long as data is taken.
 */
export function DttControls(props: TrialControlsProps) {
  const { target, isInProgress, isStarted, buttonColor: color } = props;
  const { hasObservations, score, name, lastResponse = NO_RESPONSE } = target;
  if (!isInProgress) return hasObservations ? <Percent target={target} /> : null;
  // A started target without data passes this check, otherwise its first answer could not be
  // given.
  if (!hasObservations && !isStarted) return null;
  if (hasObservations && areTrialsComplete(target) && score !== null) {
    return <ScoreAndResponse score={<Percent target={target} />} lastResponse={lastResponse} />;
  }
  return (
    <>
      <View style={styles.progress}>
        <TrialCount target={target} marked={hasObservations} />
        <ValueText text={lastResponse} />
      </View>
      <RecordButton
        label="Yes"
        color={color}
        accessibilityLabel={`Yes for ${name}`}
        onPress={props.onDttYes}
        style={styles.answer}
      />
      <RecordButton
        label="No"
        color={color}
        accessibilityLabel={`No for ${name}`}
        onPress={props.onDttNo}
        style={styles.answer}
      />
    </>
  );
}

export function PromptingControls({ target, isInProgress }: TrialControlsProps) {
  const { hasObservations, totalTrials, expectedTrials, lastResponse } = target;
  if (!hasObservations || totalTrials === 0) return null;
  // With 5 planned and 3 done this shows "Trial 3/5". Without a planned number the trials never
  // count as complete, so the running percentage stands in for the count.
  if (isInProgress && !areTrialsComplete(target)) {
    return expectedTrials == null ? <Percent target={target} /> : <TrialCount target={target} marked />;
  }
  // Percent would render nothing for a null score, but ScoreAndResponse would still be drawn
  // around it, so the check comes first.
  if (target.score === null) return null;
  const percent = <Percent target={target} />;
  return isInProgress ? <ScoreAndResponse score={percent} lastResponse={lastResponse} /> : percent;
}

export function TaskAnalysisControls({ target, isInProgress }: TrialControlsProps) {
  const { totalTrials, minTrials, expectedTrials, score, lastResponse = NO_RESPONSE } = target;
  if (!target.hasObservations) return null;
  // The minimum takes precedence over the planned number: minTrials 3, expectedTrials 5 and one
  // trial done give "Trials 1/3". A minimum of 0 counts as set, since ?? skips only null and
  // undefined.
  const wanted = minTrials ?? expectedTrials;
  if (isInProgress && !target.isMinimumTrialsMet) {
    return (
      <View style={styles.progress}>
        {wanted == null ? null : (
          <ScoreText plain marked target={target} text={`Trials ${totalTrials}/${wanted}`} />
        )}
        <ValueText text={lastResponse} />
      </View>
    );
  }
  // Unlike Percent, a missing score leaves a dash here, so a target with data keeps a visible
  // text.
  const percent = <ScoreText marked target={target} text={score === null ? '—' : percentText(score)} />;
  return isInProgress ? <ScoreAndResponse score={percent} lastResponse={lastResponse} /> : percent;
}

function Percent({ target }: { readonly target: TargetListItem }) {
  return target.score === null ? null : <ScoreText marked target={target} text={percentText(target.score)} />;
}

/** Nothing when no number of trials is planned. */
function TrialCount({ target, marked }: { readonly target: TargetListItem; readonly marked: boolean }) {
  const { totalTrials, expectedTrials } = target;
  return expectedTrials == null ? null : (
    <ScoreText plain marked={marked} target={target} text={`Trial ${totalTrials}/${expectedTrials}`} />
  );
}

const styles = StyleSheet.create({
  progress: { alignItems: 'flex-end' },
  answer: { minWidth: 44, minHeight: 42 },
});
