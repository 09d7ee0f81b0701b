// When the session takes place and how long: one line above the other on a phone, side by side in a wide window.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { useIsDesktop } from '../../../../components/page/layoutHooks';
import {
  calculateSessionDurationMinutes,
  formatDate,
  formatTime,
} from '../../../../ground/dates/formatDates';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { Session } from '../../../../services/sessions/list/Session';
import { formatDuration } from '../../../../shared/time/durations';
import { Card } from './Card';

/**
 * Full weekday, short month and day without a year, as in "Friday, Mar 7".
 */
const DAY_FORMAT = 'EEEE, MMM d';

/**
 * Prepares the texts once for both layouts, so a narrow and a wide window can differ in
 * arrangement but not in what they say.
 */
export function ScheduleCard({ session }: { readonly session: Session }) {
  const isDesktop = useIsDesktop();
  const { startDate, endDate } = session;
  const minutes = calculateSessionDurationMinutes(startDate, endDate);
  // The minutes are multiplied by 60 before formatting, so 90 become 5400. A length that isn't
  // above zero gives null instead of a text such as a zero duration, and a missing end date gives
  // a null end.
  const times = {
    date: formatDate(startDate, DAY_FORMAT),
    start: formatTime(startDate),
    end: endDate ? formatTime(endDate) : null,
    duration: minutes > 0 ? formatDuration(minutes * 60, 'minutes') : null,
  };
  return isDesktop ? <ScheduleRow {...times} /> : <DateCard {...times} />;
}

/**
 * Texts ready for display. A null means that its part is left out, not that an empty place is
 * shown.
 */
interface ScheduleTexts {
  readonly date: string;
  readonly start: string;
  readonly end: string | null;
  readonly duration: string | null;
}

/**
 * The arrow belongs to the end time: without one, the start stands alone in the middle of the
 * card. The duration has its own condition and line.
 */
function DateCard({ date, start, end, duration }: ScheduleTexts) {
  const palette = usePalette();
  // Shared by the start and the end, so that the two look alike.
  const time = [typography.title2, { color: palette.text }];
  return (
    <Card style={styles.dateCard}>
      <Text style={[typography.callout, { color: palette.textSecondary }]}>{date}</Text>
      <View style={styles.times}>
        <Text style={time}>{start}</Text>
        {end ? (
          <>
            <Icon name="arrow-forward" size={18} color={palette.textTertiary} />
            <Text style={time}>{end}</Text>
          </>
        ) : null}
      </View>
      {duration ? (
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>{`Duration: ${duration}`}</Text>
      ) : null}
    </Card>
  );
}

/**
 * Puts the same facts into labelled cells. The time cell joins start and end with a dash, or holds
 * just the start when there is no end, so the cell itself is always there; the duration cell is
 * not.
 */
function ScheduleRow({ date, start, end, duration }: ScheduleTexts) {
  return (
    <Card style={styles.row}>
      <Cell value={date} label="Date" />
      <Cell value={end ? `${start} – ${end}` : start} label="Time" />
      {duration ? <Cell value={duration} label="Duration" /> : null}
    </Card>
  );
}

/**
 * Its flex shares the row equally: three cells take a third of the width each, and two take half
 * each when there is no duration.
 */
function Cell({ value, label }: { readonly value: string; readonly label: string }) {
  const palette = usePalette();
  return (
    <View style={styles.cell}>
      <Text style={[typography.headline, { color: palette.text }]}>{value}</Text>
      <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>{label}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  dateCard: { alignItems: 'center', gap: spacing.xs },
  times: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd },
  row: { flexDirection: 'row' },
  cell: { flex: 1 },
});
