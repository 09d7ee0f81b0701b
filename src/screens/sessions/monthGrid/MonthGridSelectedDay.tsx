// The sessions of the day that is chosen in the month grid, with a summary of how they stand.
import { format } from 'date-fns';
import { StyleSheet, Text, View } from 'react-native';
import { getSessionStatusColor, STATUS_BADGE_COLORS } from '../../../components/icons/sessionStatusDisplay';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { desktopChrome, spacing, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { EmptyDayCard } from '../calendar/dayRows';
import { SessionCard } from '../calendar/SessionCard';
import { ON_FILL, useMonthGridTheme } from './monthGridStyle';
import {
  countStatuses,
  type StatusCount,
  sessionCountText,
  statusCountText,
  statusSummaryText,
} from './monthWeeks';

export interface MonthGridSelectedDayProps {
  readonly date: Date;
  readonly sessions: readonly Session[];
  /** Otherwise nothing is said of how many there are. */
  readonly isLoaded: boolean;
  /**
   * Matters only for a day without sessions, as it goes to the EmptyDayCard alone.
   */
  readonly isFiltered?: boolean;
  readonly onSessionPress: (session: Session) => void;
  /**
   * The caller sets this for the wide layout.
   */
  readonly hasCardBorders: boolean;
}

/**
 * A loaded day shows its count, also when that is 0. A day that is neither loaded nor has sessions
 * shows no count, and EmptyDayCard is told so through isLoaded. Pills and cards depend on the
 * sessions alone, so they appear as soon as there are any.
 */
export function MonthGridSelectedDay(props: MonthGridSelectedDayProps) {
  const { date, sessions, isLoaded, isFiltered, onSessionPress, hasCardBorders } = props;
  const { palette } = useMonthGridTheme();
  // False when there are to be no borders. React Native ignores false as a style, so the cards
  // need no second branch.
  const border = hasCardBorders && {
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: palette.separator,
  };
  // The count and the row of pills each have the role of an image with a label, so a screen reader
  // says one full phrase for each in place of a bare number or separate pieces.
  return (
    <View testID="month-grid-selected-day">
      <View style={styles.header}>
        <Text
          testID="month-grid-selected-title"
          accessibilityRole="header"
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[typography.headline, styles.title, { color: palette.text }]}
        >
          {format(date, 'EEEE, MMMM d')}
        </Text>
        {isLoaded ? (
          <View
            testID="month-grid-selected-count"
            role="img"
            accessibilityLabel={sessionCountText(sessions.length)}
            style={styles.count}
          >
            <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.countText}>
              {sessions.length}
            </Text>
          </View>
        ) : null}
      </View>
      {sessions.length > 0 ? (
        <View
          testID="month-grid-selected-summary"
          role="img"
          accessibilityLabel={statusSummaryText(sessions)}
          style={styles.pills}
        >
          {countStatuses(sessions).map((entry) => (
            <StatusPill key={entry.status} entry={entry} />
          ))}
        </View>
      ) : null}
      <View testID="month-grid-day-cards">
        {sessions.length === 0 ? <EmptyDayCard theme={palette} {...{ isLoaded, isFiltered }} /> : null}
        {sessions.map((session) => (
          <SessionCard
            key={session.id}
            session={session}
            theme={palette}
            style={border}
            onPress={() => onSessionPress(session)}
          />
        ))}
      </View>
    </View>
  );
}

/**
 * The dot takes its colour from the same function as the dots and the legend of the grid, which
 * ties a pill to what is seen there. The background and the text have colours of their own.
 */
function StatusPill({ entry }: { readonly entry: StatusCount }) {
  const { scheme } = useMonthGridTheme();
  // Background and text come as a pair for the current scheme, so they change together. Each
  // status that countStatuses returns needs an entry with that scheme in STATUS_BADGE_COLORS, else
  // the destructuring throws.
  const { background, text } = STATUS_BADGE_COLORS[entry.status][scheme];
  return (
    <View testID={`month-grid-pill-${entry.status}`} style={[styles.pill, { backgroundColor: background }]}>
      <View style={[styles.dot, { backgroundColor: getSessionStatusColor(entry.status) }]} />
      <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={[typography.caption1, { color: text }]}>
        {statusCountText(entry)}
      </Text>
    </View>
  );
}

/**
 * The title takes the room that is left and may shrink below the width of its text, so a long date
 * wraps and does not push the count out of the row. The count is at least 24 wide with a radius of
 * 12: one digit sits in a nearly round badge, and a longer number widens it. The dot is round
 * because 3.5 is half of 7.
 */
const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
  },
  title: { flex: 1, minWidth: 0 },
  count: {
    minWidth: 24,
    alignItems: 'center',
    paddingHorizontal: 8,
    paddingVertical: 2,
    borderRadius: 12,
    backgroundColor: desktopChrome.accent,
  },
  countText: { ...typography.caption1, fontWeight: '700', color: ON_FILL },
  pills: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    gap: 6,
    paddingHorizontal: spacing.md,
    paddingBottom: spacing.sm,
  },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: 10,
  },
  dot: { width: 7, height: 7, borderRadius: 3.5 },
});
