// The rows of edited items, by form of measure.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { DurationWheel } from '../../../components/pickers/DurationWheel';
import { PromptLevelSelect } from '../../../components/pickers/PromptLevelSelect';
import { RateCountPicker } from '../../../components/pickers/RateCountPicker';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { ObservationComponent } from '../../../services/observations/scores';
import type { TargetListItem } from '../../../services/observations/TargetListItem';
import { type OptionalRatePeriod, rateUnitLabel } from '../../../shared/targets/rates';
import { formatDurationMs } from '../../../shared/time/durations';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { answerText, recordedTime } from '../cards/recordedValue';
import { EditedItemRow, type ItemRowProps, PickedItemRow } from './EditedItemRow';
import { promptLevelsOfSession } from './promptLevelsOfSession';

/**
 * The rows share one set of props, though some ignore `target` or `number`. `number` goes into
 * spoken labels, so that a Yes button says which trial it belongs to.
 */
interface TargetItemRowProps extends ItemRowProps {
  readonly target: TargetListItem;
  /** From 1. */
  readonly number: number;
}

const COLUMN_LABELS = ['HR', 'MIN', 'SEC'] as const;
/**
 * Milliseconds in one period. Serves in both directions: to turn a count and a duration into a
 * rate, and as the duration that is passed on with a newly picked rate.
 */
const PERIOD_MS = { perHour: 3_600_000, perMinute: 60_000 } as const;
const EMPTY_VALUE = 'Select';

/**
 * The wheel counts whole seconds, the item milliseconds. An item of 95,700 ms puts the wheel at
 * 95; choosing 96 passes on 96,000, so the fraction is lost once the wheel is used. A missing
 * duration puts the wheel at 0.
 */
export function DurationRow({ item, label }: TargetItemRowProps) {
  const { updateEditDurationValue } = useDataCollectionStore.getState();
  return (
    <PickedItemRow item={item} label={label} value={formatDurationMs(item.durationMs)}>
      <DurationWheel
        valueSecs={Math.floor((item.durationMs ?? 0) / 1000)}
        onChange={(seconds) => updateEditDurationValue(item.id, seconds * 1000)}
        columnLabels={COLUMN_LABELS}
        theme={usePalette()}
      />
    </PickedItemRow>
  );
}

/**
 * The value shown is the prompt level's name; without one, or with an empty one, the plain answer;
 * without either, "Select". A trial that has only an answer therefore doesn't look empty.
 */
export function PromptRow({ target, item, label, number }: TargetItemRowProps) {
  const { updateEditPromptLevel } = useDataCollectionStore.getState();
  // These are the recorded trials, not the edited ones. A faded level thus stays on offer even
  // after the edit has moved its last trial to another level.
  const recorded = useDataCollectionStore((state) => state.currentComponents);
  return (
    <PickedItemRow
      item={item}
      label={label}
      value={item.promptLevelName || (item.isCorrect === undefined ? EMPTY_VALUE : answerText(item))}
      toggleLabel={`Change prompt level for trial ${number}`}
    >
      <PromptLevelSelect
        id={item.id}
        currentLevelId={item.promptLevelId}
        levels={promptLevelsOfSession(target, recorded)}
        onSelect={(itemId, level) => updateEditPromptLevel(itemId, level.id, level.name, level.isIndependent)}
      />
    </PickedItemRow>
  );
}

/**
 * Shows a rate but edits a count over one full period. 7 events in 90,000 ms at `perMinute` give 7
 * / 1.5 = 4.67, shown as 4.7, and the picker stands at 5. Picking 6 passes on a count of 6 with
 * 60,000 ms, in place of the 90,000.
 */
export function PeriodRateRow({ target, item, label }: TargetItemRowProps) {
  // A target without a period is treated as per minute, for the rate, the unit and the picker
  // alike.
  const period = target.ratePeriod ?? 'perMinute';
  const rate = roundedRate(item, period);
  const unit = rateUnitLabel(period, 'lower');
  return (
    <PickedItemRow item={item} label={label} value={rate === null ? EMPTY_VALUE : `${rate} ${unit}`}>
      <RateCountPicker
        id={item.id}
        count={rate === null ? null : Math.round(rate)}
        ratePeriod={period}
        onSelect={(itemId, count) =>
          useDataCollectionStore.getState().updateEditRateValues(itemId, count, PERIOD_MS[period])
        }
      />
    </PickedItemRow>
  );
}

/** To one decimal; null while the item has no period. */
function roundedRate(
  { value = 0, durationMs }: ObservationComponent,
  period: OptionalRatePeriod,
): number | null {
  // Catches a missing duration and also 0, which would otherwise be divided by. A missing count is
  // different: it is taken as 0 and gives a rate of 0, which is shown as a rate and not as
  // "Select".
  if (!durationMs) return null;
  return Math.round((value / (durationMs / PERIOD_MS[period ?? 'perMinute'])) * 10) / 10;
}

/**
 * The time is shown as plain text without a picker, so deleting is the one correction this row
 * offers.
 */
export function TimeRow({ item, label }: TargetItemRowProps) {
  const { textSecondary } = usePalette();
  return (
    <EditedItemRow item={item} label={label}>
      <Text style={[typography.subhead, { color: textSecondary }]}>{recordedTime(item)}</Text>
    </EditedItemRow>
  );
}

/**
 * Pressing an answer sets it, and pressing the chosen one again sets the same value: the buttons
 * cannot bring a trial back to unanswered.
 */
export function DttRow({ item, label, number }: TargetItemRowProps) {
  const palette = usePalette();
  // An unanswered trial is what keeps `hasAllValues` false for this measure, so the border points
  // to what is still to be done. Once answered it turns transparent but keeps its width, and
  // nothing shifts.
  const isOpen = item.isCorrect === undefined;
  return (
    <EditedItemRow item={item} label={label}>
      <View style={[styles.pair, { borderColor: isOpen ? palette.statusIncomplete : 'transparent' }]}>
        {([true, false] as const).map((isCorrect) => {
          // Strict comparison, because an open trial is `undefined`: a mere test for falsy would
          // show it as No.
          const isChosen = item.isCorrect === isCorrect;
          const fill = isCorrect ? palette.successTextOnTint : palette.errorTextStrong;
          const answer = isCorrect ? 'Yes' : 'No';
          return (
            <Touchable
              key={answer}
              accessibilityRole="button"
              accessibilityLabel={`Trial ${number} ${answer}`}
              accessibilityState={{ selected: isChosen }}
              onPress={() => useDataCollectionStore.getState().setEditDttCorrect(item.id, isCorrect)}
              style={[styles.answer, { backgroundColor: isChosen ? fill : palette.controlFill }]}
            >
              <Text style={[styles.answerLabel, { color: isChosen ? palette.surface : palette.text }]}>
                {answer}
              </Text>
            </Touchable>
          );
        })}
      </View>
    </EditedItemRow>
  );
}

const styles = StyleSheet.create({
  pair: { flexDirection: 'row', gap: spacing.xs, padding: 2, borderWidth: 1, borderRadius: 12 },
  answer: {
    minWidth: 56,
    minHeight: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 10,
  },
  answerLabel: { ...typography.callout, fontWeight: '700' },
});
