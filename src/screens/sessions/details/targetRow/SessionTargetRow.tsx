// A target in the list of a session: its phase as a coloured bar, its name, the marks of its comments, what was collected
// and the controls that collect more. It keeps no data: stopwatches and counts come from the screen, every recording goes
// back to it.
import { memo, type Ref } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { hasFinePointer } from '../../../../components/page/platformChecks';
import { RECORDING_ROW } from '../../../../components/page/restingHand';
import { borderRadius, cardShadow, spacing, typography } from '../../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { objectiveName } from '../../../../services/observations/targetRules';
import type { EntryKind } from '../../../../shared/measures/entries';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { TargetCommentIndicator } from '../../../notes/targetHelp/TargetCommentIndicator';
import type { TargetCommentMarks } from '../../../notes/targetHelp/targetCommentIndicatorState';
import { isStopwatchActive } from '../stopwatches/Stopwatch';
import { formatTargetScore } from './formatTargetScore';
import {
  areTrialsComplete,
  canStart,
  canUndo,
  isCollecting,
  runsToEdge,
  type TargetRowState,
} from './quickEntryRules';
import { controlColor, SessionTargetControls } from './SessionTargetControls';
import { SwipeActionRow } from './SwipeActionRow';
import { targetStatusAccentColor, targetStatusAccentKey } from './targetStatusAccentColor';

/**
 * Callbacks take the id, so a screen can hand the same functions to all its rows and leave the
 * memoized ones undisturbed.
 */
type TargetCallback = (targetId: string) => void;

/** What the row asks of its screen, each with the target's id. */
export interface TargetRowCallbacks {
  /**
   * Reached in two ways, by the count button in the row and by the start swipe of an event entry.
   */
  readonly onInlineCount?: TargetCallback;
  readonly onInlineDttYes?: TargetCallback;
  readonly onInlineDttNo?: TargetCallback;
  /** The target shows its controls from now on. */
  readonly onSwipeFlagStart?: TargetCallback;
  /**
   * Start swipe of the kinds that neither count, time a duration nor merely show their controls;
   * see STARTED_BY_SWIPE.
   */
  readonly onSwipeStart?: TargetCallback;
  readonly onSwipeUndo?: TargetCallback;
  readonly onDurationStart?: TargetCallback;
  readonly onDurationPause?: TargetCallback;
  readonly onDurationResume?: TargetCallback;
  readonly onDurationStop?: TargetCallback;
  readonly onRateOpCount?: TargetCallback;
  readonly onRateOpPause?: TargetCallback;
  readonly onRateOpResume?: TargetCallback;
  readonly onRateOpStop?: TargetCallback;
  readonly onRateOpStart?: TargetCallback;
}

/**
 * isStarted is taken out of the state's type so that it can be optional here. The row fills in
 * false before the rules see it.
 */
export interface SessionTargetRowProps extends TargetRowCallbacks, Omit<TargetRowState, 'isStarted'> {
  readonly isStarted?: boolean;
  readonly onPress: (target: TargetListItem) => void;
  readonly sessionDurationMinutes?: number;
  readonly rateOpCurrentCount?: number;
  /** Changes while a stopwatch runs, so that its time is drawn anew. */
  readonly timerTick?: number;
  readonly commentMarks?: TargetCommentMarks;
  /** The scrolling list, whose gestures go on beside the swipe. */
  readonly flatListRef?: Ref<unknown>;
}

/**
 * memo compares props shallowly. A target changed in place would not be redrawn, and a callback or
 * marks object made anew on each render of the screen defeats the comparison. A running stopwatch
 * may leave the other props equal, which is why timerTick has to change.
 */
export const SessionTargetRow = memo(function SessionTargetRow(props: SessionTargetRowProps) {
  const { target, durationTimer, flatListRef } = props;
  const palette = usePalette();
  const state: TargetRowState = { ...props, isStarted: props.isStarted ?? false };
  // While a stopwatch is active both swipe actions are off, whatever the rules say, so a timing is
  // ended through its own buttons.
  const isTiming = isStopwatchActive(durationTimer);
  // For event entries the start swipe records a count at once, so it is named and drawn as
  // counting. Other kinds keep the default look of SwipeActionRow.
  const startLook =
    measureOf(target).entry === 'event' ? { startLabel: 'Count', startIcon: 'add-circle-outline' } : {};
  return (
    <View dataSet={RECORDING_ROW} style={styles.frame}>
      <SwipeActionRow
        {...startLook}
        name={target.name}
        startEnabled={!isTiming && canStart(state)}
        undoEnabled={!isTiming && canUndo(state)}
        buttonColor={controlColor(target, palette)}
        onSwipeStart={() => startBySwipe(props)}
        onSwipeUndo={() => props.onSwipeUndo?.(target.id)}
        simultaneousHandlers={flatListRef}
      >
        <RowBody {...props} state={state} />
      </SwipeActionRow>
    </View>
  );
});

/**
 * Which callbacks a start swipe calls, in this order. An event is counted and then flagged as
 * started, whereas a trial is only flagged: its controls appear, but no answer is recorded. The
 * Record type makes a new EntryKind a compile error until it is listed here.
 */
const STARTED_BY_SWIPE: Readonly<Record<EntryKind, readonly (keyof TargetRowCallbacks)[]>> = {
  event: ['onInlineCount', 'onSwipeFlagStart'],
  trial: ['onSwipeFlagStart'],
  episode: ['onDurationStart'],
  period: ['onSwipeStart'],
  promptedTrial: ['onSwipeStart'],
  steps: ['onSwipeStart'],
  choices: ['onSwipeStart'],
};

function startBySwipe({ target, ...callbacks }: SessionTargetRowProps): void {
  // A callback the screen didn't pass is skipped, and the rest of the list still runs.
  for (const name of STARTED_BY_SWIPE[measureOf(target).entry]) callbacks[name]?.(target.id);
}

/**
 * Code below the row reads isStarted from state, where it is always a boolean; the prop of that
 * name may be undefined.
 */
type RowBodyProps = SessionTargetRowProps & { readonly state: TargetRowState };

/**
 * The whole row takes presses, but it is hidden from the tab order and isn't an accessible element
 * of its own. Keyboard and screen reader use the name inside it, which opens the same target;
 * otherwise each row would offer that action twice.
 */
function RowBody(props: RowBodyProps) {
  const { target, state, onPress, commentMarks } = props;
  // Both status fields decide the colour of the bar and also the key in its testID, so a test can
  // tell the phase without reading colours.
  const { id, name, status, achievementStatusId } = target;
  const palette = usePalette();
  return (
    <Pressable
      accessible={false}
      tabIndex={-1}
      testID={`target-row-${id}`}
      onPress={() => onPress(target)}
      style={[
        styles.row,
        { backgroundColor: palette.card },
        runsToEdge(state) && !hasFinePointer() ? styles.toEdge : styles.inset,
      ]}
    >
      <View
        testID={`target-accent-${targetStatusAccentKey(status, achievementStatusId)}-${name}`}
        style={[
          styles.accent,
          { backgroundColor: targetStatusAccentColor(status, achievementStatusId, palette) },
        ]}
      />
      <TargetName {...props} />
      {commentMarks?.comment ? (
        <TargetCommentIndicator state="comment" targetName={name} testID={`target-comment-${id}`} />
      ) : null}
      {commentMarks?.note ? (
        <TargetCommentIndicator
          state={commentMarks.note}
          targetName={name}
          testID={`target-bcba-note-${id}`}
        />
      ) : null}
      <View style={styles.collected}>
        <BoundControls {...props} />
        <TargetNotice {...props} />
      </View>
    </Pressable>
  );
}

function TargetName({ target, onPress, isSessionInProgress, sessionDurationMinutes }: RowBodyProps) {
  const { id, name } = target;
  const palette = usePalette();
  const objective = objectiveName(target);
  // Goes into the spoken hint only, as the controls draw the visible score. Missing parts drop out
  // before joining: objective "Reduce Frequency" and score "3" give "Reduce Frequency. 3. Tap to
  // collect data". A score of zero stays, being the non-empty text "0".
  const score = formatTargetScore(target, isSessionInProgress, sessionDurationMinutes);
  return (
    <Touchable
      testID={`target-name-${id}`}
      accessibilityRole="button"
      accessibilityLabel={name}
      // The page has no spoken value for buttons.
      accessibilityHint={[objective, score, 'Tap to collect data'].filter(Boolean).join('. ')}
      onPress={() => onPress(target)}
      style={styles.name}
    >
      <Text style={[typography.callout, { color: palette.text }]}>{name}</Text>
      {objective ? (
        <Text numberOfLines={1} style={[typography.caption1, { color: palette.textTertiaryStronger }]}>
          {objective}
        </Text>
      ) : null}
    </Touchable>
  );
}

/**
 * Turns the screen's callbacks, which take an id, into the handlers without arguments that the
 * controls expect. isInProgress here means that this target is collecting, which is narrower than
 * the session being in progress.
 */
function BoundControls(props: RowBodyProps) {
  const { target, state } = props;
  // A missing callback stays undefined instead of becoming a function that does nothing, so the
  // controls can still tell that there is no handler.
  const bind = (callback: TargetCallback | undefined) => callback && (() => callback(target.id));
  return (
    <SessionTargetControls
      target={target}
      isInProgress={isCollecting(state)}
      sessionDurationMinutes={props.sessionDurationMinutes}
      isStarted={state.isStarted}
      durationTimer={props.durationTimer}
      rateOpCurrentCount={props.rateOpCurrentCount}
      timerTick={props.timerTick}
      onCount={bind(props.onInlineCount)}
      onDttYes={bind(props.onInlineDttYes)}
      onDttNo={bind(props.onInlineDttNo)}
      onDurationStart={bind(props.onDurationStart)}
      onDurationPause={bind(props.onDurationPause)}
      onDurationResume={bind(props.onDurationResume)}
      onDurationStop={bind(props.onDurationStop)}
      onRateOpCount={bind(props.onRateOpCount)}
      onRateOpPause={bind(props.onRateOpPause)}
      onRateOpResume={bind(props.onRateOpResume)}
      onRateOpStop={bind(props.onRateOpStop)}
      onRateOpStart={bind(props.onRateOpStart)}
    />
  );
}

function TargetNotice({ target, isSessionInProgress }: RowBodyProps) {
  const palette = usePalette();
  const style = [typography.caption1, { color: palette.textTertiaryStronger }];
  // A prompted target gets its notice only after its first observation and until its trials are
  // complete: 3 of 5 shows it, 5 of 5 doesn't.
  const isPrompting = measureOf(target).entry === 'promptedTrial' && target.hasObservations;
  // The two notices are independent and can appear together. Only an explicit false counts as not
  // set up; a target without the field gets no notice.
  return (
    <>
      {target.isConfigured === false ? <Text style={style}>Not finished being set up</Text> : null}
      {isPrompting && isSessionInProgress && !areTrialsComplete(target) ? (
        <Text style={style}>Target In Progress</Text>
      ) : null}
    </>
  );
}

/**
 * The accent bar is positioned absolutely and takes no room in the row, so the left padding of the
 * name keeps the text clear of it. The row's hidden overflow clips the bar to the rounded corners.
 * toEdge sets no right margin and rounds only the left corners, so the card meets the right edge.
 */
const styles = StyleSheet.create({
  frame: { marginTop: spacing.xs },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 52,
    paddingVertical: spacing.sm,
    paddingRight: spacing.smd,
    marginLeft: spacing.md,
    overflow: 'hidden',
    ...cardShadow,
  },
  inset: { marginRight: spacing.md, borderRadius: borderRadius.sm },
  toEdge: { borderTopLeftRadius: borderRadius.sm, borderBottomLeftRadius: borderRadius.sm },
  accent: { position: 'absolute', left: 0, top: 0, bottom: 0, width: 3 },
  name: { flex: 1, minWidth: 0, paddingLeft: spacing.smd, paddingVertical: spacing.xs },
  collected: { alignItems: 'flex-end', gap: 2 },
});
