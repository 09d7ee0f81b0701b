// The first screen of the Home tab: today's session and what waits for the user. It keeps the home lists fresh for as long as
// it is there.
import { type NavigationProp, useFocusEffect, useNavigation } from '@react-navigation/native';
import { useCallback, useEffect } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { useShallow } from 'zustand/react/shallow';
import { DesktopPageToolbar } from '../../components/headers/DesktopPageToolbar';
import { HeaderActionButton } from '../../components/headers/HeaderActionButton';
import { useOnForeground } from '../../components/hooks/useOnForeground';
import { useOnSessionsChanged } from '../../components/hooks/useOnSessionsChanged';
import { usePalette } from '../../components/hooks/usePalette';
import { useOnNewDay } from '../../components/hooks/useToday';
import { usePullToRefresh } from '../../components/lists/usePullToRefresh';
import { useIsDesktop } from '../../components/page/layoutHooks';
import { DESKTOP_CONTENT_MAX_WIDTH, IS_WEB_LAYOUT } from '../../ground/theme/layoutConstants';
import { spacing } from '../../ground/theme/themeTokens';
import type { HomeParams, TabParams } from '../../routes/routes';
import { onSyncLanded } from '../../services/sync/onSyncLanded';
import { CARE_PLAN_PERMISSION_NOTICE, observeSyncNotices } from '../../services/sync/status/syncNotices';
import { useSupportSessionStore } from '../../stores/auth/useSupportSessionStore';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { resendVerificationShown } from '../../stores/syncMessages';
import { listTrouble, useSyncStore } from '../../stores/useSyncStore';
import { HomeGreeting, HomeTopInset } from './HomeGreeting';
import { HomeSkeleton } from './HomeSkeleton';
import { loadWhileInFront } from './loadWhileInFront';
import { HomeNoticeBanner, HomeNoticeCard } from './notices/HomeNoticeCard';
import { chooseBanner, chooseMainState, type HomeMainState, type HomeNotice } from './notices/homeNotices';
import { useNoticeActions } from './notices/useNoticeActions';
import { TodaySessionCard } from './today/TodaySessionCard';
import { homeTodoTotal } from './todos/buildHomeTodoGroups';
import { HomeTodoList, type HomeTodoListProps } from './todos/HomeTodoList';
import { NO_SESSIONS, useHomeTodoGroups } from './todos/useHomeTodoGroups';
import { useHomeNavigation } from './useHomeNavigation';
import { useSeriesResults } from './useSeriesResults';

/**
 * Brings together the lists of the home store, the troubles of the sync store and whether a
 * support session runs. They become one situation, from which both the main part and the banner
 * above it are chosen, so the two rest on the same facts. Reading is kept apart from showing: the
 * triggers in useFreshDashboard only start reads, whose results reach the page through its
 * subscription to the home store. The screen itself lays out what was chosen and turns presses
 * into navigation or notice actions.
 */
type Navigation = NavigationProp<HomeParams & TabParams>;

export function HomeDashboardScreen() {
  useFreshDashboard();
  useSeriesResults();
  const navigation = useNavigation<Navigation>();
  const { openSession } = useHomeNavigation();
  const { sessions, todos, total, mainState, banner } = useHomeSituation();
  const actions = useNoticeActions();
  // One load serves both layouts: the control for pulling down goes to the scroll view, the action
  // to the button of the desktop toolbar.
  const { refreshControl, refreshAction } = usePullToRefresh(load);
  const isDesktop = useIsDesktop();
  const palette = usePalette();

  // Shared by the banner and the card, so a notice acts and shows itself busy in the same way in
  // either place.
  const noticeProps = (notice: HomeNotice) => ({
    notice,
    isBusy: actions.isBusy(notice.action),
    onPress: () => void actions.run(notice.action),
  });
  // With pop, a SessionsList already in that tab's stack is returned to instead of a second one
  // being put on top.
  const openSchedule = () =>
    navigation.navigate('SessionsTab', { screen: 'SessionsList', params: { viewMode: 'day' }, pop: true });
  // Sessions are null until read, and the card for today is then left out. An empty list still
  // shows it, because an empty array counts as true.
  return (
    <View testID="home-screen" style={[styles.screen, { backgroundColor: palette.background }]}>
      {isDesktop ? (
        <DesktopPageToolbar title="Home" actions={<HeaderActionButton action={refreshAction} />} />
      ) : (
        <HomeTopInset />
      )}
      <ScrollView
        testID="home-scroll"
        showsVerticalScrollIndicator={IS_WEB_LAYOUT}
        refreshControl={refreshControl}
        contentContainerStyle={[styles.content, isDesktop && styles.desktopContent]}
      >
        {isDesktop ? null : <HomeGreeting onOpenSettings={() => navigation.navigate('SettingsTab')} />}
        {banner ? <HomeNoticeBanner {...noticeProps(banner)} /> : null}
        {sessions ? (
          <TodaySessionCard sessions={sessions} onOpenSession={openSession} onOpenSchedule={openSchedule} />
        ) : null}
        <MainPart
          state={mainState}
          todos={todos}
          total={total}
          noticeProps={noticeProps}
          onOpen={(sectionKey) => navigation.navigate('HomeSectionList', { sectionKey })}
        />
      </ScrollView>
    </View>
  );
}

/**
 * Leaves out caughtUp, since MainPart derives it from the state and a caller could otherwise
 * contradict it.
 */
interface MainPartProps extends Omit<HomeTodoListProps, 'caughtUp'> {
  readonly state: HomeMainState;
  readonly noticeProps: (notice: HomeNotice) => Parameters<typeof HomeNoticeCard>[0];
}

/**
 * The order matters: 'pending' is a string too and must be caught first. After that anything that
 * isn't a string is a notice, and the strings left over lead to the list, with caughtUp true only
 * for the state of that name.
 */
function MainPart({ state, noticeProps, ...list }: MainPartProps) {
  if (state === 'pending') return <HomeSkeleton />;
  if (typeof state !== 'string') return <HomeNoticeCard {...noticeProps(state)} />;
  return <HomeTodoList {...list} caughtUp={state === 'caughtUp'} />;
}

/**
 * Looks the function up in the store at each call, so a load replaced there later is the one used.
 * Defined outside the components, it also stays the same between renders.
 */
const load = () => useHomeDashboardStore.getState().load();

/**
 * The selector builds a new object each time, so useShallow is needed to compare its fields
 * instead. With the time of reading taken out, a read that changes nothing else causes no render.
 */
function useHomeSituation() {
  // When the caregivers' queue was read isn't shown here.
  const home = useHomeDashboardStore(useShallow(({ caregiverSignaturesReadAt: _, ...shown }) => shown));
  const sync = useSyncStore(useShallow(listTrouble));
  const isSupportSession = useSupportSessionStore((state) => state.sessionId !== null);
  // NO_SESSIONS stands in for null only while grouping. The situation below keeps the null, so
  // lists not yet read can be told from empty ones.
  const todos = useHomeTodoGroups(home.sessions ?? NO_SESSIONS);
  const total = homeTodoTotal(todos);
  const { pullRefusal, pullRefusalLinkSent } = sync;
  const resendShown = resendVerificationShown(pullRefusal, pullRefusalLinkSent, isSupportSession);
  const situation = { ...home, ...sync, resendShown, todoTotal: total };
  return {
    sessions: home.sessions,
    todos,
    total,
    mainState: chooseMainState(situation),
    banner: chooseBanner(situation),
  };
}

/** Reads the lists whenever they may have changed. */
function useFreshDashboard(): void {
  // Loading on focus doesn't happen when the screen is mounted behind another one. The effect
  // after it fills that gap with a first load, and its check of isFocused prevents a double read
  // when the screen is in front.
  const { isFocused } = useNavigation();
  useFocusEffect(useCallback(loadWhileInFront, []));
  useEffect(() => {
    if (!isFocused()) void load();
  }, [isFocused]);
  // Also behind another tab: their number stands on the tab itself.
  useEffect(() => onSyncLanded(() => void useHomeDashboardStore.getState().followSync()), []);
  // Asks only for what follows from changed sessions, where the triggers below read everything
  // again.
  useOnSessionsChanged(() => void useHomeDashboardStore.getState().followSessions());
  // Time may have passed in the background without a timer or a sync to tell of it, so a return
  // reads all lists.
  useOnForeground(() => void load());
  // The lists end with the day on which they were read.
  useOnNewDay(() => void load());
  // Reads again on sync notices, except the one about care plan permission. What
  // observeSyncNotices returns is handed to React as the clean-up, so the observer ends with the
  // screen.
  useEffect(
    () =>
      observeSyncNotices((text) => {
        if (text !== CARE_PLAN_PERMISSION_NOTICE) void load();
      }),
    [],
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { paddingBottom: spacing.xl },
  desktopContent: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
});
