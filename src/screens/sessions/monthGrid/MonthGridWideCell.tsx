// A day in the wide month grid: its number, and the first of its sessions by time and name.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useToday } from '../../../components/hooks/useToday';
import { getSessionStatusColor } from '../../../components/icons/sessionStatusDisplay';
import { formatTime } from '../../../ground/dates/formatDates';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import type { Session } from '../../../services/sessions/list/Session';
import { applyDeclinedOverride } from '../../../services/sessions/status/sessionStatusRules';
import { sessionDisplayName } from '../calendar/sessionDisplayName';
import { type MonthGridCellProps, MonthGridDayButton } from './MonthGridDayButton';
import {
  CHIP_ROW_GAP,
  chipsThatFit,
  FILL,
  ON_FILL,
  OUTSIDE_OPACITY,
  useCalendarFontScale,
  useMonthGridTheme,
  wideNumberSize,
} from './monthGridStyle';

interface MonthGridWideCellProps extends MonthGridCellProps {
  /** 0 until measured. */
  readonly height: number;
}

/**
 * Shows the day's number, as many sessions as the height holds, then a "+n more" line for the
 * rest. The memo skips a render when the props are shallowly equal, but values that come from the
 * hooks still cause one when they change. The height is taken out of the props so that it isn't
 * passed on to the day button.
 */
export const MonthGridWideCell = memo(function MonthGridWideCell({
  height,
  ...props
}: MonthGridWideCellProps) {
  // The order of the sessions is the caller's: the cell doesn't sort, it cuts the list from the
  // front.
  const { day, sessions, isSelected } = props;
  const { palette, accent } = useMonthGridTheme();
  // Capped at the same limit as the texts below, so that the room reckoned for a line grows no
  // further than the line itself.
  const fontScale = useCalendarFontScale();
  const size = wideNumberSize(fontScale);
  // 5 sessions at height 100 and scale 1 give 2, which leaves "+3 more". A low cell can get 0, and
  // then that line counts them all.
  const chips = chipsThatFit(sessions.length, height, fontScale);
  const isMarked = day.key === useToday();
  // Today comes first: even in a neighbouring month it stands on the filled circle and needs the
  // text colour that goes with it.
  const numberColor = isMarked ? ON_FILL : day.inMonth ? palette.text : palette.textTertiaryStronger;
  return (
    <MonthGridDayButton
      {...props}
      style={[
        styles.cell,
        {
          borderColor: isSelected ? palette.primary : 'transparent',
          backgroundColor: day.inMonth ? palette.surface : palette.background,
        },
      ]}
    >
      <View
        style={[
          styles.circle,
          { width: size, height: size, borderRadius: size / 2 },
          isMarked && { backgroundColor: FILL },
        ]}
      >
        <Text
          testID={`month-grid-number-${day.key}`}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[styles.number, isMarked && styles.bold, { color: numberColor }]}
        >
          {day.date.getDate()}
        </Text>
      </View>
      {sessions.slice(0, chips).map((session) => (
        <SessionChip key={session.id} session={session} inMonth={day.inMonth} />
      ))}
      {sessions.length > chips ? (
        <Text
          testID={`month-grid-more-${day.key}`}
          numberOfLines={1}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[styles.more, isSelected ? { color: ON_FILL, backgroundColor: FILL } : { color: accent }]}
        >
          {`+${sessions.length - chips} more`}
        </Text>
      ) : null}
    </MonthGridDayButton>
  );
});

/** "9am", "9:30am" */
const shortTime = (stored: string): string =>
  formatTime(stored).replace(':00', '').replace(' ', '').toLowerCase();

function SessionChip({ session, inMonth }: { readonly session: Session; readonly inMonth: boolean }) {
  const { palette } = useMonthGridTheme();
  // The status after the override, not the stored one, decides edge colour and strike-through, so
  // a chip agrees with the day's status summary.
  const status = applyDeclinedOverride(session);
  const isCanceled = status === 'canceled';
  return (
    <View
      testID="month-grid-chip"
      style={[styles.chip, { borderLeftColor: getSessionStatusColor(status) }, !inMonth && styles.outside]}
    >
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[
          styles.chipText,
          { color: isCanceled ? palette.textTertiaryStronger : palette.text },
          isCanceled && styles.struck,
        ]}
      >
        <Text style={styles.bold}>{shortTime(session.startDate)}</Text> {sessionDisplayName(session)}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  cell: { flex: 1, minWidth: 0, padding: 3, borderWidth: 2, overflow: 'hidden' },
  circle: { alignItems: 'center', justifyContent: 'center' },
  number: { fontSize: 13, lineHeight: 16, fontWeight: '500' },
  bold: { fontWeight: '700' },
  chip: { marginTop: CHIP_ROW_GAP, paddingLeft: 4, borderLeftWidth: 3, borderRadius: 3 },
  chipText: { fontSize: 11, lineHeight: 16 },
  outside: { opacity: OUTSIDE_OPACITY },
  struck: { textDecorationLine: 'line-through' },
  more: {
    alignSelf: 'flex-start',
    marginTop: 2,
    paddingHorizontal: 4,
    borderRadius: 4,
    fontSize: 11,
    lineHeight: 16,
    fontWeight: '600',
  },
});
