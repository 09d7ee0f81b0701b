// What a signed-in user sees: one stack per tab, with a tab bar below or the side rail at the left. It also owns the work
// that runs for as long as somebody is signed in.
import type { BottomTabNavigationOptions } from '@react-navigation/bottom-tabs';
import { createBottomTabNavigator } from '@react-navigation/bottom-tabs';
import type { ReactNode } from 'react';
import { useEffect, useMemo, useRef } from 'react';
import { StyleSheet } from 'react-native';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { useFeatureFlagRevision } from '../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../components/hooks/usePalette';
import { useIsDesktop, useIsLowWindow } from '../../components/page/layoutHooks';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { TAB_BAR_HEIGHT } from '../../ground/theme/layoutConstants';
import { colors } from '../../ground/theme/themeTokens';
import type { TabParams } from '../../routes/routes';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useChromeScheme } from '../../stores/useAppearanceStore';
import { preloadScreens } from '../stacks/lazyScreen';
import { DesktopTabBar } from './DesktopTabBar';
import { TabIcon } from './TabIcon';
import { unreadLabel, useUnreadCount } from './tabBadges';
import { TABS } from './tabTable';
import { useMainTabsWork } from './useMainTabsWork';

const Tab = createBottomTabNavigator<TabParams>();

export function MainTabs() {
  useMainTabsWork();
  useEffect(preloadWhenIdle, []);
  const tabs = useShownTabs();
  const unread = useUnreadCount();
  const screenOptions = useScreenOptions();
  const hasRail = useHasRail();
  return (
    <SceneInsets>
      <Tab.Navigator
        screenOptions={screenOptions}
        tabBar={hasRail ? (props) => <DesktopTabBar {...props} /> : undefined}
      >
        {tabs.map((tab) => (
          <Tab.Screen
            key={tab.name}
            name={tab.name}
            component={tab.stack}
            options={{
              // Its screen keeps the number on the tab true, also where another tab is opened first.
              lazy: tab.name !== 'HomeTab',
              title: tab.label,
              tabBarButtonTestID: tab.testID,
              tabBarAccessibilityLabel:
                tab.name === 'MessagesTab' && unread > 0 ? `Messages, ${unreadLabel(unread)}` : tab.label,
              tabBarIcon: ({ focused, color }) => <TabIcon tab={tab} focused={focused} color={color} />,
            }}
          />
        ))}
      </Tab.Navigator>
    </SceneInsets>
  );
}

/** Home is there from one sign-in to the next; Messages follows its switch at once. */
function useShownTabs() {
  useFeatureFlagRevision();
  const userEmail = useAuthStore((state) => state.userEmail);
  const userId = useAuthStore((state) => state.userId);
  // biome-ignore lint/correctness/useExhaustiveDependencies: decided anew for each user
  const hasHome = useMemo(() => featureFlagService.isEnabled('enableHomeDashboard'), [userEmail, userId]);
  const hasMessages = featureFlagService.isEnabled('enableMessagesPreview');
  return TABS.filter(
    ({ name }) => (name !== 'HomeTab' || hasHome) && (name !== 'MessagesTab' || hasMessages),
  );
}

/** A bar below takes height, which an enlarged window lacks. */
function useHasRail(): boolean {
  const isLow = useIsLowWindow();
  return useIsDesktop() || isLow;
}

function useScreenOptions(): BottomTabNavigationOptions {
  const hasRail = useHasRail();
  const scheme = useChromeScheme();
  const { background } = usePalette();
  const { bottom } = useSafeAreaInsets();
  return useMemo(() => {
    const chrome = colors[scheme];
    const common = { headerShown: false, sceneStyle: { backgroundColor: background } };
    // Behind the screens in the page, as the bar below them: a window that crosses the breakpoint would move the screens
    // otherwise, and with that lose their scroll positions and the focus. The rail puts itself at the left.
    if (hasRail) return { ...common, tabBarPosition: 'right' };
    return {
      ...common,
      tabBarActiveTintColor: chrome.primaryTextStrong,
      tabBarInactiveTintColor: chrome.textTertiaryStrong,
      tabBarLabelPosition: 'below-icon',
      tabBarLabelStyle: styles.label,
      tabBarStyle: {
        height: TAB_BAR_HEIGHT + bottom,
        paddingTop: 4,
        paddingBottom: bottom,
        backgroundColor: chrome.tabBarBackground,
        borderTopWidth: StyleSheet.hairlineWidth,
        borderTopColor: chrome.separator,
        elevation: 0,
        shadowOpacity: 0,
      },
    };
  }, [hasRail, scheme, background, bottom]);
}

/** A top inset once seen stays, so that a banner coming or going doesn't move what the user reads. */
function SceneInsets({ children }: { readonly children: ReactNode }) {
  const insets = useSafeAreaInsets();
  const hasRail = useHasRail();
  const lastTop = useRef(0);
  if (insets.top > 0) lastTop.current = insets.top;
  const top = lastTop.current;
  const bottom = hasRail ? insets.bottom : 0;
  const value = useMemo(() => ({ ...insets, top, bottom }), [insets, top, bottom]);
  return <SafeAreaInsetsContext.Provider value={value}>{children}</SafeAreaInsetsContext.Provider>;
}

function preloadWhenIdle(): () => void {
  const handle = requestIdleCallback(() => void preloadScreens());
  return () => cancelIdleCallback(handle);
}

const styles = StyleSheet.create({ label: { fontFamily: 'System', fontSize: 10, fontWeight: '600' } });
