// The first card of the home screen: the running session, else the next one of today, and the way to today's schedule.

import { useIsFocused } from '@react-navigation/native';
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useOnForeground } from '../../../components/hooks/useOnForeground';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { ListChevron } from '../../../components/lists/ListChevron';
import { presentTime } from '../../../ground/platform/serverClock';
import { borderRadius, spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import type { SessionTab } from '../todos/HomeTodoGroup';
import { pickTodaySession, type TodaySession } from './pickTodaySession';
import { TodaySessionDetails } from './TodaySessionDetails';
import { scheduleMeta } from './todayTexts';

/**
 * Keeps a clock of its own and derives the card from it: each tick gives a new time, from which
 * the session to show is picked again, so the card can move from one session to the next without
 * new props. Whether that session is running in turn sets the pace of the clock. The details
 * appear only when there is a session; the link to the schedule stays in either case and says how
 * much else there is today.
 */
export interface TodaySessionCardProps {
  readonly sessions: readonly Session[];
  readonly onOpenSession: (id: string, tab?: SessionTab) => void;
  readonly onOpenSchedule: () => void;
}

/**
 * The elapsed time shows seconds, so a running session needs a tick each second. The countdown
 * shows whole minutes, for which 30 seconds are fine enough.
 */
const RUNNING_CLOCK_MS = 1000;
const IDLE_CLOCK_MS = 30_000;

export function TodaySessionCard({ sessions, onOpenSession, onOpenSchedule }: TodaySessionCardProps) {
  const [now, setNow] = useState(presentTime);
  const today = useMemo(() => pickTodaySession(sessions, now), [sessions, now]);
  const isRunning = today.state === 'in-progress';
  // Home stays below the other tabs for hours, where nobody sees the seconds go by.
  const isFocused = useIsFocused();
  // A change of isRunning or isFocused clears the old interval before the next one starts, so
  // there is one clock at a time, and none while the screen is out of focus.
  useEffect(() => {
    if (!isFocused) return undefined;
    // Without this the card would keep the time of its last tick until the new interval first
    // fires, up to 30 seconds later.
    setNow(presentTime());
    const clock = setInterval(() => setNow(presentTime()), isRunning ? RUNNING_CLOCK_MS : IDLE_CLOCK_MS);
    return () => clearInterval(clock);
  }, [isRunning, isFocused]);
  useOnForeground(() => setNow(presentTime()));

  const palette = usePalette();
  // False when nothing runs, which a style array skips. The body keeps its transparent border of
  // the same width then, so the content doesn't shift when a session starts.
  const runningStyle = isRunning && {
    borderColor: withAlpha(palette.primary, 0.4),
    backgroundColor: withAlpha(palette.primary, 0.05),
  };
  return (
    <View style={[styles.card, { backgroundColor: palette.surface }]}>
      <View style={[styles.body, runningStyle]}>
        {today.session && today.state ? (
          <TodaySessionDetails
            session={today.session}
            state={today.state}
            now={now}
            onOpenSession={onOpenSession}
          />
        ) : null}
        <ScheduleLink today={today} onPress={onOpenSchedule} />
      </View>
    </View>
  );
}

function ScheduleLink({ today, onPress }: { readonly today: TodaySession; readonly onPress: () => void }) {
  const palette = usePalette();
  const meta = scheduleMeta(today);
  // Without a session nothing stands above the link, so there is nothing to divide it from; the
  // null is skipped as a style.
  const line = today.session && { borderTopWidth: 1, borderTopColor: palette.separatorLight };
  return (
    <Touchable
      testID="home-session-card-schedule"
      accessibilityRole="button"
      accessibilityLabel={meta ? `Today's schedule, ${meta}` : "Today's schedule"}
      onPress={onPress}
      style={[styles.schedule, line]}
    >
      <Icon name="calendar-outline" size={18} color={palette.primaryTextStrong} />
      <Text style={[typography.callout, { color: palette.text }]}>Today's schedule</Text>
      <Text numberOfLines={1} style={[typography.subhead, styles.meta, { color: palette.textSecondary }]}>
        {meta}
      </Text>
      <ListChevron />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  card: { marginHorizontal: spacing.md, marginVertical: spacing.sm, borderRadius: borderRadius.md },
  body: { borderWidth: 1, borderColor: 'transparent', borderRadius: borderRadius.md },
  schedule: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
  meta: { flex: 1, textAlign: 'right' },
});
