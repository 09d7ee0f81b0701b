// The weeks of a report period; a press shows one of them in the calendar.
import { isWithinInterval } from 'date-fns';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Icon } from '../../../components/icons/Icon';
import { useFontScale } from '../../../components/page/layoutHooks';
import { HEADER_MAX_FONT_SCALE, IS_WEB_LAYOUT } from '../../../ground/theme/layoutConstants';
import { spacing, type ThemePalette, typography, withAlpha } from '../../../ground/theme/themeTokens';
import { formatDateKey } from '../../../shared/time/calendarDates';
import { sessionCountText } from '../monthGrid/monthWeeks';
import { BillableBar } from './BillableBar';
import { hoursText } from './billableTexts';
import type { BillableWeek } from './billableWeeks';
import { formatPeriodRange } from './reportPeriods';

export interface BillableWeekListProps {
  readonly weeks: readonly BillableWeek[];
  readonly theme: ThemePalette;
  readonly onSelectWeek: (week: BillableWeek) => void;
}

const MAX_ROWS = 6;
const ROW_HEIGHT = 36;
const ROW_GAP = 2;
/**
 * Six rows and the five gaps between them: 6 × 36 + 5 × 2 = 226, before font scaling.
 */
const LIST_HEIGHT = MAX_ROWS * ROW_HEIGHT + (MAX_ROWS - 1) * ROW_GAP;

export function BillableWeekList({ weeks, theme, onSelectWeek }: BillableWeekListProps) {
  // Follows the limit that the row texts have, so the list doesn't outgrow them. It never goes
  // below 1, because the rows keep their minimum height when the font is small.
  const fontScale = Math.min(Math.max(useFontScale(), 1), HEADER_MAX_FONT_SCALE);
  // Keyed by the start of the week, so no two weeks in the list may start at the same moment.
  const rows = weeks.map((week) => (
    <BillableWeekRow
      key={week.start.getTime()}
      week={week}
      theme={theme}
      onPress={() => onSelectWeek(week)}
    />
  ));
  const testID = 'sessions-billable-weeks';
  // Up to six weeks stand in a plain view. From the seventh on the list scrolls within a height
  // that grows with the font: at a scale of 1.2 it is 226 × 1.2, about 271.
  return weeks.length <= MAX_ROWS ? (
    <View testID={testID} style={styles.rows}>
      {rows}
    </View>
  ) : (
    <ScrollView
      testID={testID}
      showsVerticalScrollIndicator={IS_WEB_LAYOUT}
      style={{ maxHeight: LIST_HEIGHT * fontScale }}
      contentContainerStyle={styles.rows}
    >
      {rows}
    </ScrollView>
  );
}

interface BillableWeekRowProps {
  readonly week: BillableWeek;
  readonly theme: ThemePalette;
  readonly onPress: () => void;
}

function BillableWeekRow({ week, theme, onPress }: BillableWeekRowProps) {
  // One reading of the clock serves the highlight and the range text, so they can't disagree about
  // the day.
  const now = new Date();
  // The week itself serves as the interval, and both its start and its end count as inside.
  const isCurrent = isWithinInterval(now, week);
  const range = formatPeriodRange(week, now);
  const testID = `sessions-billable-week-${formatDateKey(week.start)}`;
  // The highlight can't be heard, so the label says "this week". For other weeks that entry is
  // false and is filtered out before the join, which leaves no empty place between commas.
  const label = [range, isCurrent && 'this week', hoursText(week.hours), sessionCountText(week.sessions)];
  // The bar is drawn from minutes, the text beside it from the week's hours.
  return (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={label.filter(Boolean).join(', ')}
      accessibilityHint="Shows this week on the calendar"
      onPress={onPress}
      style={[styles.row, isCurrent && { backgroundColor: withAlpha(theme.primary, 0.12) }]}
    >
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.caption1, styles.range, isCurrent && styles.bold, { color: theme.text }]}
      >
        {range}
      </Text>
      <BillableBar amounts={week.partMinutes} theme={theme} testID={`${testID}-bar`} style={styles.bar} />
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.caption1, styles.hours, { color: theme.text }]}
      >
        {`${week.hours}h`}
      </Text>
      <Icon name="chevron-forward" size={14} color={theme.textTertiaryStrong} />
    </Touchable>
  );
}

/**
 * The fixed width of the range makes the bars of all rows start at the same place, and the least
 * width of the hours with digits of equal width helps them end together.
 */
const styles = StyleSheet.create({
  rows: { gap: ROW_GAP },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: ROW_HEIGHT,
    paddingHorizontal: spacing.sm,
    borderRadius: 8,
  },
  range: { width: 180 },
  bold: { fontWeight: '700' },
  bar: { flex: 1 },
  hours: { minWidth: 44, textAlign: 'right', fontWeight: '600', fontVariant: ['tabular-nums'] },
});
