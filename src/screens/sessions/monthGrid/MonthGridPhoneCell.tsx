// A day in the narrow month grid: its number, and a dot for each of its first sessions.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useToday } from '../../../components/hooks/useToday';
import { getSessionStatusColor } from '../../../components/icons/sessionStatusDisplay';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { typography } from '../../../ground/theme/themeTokens';
import { applyDeclinedOverride } from '../../../services/sessions/status/sessionStatusRules';
import { type MonthGridCellProps, MonthGridDayButton } from './MonthGridDayButton';
import {
  FILL,
  ON_FILL,
  OUTSIDE_OPACITY,
  phoneNumberSize,
  phoneRowHeight,
  useCalendarFontScale,
  useMonthGridTheme,
} from './monthGridStyle';

/**
 * Four sessions give four dots and no plus; six give four dots and a plus, which does not say how
 * many more there are.
 */
const MAX_DOTS = 4;
const DOT_SIZE = 5;
/**
 * Kept even for a day without sessions, so that the numbers of a week stand at one height. At a
 * font scale of 1.2 the dots are 6 high and the row 7.2.
 */
const DOT_ROW_HEIGHT = 6;

/**
 * Memoised because choosing a day renders the whole grid again, while isSelected changes for two
 * cells at most. This pays off as long as the parent passes the same day, sessions and onSelect
 * objects.
 */
export const MonthGridPhoneCell = memo(function MonthGridPhoneCell(props: MonthGridCellProps) {
  const { day, sessions, isSelected } = props;
  const { palette, accent } = useMonthGridTheme();
  const fontScale = useCalendarFontScale();
  // Used as width and height, with half of it as the radius, so the mark of the chosen day stays a
  // circle at each font scale.
  const size = phoneNumberSize(fontScale);
  const dot = DOT_SIZE * fontScale;
  // Today gets a bold number in the accent colour. If it is also the chosen day, ON_FILL takes
  // precedence, because the number then lies on the filled circle.
  const isMarked = day.key === useToday();
  // For a day that is neither chosen nor today. Days outside the month are toned down here, and
  // their dots by the opacity of the row.
  const plainColor = day.inMonth ? palette.text : palette.textTertiaryStronger;
  return (
    <MonthGridDayButton {...props} style={[styles.cell, { height: phoneRowHeight(fontScale) }]}>
      <View
        style={[
          styles.circle,
          { width: size, height: size, borderRadius: size / 2 },
          isSelected && { backgroundColor: FILL },
        ]}
      >
        <Text
          testID={`month-grid-number-${day.key}`}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[
            typography.body,
            (isSelected || isMarked) && styles.bold,
            { color: isSelected ? ON_FILL : isMarked ? accent : plainColor },
          ]}
        >
          {day.date.getDate()}
        </Text>
      </View>
      <View
        testID={`month-grid-dots-${day.key}`}
        style={[styles.dots, { height: DOT_ROW_HEIGHT * fontScale }, !day.inMonth && styles.outside]}
      >
        {sessions.slice(0, MAX_DOTS).map((session) => {
          // The status passes through applyDeclinedOverride before the colour is looked up;
          // reading it straight from the session would skip that rule.
          const backgroundColor = getSessionStatusColor(applyDeclinedOverride(session));
          return (
            <View
              key={session.id}
              testID="month-grid-dot"
              style={{ width: dot, height: dot, borderRadius: dot / 2, backgroundColor }}
            />
          );
        })}
        {sessions.length > MAX_DOTS ? (
          <Text
            testID={`month-grid-dots-more-${day.key}`}
            maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
            style={[styles.plus, { color: palette.textSecondary }]}
          >
            +
          </Text>
        ) : null}
      </View>
    </MonthGridDayButton>
  );
});

/**
 * The flex of 1 gives the cells of a week equal widths, so the days line up with the weekday
 * names, which share their row in the same way.
 */
const styles = StyleSheet.create({
  cell: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  circle: { alignItems: 'center', justifyContent: 'center' },
  bold: { fontWeight: '700' },
  dots: { flexDirection: 'row', alignItems: 'center', gap: 2 },
  plus: { fontSize: 9, lineHeight: 9, fontWeight: '700' },
  outside: { opacity: OUTSIDE_OPACITY },
});
