// The switch that makes a new session the first of a series, and what the series is like.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { NumberStepper } from '../../../../components/fields/NumberStepper';
import { SegmentedControl } from '../../../../components/fields/SegmentedControl';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { DatePickerModal } from '../../../../components/modals/DatePickerModal';
import { colors, spacing, typography } from '../../../../ground/theme/themeTokens';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import type { FormValues } from '../form/formValues';
import { FieldRow } from '../sections/FieldRow';
import { SwitchRow } from '../sections/SwitchRow';
import { formatRepeatDate } from './describeRepeat';
import { RepeatSummary } from './RepeatSummary';
import { REPEAT_FREQUENCIES } from './repeatSettings';
import type { Repeat } from './useRepeat';
import { WeekdayButtons } from './WeekdayButtons';

/**
 * The settings and the functions that change them come in through repeat; the section itself only
 * remembers which of its pickers are open. Of the form's values it reads the date and the start
 * and end times.
 */
export interface RepeatSectionProps {
  readonly repeat: Repeat;
  readonly values: FormValues;
}

/**
 * Built once when the module loads. The spread keeps each frequency's own fields and adds only the
 * spoken label.
 */
const SEGMENTS = REPEAT_FREQUENCIES.map((frequency) => ({
  ...frequency,
  accessibilityLabel: `Repeat ${frequency.label}`,
}));
const SHORT_MONTH_NOTE = 'A month shorter than the day you pick uses its last day instead.';

/**
 * The fields need both flags: while the switch is on but the settings are not filled yet, only the
 * switch row shows.
 */
export function RepeatSection(props: RepeatSectionProps) {
  const { settings, setIsOn } = props.repeat;
  return (
    <GroupedList separatorInset={spacing.md}>
      <SwitchRow testID="repeat-toggle" label="Repeat" value={settings.isOn} onChange={setIsOn} />
      {settings.isOn && settings.isFilled ? <RepeatFields {...props} /> : null}
    </GroupedList>
  );
}

/**
 * The frequency decides which control follows: monthly takes a day of the month, and any other
 * takes weekdays. Each control passes change an object with just its own field. The dark flag
 * compares palettes by reference, so it holds only while usePalette returns the colors.dark object
 * itself, not a copy.
 */
function RepeatFields({ repeat, values }: RepeatSectionProps) {
  const { settings, change } = repeat;
  const palette = usePalette();
  return (
    <View style={styles.fields}>
      <SegmentedControl
        segments={SEGMENTS}
        value={settings.frequency}
        onChange={(frequency) => change({ frequency })}
        dark={palette === colors.dark}
      />
      {settings.frequency === 'monthly' ? (
        <MonthlyDay repeat={repeat} />
      ) : (
        <WeekdayButtons days={settings.days} onChange={(days) => change({ days })} />
      )}
      <EndDate repeat={repeat} values={values} />
      <Outcome repeat={repeat} values={values} />
    </View>
  );
}

/**
 * Offers 1 to 31 whatever the month, which is why the note below explains short months: by its
 * rule, day 31 falls on the 30th in April.
 */
function MonthlyDay({ repeat: { settings, change } }: Pick<RepeatSectionProps, 'repeat'>) {
  const palette = usePalette();
  const [isExpanded, setIsExpanded] = useState(false);
  return (
    <>
      <NumberStepper
        label="Day of month"
        accessibilityLabel={`Repeat on day ${settings.monthlyDay} of each month`}
        value={settings.monthlyDay}
        nullDefault={1}
        min={1}
        max={31}
        isExpanded={isExpanded}
        onToggle={() => setIsExpanded(!isExpanded)}
        onChange={(monthlyDay) => change({ monthlyDay })}
        theme={palette}
      />
      <Text style={[styles.note, { color: palette.textSecondary }]}>{SHORT_MONTH_NOTE}</Text>
    </>
  );
}

/**
 * The row shows repeat.endDate, but a pick is stored under another name, chosenEndDate. Keep the
 * two apart when changing either.
 */
function EndDate({ repeat, values }: RepeatSectionProps) {
  const { endDate, authorizationEnd, change } = repeat;
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  const close = () => setIsPickerOpen(false);
  // Stays empty without an end date, so the spoken label falls back to "choose an end date".
  const shown = endDate && formatRepeatDate(endDate);
  // The useAuthStore hook is called within this JSX, so it must run on every render: don't put the
  // modal behind a condition or add an early return above it. The authorization's end, if there is
  // one, is the latest date the picker is given.
  return (
    <>
      <FieldRow
        testID="repeat-end-date-row"
        label="End date"
        value={shown}
        prompt="Choose an end date"
        accessibilityLabel={`Repeat end date, ${shown ?? 'choose an end date'}`}
        isEnabled
        onPress={() => setIsPickerOpen(true)}
      />
      <DatePickerModal
        visible={isPickerOpen}
        title="Repeat End Date"
        weekStartsOn={useAuthStore((state) => state.weekStartsOn)}
        value={endDate}
        defaultDisplayDate={values.date ?? undefined}
        maximumDate={authorizationEnd ?? undefined}
        onConfirm={(chosenEndDate) => {
          // Settings change only on confirm; cancelling closes the picker and leaves the end date
          // as it was.
          change({ chosenEndDate });
          close();
        }}
        onCancel={close}
      />
    </>
  );
}

/** The rule in words, or what it lacks. */
function Outcome({ repeat, values: { startTime, endTime } }: RepeatSectionProps) {
  // The cases go from the one that blocks repeating to the one that works. An authorization that
  // is over comes first, because choosing an end date wouldn't help there; a missing end date
  // comes next, and the summary last.
  const { rule, messages, endDate, authorizationEnd, hasAuthorizationEnded } = repeat;
  const palette = usePalette();
  if (hasAuthorizationEnded && authorizationEnd) {
    const end = formatRepeatDate(authorizationEnd);
    return (
      <EndDateNote
        text={`The authorization ends on ${end}, before this session, so these sessions can't repeat.`}
      />
    );
  }
  if (!endDate) {
    return <EndDateNote text="This authorization has no end date, so choose when these sessions end." />;
  }
  // With an end date but no rule or no times there is nothing to describe yet, so nothing is
  // drawn.
  if (!rule || !startTime || !endTime) return null;
  // The end dates are compared by getTime because two Date objects for the same moment are not
  // equal under ===. Without an authorization end the left side is undefined, which never equals a
  // number. Messages appear below the summary, one to a line, and don't replace it.
  return (
    <>
      <RepeatSummary
        rule={rule}
        startTime={startTime}
        endTime={endTime}
        endsWithAuthorization={authorizationEnd?.getTime() === endDate.getTime()}
      />
      {messages.length > 0 ? (
        <Text style={[styles.note, { color: palette.errorTextStrong }]}>{messages.join('\n')}</Text>
      ) : null}
    </>
  );
}

/**
 * Uses the secondary colour, unlike the messages under the summary, which use the error colour.
 */
function EndDateNote({ text }: { readonly text: string }) {
  const palette = usePalette();
  return (
    <Text testID="repeat-end-date-note" style={[styles.note, { color: palette.textSecondary }]}>
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  fields: { paddingVertical: spacing.sm },
  note: { ...typography.footnote, paddingHorizontal: spacing.md, paddingVertical: spacing.xs },
});
