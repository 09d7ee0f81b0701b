// Chooses the period that the billable hours are summed over: one with a name, or any two days.
import { format, isAfter, max, min } from 'date-fns';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { BottomSheet } from '../../../components/modals/BottomSheet';
import { DatePickerModal } from '../../../components/modals/DatePickerModal';
import type { WeekDay } from '../../../components/pickers/MonthCalendar';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { type HistoryBounds, readHistoryBounds } from '../../../services/sync/backfill/historyBounds';
import {
  formatPeriodRange,
  isSamePeriod,
  type PeriodAvailability,
  periodAvailability,
  periodOfDays,
  REPORT_PRESETS,
  type ReportPeriod,
  reportPeriodForPreset,
} from './reportPeriods';

export interface ReportPeriodPickerProps {
  readonly visible: boolean;
  readonly selected: ReportPeriod;
  readonly weekStartsOn: WeekDay;
  /**
   * Called for a preset and for the custom range alike. The picker doesn't call onClose
   * afterwards, so the owner has to hide it.
   */
  readonly onSelect: (period: ReportPeriod) => void;
  readonly onClose: () => void;
}

type End = 'from' | 'to';

/**
 * Links a disabled choice to the note at the foot of the sheet, which explains how far the history
 * goes.
 */
const NOTE_ID = 'billable-period-history-note';
const END_LABELS: Readonly<Record<End, string>> = { from: 'From', to: 'To' };
/**
 * Shared by the presets and the custom button. The 'hidden' text can only reach the button, since
 * presets in that state aren't drawn.
 */
const HINTS: Readonly<Record<PeriodAvailability, string | undefined>> = {
  available: undefined,
  hidden: 'Those sessions are still downloading',
  beforeHistory: 'Older than the sessions on this device',
};

/**
 * OpenPicker copies the selected days into its state only when it mounts. Closing unmounts it, and
 * the key made of both ends mounts a new one when the period changes.
 */
export function ReportPeriodPicker(props: ReportPeriodPickerProps) {
  const { visible, selected } = props;
  // Opened again, or for another period, it begins anew.
  return visible ? (
    <OpenPicker key={`${selected.start.getTime()}-${selected.end.getTime()}`} {...props} />
  ) : null;
}

function OpenPicker({ selected, weekStartsOn, onSelect, onClose }: ReportPeriodPickerProps) {
  const palette = usePalette();
  // Read once for each opening, so the presets, the note and the earliest day to pick all rest on
  // the same bounds.
  const [bounds] = useState(() => readHistoryBounds());
  const [days, setDays] = useState<Record<End, Date>>({ from: selected.start, to: selected.end });
  // One value steers both dialogs: null shows the sheet, and an end hides it and opens the date
  // picker for that end, so the two are never visible together.
  const [openEnd, setOpenEnd] = useState<End | null>(null);
  // min and max put the earlier day first, whichever end it was chosen for.
  const custom = periodOfDays(min([days.from, days.to]), max([days.from, days.to]));
  const availability = periodAvailability(custom, bounds);
  // Undefined when the range can be shown, which also drops the link to the note from the button.
  const hint = HINTS[availability];
  const confirm = (day: Date) => {
    // A new last day leaves the first one alone, as the date picker is given a minimum for it. A
    // new first day may pass the last and then takes it along: with March 1 to 7, choosing the
    // 10th gives the 10th alone, while choosing the 3rd gives 3 to 7.
    if (openEnd === 'to') setDays({ ...days, to: day });
    else setDays({ from: day, to: isAfter(day, days.to) ? day : days.to });
    setOpenEnd(null);
  };
  // The last day can't be picked before the first day or before the history begins, whichever is
  // later. With a first day of March 1 and history from March 5, the picker starts at March 5.
  return (
    <>
      <BottomSheet
        visible={openEnd === null}
        title="Report period"
        closeTestID="billable-period-close"
        theme={palette}
        onClose={onClose}
      >
        <Presets bounds={bounds} selected={selected} weekStartsOn={weekStartsOn} onSelect={onSelect} />
        <Text accessibilityRole="header" style={[styles.title, { color: palette.textSecondary }]}>
          CUSTOM RANGE
        </Text>
        <DayRow end="from" day={days.from} onPress={() => setOpenEnd('from')} />
        <DayRow end="to" day={days.to} onPress={() => setOpenEnd('to')} />
        <PrimaryActionButton
          label="Show custom range"
          disabled={availability !== 'available'}
          accessibilityHint={hint}
          aria-describedby={hint && NOTE_ID}
          onPress={() => onSelect(custom)}
        />
        <Text
          testID={NOTE_ID}
          nativeID={NOTE_ID}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[typography.caption1, { color: palette.textSecondary }]}
        >
          {historyNote(bounds)}
        </Text>
      </BottomSheet>
      <DatePickerModal
        visible={openEnd !== null}
        title={openEnd ? END_LABELS[openEnd] : undefined}
        value={openEnd && days[openEnd]}
        minimumDate={openEnd === 'to' ? max([days.from, bounds.from]) : bounds.from}
        weekStartsOn={weekStartsOn}
        onConfirm={confirm}
        onCancel={() => setOpenEnd(null)}
      />
    </>
  );
}

/**
 * While a download runs the note gives no starting month.
 */
const historyNote = ({ from, downloading }: HistoryBounds): string =>
  downloading
    ? 'Earlier history is still being downloaded; it will finish in the background.'
    : `This device has sessions from ${format(from, 'MMM yyyy')}. For older dates, use Settings → Sync Historical Data.`;

interface PresetsProps extends Pick<ReportPeriodPickerProps, 'selected' | 'weekStartsOn' | 'onSelect'> {
  readonly bounds: HistoryBounds;
}

/**
 * Presets are worked out anew at each render, and a press selects at once, without the button that
 * the custom range needs.
 */
function Presets({ bounds, selected, weekStartsOn, onSelect }: PresetsProps) {
  const palette = usePalette();
  // Shared by all rows, so that a render around midnight doesn't mix periods of two days.
  const now = new Date();
  return (
    <View testID="billable-period-presets" role="radiogroup" accessibilityLabel="Report period">
      {REPORT_PRESETS.map(({ preset, label }) => {
        const period = reportPeriodForPreset(preset, now, weekStartsOn);
        const availability = periodAvailability(period, bounds);
        // A hidden preset is left out entirely, while one from before the history stays in the
        // list, disabled and linked to the note that says where older dates come from.
        if (availability === 'hidden') return null;
        const disabled = availability === 'beforeHistory';
        // Periods are compared, not presets, so a custom range that matches a preset puts the
        // check there too.
        const checked = isSamePeriod(period, selected);
        const range = formatPeriodRange(period, now);
        const color = disabled ? palette.textTertiary : palette.text;
        // The check has its own column even when empty, so the ranges line up and don't shift when
        // the selection moves.
        return (
          <Touchable
            key={preset}
            testID={`billable-period-${preset}`}
            accessibilityRole="radio"
            accessibilityLabel={`${label}, ${range}`}
            accessibilityHint={HINTS[availability]}
            aria-describedby={disabled ? NOTE_ID : undefined}
            accessibilityState={{ checked, disabled }}
            disabled={disabled}
            onPress={() => onSelect(period)}
            style={styles.row}
          >
            <Text
              maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
              style={[typography.body, styles.label, { color }]}
            >
              {label}
            </Text>
            <Text
              maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
              style={[typography.subhead, { color: disabled ? color : palette.textSecondary }]}
            >
              {range}
            </Text>
            <View style={styles.check}>
              {checked ? <Icon name="checkmark" size={18} color={palette.primaryTextStrong} /> : null}
            </View>
          </Touchable>
        );
      })}
    </View>
  );
}

interface DayRowProps {
  readonly end: End;
  readonly day: Date;
  readonly onPress: () => void;
}

/**
 * Shows one end of the custom range; the press only opens the date picker, and the new day comes
 * back through confirm.
 */
function DayRow({ end, day, onPress }: DayRowProps) {
  const palette = usePalette();
  // Used for both the text and the spoken label, which joins it with the name of the end, as in
  // "From, Mar 3, 2025".
  const date = format(day, 'MMM d, yyyy');
  return (
    <Touchable
      testID={`billable-period-${end}`}
      accessibilityRole="button"
      accessibilityLabel={`${END_LABELS[end]}, ${date}`}
      onPress={onPress}
      style={styles.row}
    >
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.body, styles.label, { color: palette.text }]}
      >
        {END_LABELS[end]}
      </Text>
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.body, { color: palette.primaryTextStrong }]}
      >
        {date}
      </Text>
    </Touchable>
  );
}

/**
 * The label takes the free width and so pushes the range or the date to the right in both kinds of
 * row.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 44 },
  label: { flex: 1 },
  check: { width: 20 },
  title: { ...typography.caption1, marginTop: spacing.sm, fontWeight: '600', letterSpacing: 0.5 },
});
