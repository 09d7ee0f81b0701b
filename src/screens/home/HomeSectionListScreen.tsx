// The full list of one group of to-dos. It goes back by itself when the last one is done.
import {
  type RouteProp,
  useFocusEffect,
  useIsFocused,
  useNavigation,
  useRoute,
} from '@react-navigation/native';
import { useCallback, useEffect, useMemo } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { DesktopPageToolbar } from '../../components/headers/DesktopPageToolbar';
import { ScreenHeader } from '../../components/headers/ScreenHeader';
import { useMinuteClock } from '../../components/hooks/useMinuteClock';
import { usePalette } from '../../components/hooks/usePalette';
import { GroupedList } from '../../components/lists/GroupedList';
import { useRowsInReach } from '../../components/lists/useRowsInReach';
import { useIsDesktop } from '../../components/page/layoutHooks';
import { DESKTOP_CONTENT_MAX_WIDTH, IS_WEB_LAYOUT } from '../../ground/theme/layoutConstants';
import { spacing, typography } from '../../ground/theme/themeTokens';
import type { HomeParams } from '../../routes/routes';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { loadWhileInFront } from './loadWhileInFront';
import type { HomeTodoGroup, HomeTodoRow, HomeTodoSubgroup } from './todos/HomeTodoGroup';
import { todoRowSubtitleWithProviders, withTimesOfLikeRows } from './todos/homeTodoRows';
import { TodoListRow, TodoSubgroupHeading } from './todos/TodoListRow';
import { NO_SESSIONS, useHomeTodoGroups } from './todos/useHomeTodoGroups';
import { useHomeNavigation } from './useHomeNavigation';
import { type ProvidersBySession, useOverlappingProviders } from './useOverlappingProviders';

const MINUTE_MS = 60_000;
const SEPARATOR_INSET = spacing.md + 48 + spacing.smd;

export function HomeSectionListScreen() {
  const { sectionKey } = useRoute<RouteProp<HomeParams, 'HomeSectionList'>>().params;
  // `useFocusEffect` runs the returned release function when the screen loses focus or unmounts,
  // so the hold on the caregivers' retries lasts no longer than the screen is in front.
  useFocusEffect(useCallback(loadWhileInFront, []));
  const sessions = useHomeDashboardStore((state) => state.sessions);
  // Until the sessions are read, the shared empty list stands in, so the hook below gets the same
  // reference on each render. A `sectionKey` that matches no group gives undefined, and the screen
  // draws nothing.
  const group = useHomeTodoGroups(sessions ?? NO_SESSIONS).find(({ key }) => key === sectionKey);
  // The null check matters: before the first read a group can count 0 merely because nothing is
  // there yet, and the screen would close as soon as it opened. A group that isn't found doesn't
  // count as done.
  useLeaveWhenDone(sessions !== null && group?.count === 0);
  return group ? <SectionList group={group} /> : null;
}

/**
 * Focus is part of the condition and of the dependencies: when the last to-do is finished on a
 * screen above this one, the effect waits and goes back once this screen is in front again.
 */
function useLeaveWhenDone(isDone: boolean): void {
  const navigation = useNavigation();
  const isFocused = useIsFocused();
  useEffect(() => {
    if (isDone && isFocused) navigation.goBack();
  }, [isDone, isFocused, navigation]);
}

function SectionList({ group }: { readonly group: HomeTodoGroup }) {
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  const providers = useProvidersOf(group);
  // The limit counts rows across all the subgroups together, not per subgroup. `scrollProps` has
  // to reach the ScrollView below, since scrolling is what raises the limit.
  const { limit, scrollProps } = useRowsInReach(group.count);
  const drawn = useMemo(() => firstRows(group, limit), [group, limit]);
  return (
    <View testID="home-section-list-screen" style={[styles.screen, { backgroundColor: palette.background }]}>
      <Header title={group.title} />
      <ScrollView
        testID="home-section-list-scroll"
        showsVerticalScrollIndicator={IS_WEB_LAYOUT}
        {...scrollProps}
        contentContainerStyle={[styles.content, isDesktop && styles.desktopContent]}
      >
        <Text style={[typography.subhead, styles.inset, { color: palette.textSecondary }]}>
          {group.heading}
        </Text>
        {drawn.map(({ subgroup, rows }) => (
          <Subgroup
            key={subgroup.key}
            sectionKey={group.key}
            subgroup={subgroup}
            rows={rows}
            providers={providers}
          />
        ))}
      </ScrollView>
    </View>
  );
}

/**
 * Shares the limit out over the subgroups in their order. With a limit of 100 and subgroups of 60,
 * 70 and 5 rows it gives 60, 40 and none.
 */
function firstRows({ groups }: HomeTodoGroup, limit: number) {
  let left = limit;
  return groups.flatMap((subgroup) => {
    const rows = subgroup.rows.slice(0, left);
    // Lowered by what was really taken, so it stops at zero. A negative value would make the next
    // `slice` cut from the end of the rows instead of returning none.
    left -= rows.length;
    // A subgroup without drawn rows is left out altogether, so its heading doesn't appear before
    // its rows are in reach.
    return rows.length > 0 ? { subgroup, rows } : [];
  });
}

function Header({ title }: { readonly title: string }) {
  const navigation = useNavigation();
  const palette = usePalette();
  // The early return comes after the other hooks and this one is called unconditionally, so the
  // order of hooks stays the same when the layout switches between desktop and phone.
  if (useIsDesktop()) return <DesktopPageToolbar title={title} onBack={navigation.goBack} />;
  return (
    <>
      <ScreenHeader testID="home-section-list-header" backLabel="Home" onBack={navigation.goBack} />
      <Text accessibilityRole="header" style={[typography.title1, styles.inset, { color: palette.text }]}>
        {title}
      </Text>
    </>
  );
}

/** Who else works with the learners of the group's sessions. */
function useProvidersOf(group: HomeTodoGroup): ProvidersBySession {
  const sessions = useHomeDashboardStore((state) => state.sessions);
  // Built from all rows of the group, not just the drawn ones, so scrolling further doesn't change
  // the list of sessions whose providers are looked up. The memo keeps the same array until the
  // group or the sessions change.
  const shown = useMemo(() => {
    const ids = new Set(group.groups.flatMap(({ rows }) => rows.flatMap(sessionIdOf)));
    return (sessions ?? NO_SESSIONS).filter(({ id }) => ids.has(id));
  }, [group, sessions]);
  return useOverlappingProviders(shown);
}

/**
 * Returns a list of one or none so that `flatMap` can drop the rows that open something other than
 * a session.
 */
const sessionIdOf = ({ open }: HomeTodoRow): string[] => (open.kind === 'session' ? [open.id] : []);

interface SubgroupProps {
  readonly sectionKey: string;
  readonly subgroup: HomeTodoSubgroup;
  /** Those of its rows that are drawn. */
  readonly rows: readonly HomeTodoRow[];
  /**
   * Looked up by session id; a session without an entry simply has no names.
   */
  readonly providers: ProvidersBySession;
}

function Subgroup({ sectionKey, subgroup, rows, providers }: SubgroupProps) {
  const { key, title, alert } = subgroup;
  const { openTarget } = useHomeNavigation();
  const open = useCallback((row: HomeTodoRow) => openTarget(row.open), [openTarget]);
  // Works on the drawn rows, so it runs again when the limit grows. The providers' names go into
  // the subtitles first, and the times of like rows are worked out on the result.
  const shown = useMemo(
    () =>
      withTimesOfLikeRows(
        rows.map((row) => {
          const names = sessionIdOf(row).flatMap((id) => providers.get(id) ?? []);
          // The row is copied, not changed, because it belongs to the group that the store's data
          // was turned into. A row without names passes through as the same object.
          return names.length > 0 ? { ...row, subtitle: todoRowSubtitleWithProviders(row, names) } : row;
        }),
      ),
    [rows, providers],
  );
  return (
    <View testID={`home-section-list-${sectionKey}-${key}`}>
      <TodoSubgroupHeading title={title} count={subgroup.count} alert={alert} />
      {key === 'caregiver' ? <StaleHint /> : null}
      <GroupedList separatorInset={SEPARATOR_INSET}>
        {shown.map((row) => (
          <TodoListRow key={row.key} row={row} onPress={open} />
        ))}
      </GroupedList>
    </View>
  );
}

/** How old the caregivers' queue is while the server can't tell it. */
function StaleHint() {
  const isUnavailable = useHomeDashboardStore((state) => state.caregiverSignaturesUnavailable);
  const readAt = useHomeDashboardStore((state) => state.caregiverSignaturesReadAt);
  // `ReadAgo` is a component of its own so that the minute clock is used only while the hint is
  // drawn, and gets a time that is surely not null.
  return isUnavailable && readAt !== null ? <ReadAgo readAt={readAt} /> : null;
}

function ReadAgo({ readAt }: { readonly readAt: number }) {
  const palette = usePalette();
  const now = useMinuteClock(readAt);
  // Rounded down: 150,000 ms after reading it says 2 min. The floor of a small negative difference
  // would be -1, so a `readAt` slightly ahead of the clock is held at 0.
  const minutes = Math.max(0, Math.floor((now.getTime() - readAt) / MINUTE_MS));
  return (
    <Text
      testID="home-caregiver-stale-hint"
      style={[typography.caption1, styles.inset, { color: palette.textSecondary }]}
    >
      {`Updated ${minutes} min ago`}
    </Text>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { paddingBottom: spacing.xl },
  desktopContent: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
  inset: { paddingHorizontal: spacing.md, paddingTop: spacing.sm },
});
