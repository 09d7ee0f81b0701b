// The rows of a day list beside its sessions: the heading of a day, and what stands for a day without sessions.
import { format, isToday } from 'date-fns';
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SECTION_HEADER_H } from '../../../config/constants';
import { lightTheme, spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';
import { parseStoredDay } from '../../../shared/time/calendarDates';

export interface SessionDaySectionHeaderProps {
  /** "yyyy-MM-dd" */
  readonly date: string;
  /** The day whose heading floats at the top of the list. */
  readonly stuckDate: string | null;
}

export function SessionDaySectionHeader({ date, stuckDate }: SessionDaySectionHeaderProps) {
  const isPresent = isToday(parseStoredDay(date));
  return <DayHeading date={date} isPresent={isPresent} isHighlighted={isPresent || stuckDate === date} />;
}

interface DayHeadingProps {
  readonly date: string;
  readonly isPresent: boolean;
  readonly isHighlighted: boolean;
}

/** A list that scrolls past a day draws two headings anew, not those of the whole month. */
const DayHeading = memo(function DayHeading({ date, isPresent, isHighlighted }: DayHeadingProps) {
  return (
    <View style={styles.header}>
      <Text
        accessibilityRole="header"
        style={[
          styles.heading,
          { color: isHighlighted ? lightTheme.primaryTextStrong : lightTheme.textSecondary },
        ]}
      >
        {isPresent ? 'Today, ' : ''}
        {format(parseStoredDay(date), 'EEEE, MMMM d')}
      </Text>
    </View>
  );
});

export interface EmptyDayCardProps {
  readonly theme?: ThemePalette;
  /** Before the day's sessions are loaded the card says nothing. */
  readonly isLoaded?: boolean;
  /** Filters leave sessions out, maybe of this day. */
  readonly isFiltered?: boolean;
}

export function EmptyDayCard({ theme = lightTheme, isLoaded = true, isFiltered }: EmptyDayCardProps) {
  return (
    <View testID="empty-day-card" style={[styles.empty, { backgroundColor: theme.surface }]}>
      {isLoaded ? (
        <Text style={[typography.subhead, { color: theme.textTertiaryStrong }]}>
          {isFiltered ? 'No sessions match the filters' : 'No sessions scheduled'}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  // A floating heading covers the rows that pass below it.
  header: {
    height: SECTION_HEADER_H,
    paddingTop: 16,
    paddingBottom: 4,
    paddingHorizontal: spacing.md,
    backgroundColor: lightTheme.background,
  },
  heading: { fontSize: 15, lineHeight: 20, fontWeight: '600' },
  empty: {
    alignItems: 'center',
    justifyContent: 'center',
    height: 58,
    marginVertical: 3,
    marginHorizontal: spacing.md,
    borderRadius: 12,
  },
});
