/*
 * Lets the user set when a session starts and ends, by typing into the rows, through a picker or
 * with a chip for the length. It holds no state: times come from the form's values, and changes go
 * back through its actions, which leads to a new render with the new duration. The rows open up in
 * order, the start after service and location, the end after the start.
 */
import { StyleSheet, Text, View } from 'react-native';
import { TimeFieldRow } from '../../../../components/fields/TimeFieldRow';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { durationMinutes, durationText, proposedEnd } from '../form/formTimes';
import type { SessionFormModel } from '../form/useSessionForm';
import { DurationChips } from './DurationChips';

/** Start, end and what lies between them. */
export function TimesSection({ form }: { readonly form: SessionFormModel }) {
  const { values, actions, pickers, validation } = form;
  // The end row takes its day from the start time once there is one, and from the session's date
  // until then.
  const { date, service, location, startTime, endTime } = values;
  const palette = usePalette();
  const isStartEnabled = service !== null && location !== null;
  // Includes the null check of startTime, so wherever this flag is true the chips have a start
  // from which proposedEnd can count the chosen minutes.
  const isEndEnabled = isStartEnabled && startTime !== null;
  // The chips get this number as it is, but the line with the duration appears only above zero, so
  // an end that isn't after the start shows none.
  const duration = durationMinutes(values);
  return (
    <GroupedList separatorInset={spacing.md}>
      <TimeFieldRow
        label="Start time"
        time={startTime}
        dayOf={date}
        enabled={isStartEnabled}
        onChange={actions.chooseStartTime}
        onOpenPicker={() => pickers.show('startTime')}
      />
      <TimeFieldRow
        label="End time"
        time={endTime}
        dayOf={startTime ?? date}
        enabled={isEndEnabled}
        invalid={validation.hasEndTimeError}
        onChange={actions.chooseEndTime}
        onOpenPicker={() => pickers.show('endTime')}
      />
      {isEndEnabled ? (
        <DurationChips
          duration={duration}
          onChoose={(minutes) => actions.chooseEndTime(proposedEnd(startTime, minutes))}
        />
      ) : null}
      {duration > 0 ? (
        <View style={styles.duration}>
          <Text style={[typography.body, { color: palette.textSecondary }]}>Duration</Text>
          <Text style={[styles.value, { color: palette.primaryTextStrong }]}>{durationText(duration)}</Text>
        </View>
      ) : null}
    </GroupedList>
  );
}

const styles = StyleSheet.create({
  duration: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    minHeight: 44,
    alignItems: 'center',
    paddingHorizontal: spacing.md,
  },
  value: { ...typography.body, fontWeight: '700' },
});
