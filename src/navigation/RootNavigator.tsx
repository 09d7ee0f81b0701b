// The top of the interface: it starts the authentication store, shows the one root route that fits its state, and lays
// the banners, the data gate and the lock over it.
import { DarkTheme, DefaultTheme, NavigationContainer, type Theme } from '@react-navigation/native';
import { useEffect, useMemo, useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext, useSafeAreaInsets } from 'react-native-safe-area-context';
import { useShallow } from 'zustand/react/shallow';
import { useDatabaseReady } from '../components/hooks/useDatabaseReady';
import { usePalette } from '../components/hooks/usePalette';
import { releaseCoveredFocus, setFocusRestoreGuard } from '../components/page/focusHandoff';
import { logger } from '../ground/logger/logger';
import { AppDataGate } from '../screens/shell/dataGate/AppDataGate';
import { wantsMainRoute } from '../screens/shell/dataGate/wantsMainRoute';
import type { AuthState } from '../stores/auth/AuthState';
import { useAuthStore } from '../stores/auth/useAuthStore';
import { useEnvPickerStore } from '../stores/auth/useEnvPickerStore';
import { useAppColorScheme } from '../stores/useAppearanceStore';
import { Cover } from './root/Cover';
import { chooseRootRoute } from './root/chooseRootRoute';
import { LockOverlay } from './root/LockOverlay';
import { RootLoading, useEmergencyEscape } from './root/RootLoading';
import { RootRoutes } from './root/RootRoutes';
import { TopBanners, useShownBanners } from './root/TopBanners';
import { useAppStateHandler } from './root/useAppStateHandler';
import { useDeparture } from './root/useDeparture';
import { navigationRef, useRouteTracking } from './root/useRouteTracking';
import { useSignInRequests } from './root/useSignInRequests';
import { useSupportEligibility } from './root/useSupportEligibility';
import { useVersionGateBlock } from './root/useVersionGateBlock';

/**
 * RootLoading logs under this same name, so its warning about the emergency escape stands beside
 * the route lines from here.
 */
const log = logger.child('RootNavigator');

/** The window's title names the application, never what is on screen. */
const documentTitleFor = () => 'Vima ABA 3.0';
/**
 * Kept outside the component, so NavigationContainer gets the same object at every render.
 */
const DOCUMENT_TITLE = { formatter: documentTitleFor };

/**
 * Builds a new object at each call. useShallow compares it field by field, so RootNavigator
 * renders again only when one of these values changes; by identity alone every store update would
 * look like a change. A field that chooseRootRoute comes to read must be added here too.
 */
const rootFields = (state: AuthState) => ({
  isLoading: state.isLoading,
  isAuthenticated: state.isAuthenticated,
  isLocked: state.isLocked,
  isFastEnvSwitch: state.isFastEnvSwitch,
  isSwitchingEnv: state.isSwitchingEnv,
  envManagerMode: state.envManagerMode,
  needsPinEntry: state.needsPinEntry,
  needsSecurityRecovery: state.needsSecurityRecovery,
  needsSecuritySetup: state.needsSecuritySetup,
  needsInitialSync: state.needsInitialSync,
  sessionPreservedForReauth: state.sessionPreservedForReauth,
  isSignInOwed: state.isSignInOwed,
  userEmail: state.userEmail,
});

/**
 * All hooks stand above the early return for loading: they have to run in the same order at each
 * render, and the start of the store and the emergency timer are needed during that very wait.
 */
export function RootNavigator() {
  const { isBlocked } = useVersionGateBlock();
  const auth = useAuthStore(useShallow(rootFields));
  const storedAccounts = useEnvPickerStore((state) => state.discoveredEnvs.length);
  const isSupportEligible = useSupportEligibility();
  const isDatabaseReady = useDatabaseReady();
  const { background } = usePalette();
  // A version block outranks the lock. The blocked route is ForceUpdate, and a lock drawn over it
  // would hide it.
  const isLockShown = auth.isAuthenticated && auth.isLocked && !isBlocked;
  const isDataGateShown = !auth.isLoading && !isDatabaseReady && wantsMainRoute(auth, isBlocked);

  // Runs once after the first mount. The void drops the result, which React would otherwise take
  // for the effect's cleanup.
  useEffect(() => void useAuthStore.getState().initialize(), []);
  useSignInRequests();
  useAppStateHandler(isBlocked);
  useEmergencyEscape(auth.isLoading);
  useFocusGuard(auth.isLocked, isDataGateShown);
  useDeparture();
  useReturnFromManager();
  useRouteInputsLine(
    `signedIn=${auth.isAuthenticated} locked=${isLockShown} pinEntry=${auth.needsPinEntry} ` +
      `setup=${auth.needsSecuritySetup} recovery=${auth.needsSecurityRecovery} ` +
      `switching=${auth.isSwitchingEnv} fastSwitch=${auth.isFastEnvSwitch} ` +
      `initialSync=${auth.needsInitialSync} manager=${auth.envManagerMode ?? 'none'} envs=${storedAccounts} ` +
      `supportEligible=${isSupportEligible} loading=${auth.isLoading} dataGate=${isDataGateShown}`,
  );

  // Loading replaces the whole tree, NavigationContainer included. Should isLoading turn true
  // again later, the mounted screens go and navigation starts afresh afterwards.
  if (auth.isLoading) {
    return (
      <View style={[styles.window, { backgroundColor: background }]}>
        <RootLoading />
      </View>
    );
  }
  // isSupportEligible goes in with its three values: null means unknown, and chooseRootRoute then
  // goes by the remembered email.
  const route = chooseRootRoute({
    isVersionBlocked: isBlocked,
    auth,
    hasStoredAccounts: storedAccounts > 0,
    isSupportEligible,
  });
  // isInUse isn't the opposite of isLockShown. A signed-in, unlocked user with a blocked version
  // has false for both, and so has anybody signed out.
  return (
    <RootLayers
      route={route}
      isLockShown={isLockShown}
      isDataGateShown={isDataGateShown}
      isInUse={auth.isAuthenticated && !auth.isLocked && !isBlocked}
    />
  );
}

interface RootLayersProps {
  readonly route: ReturnType<typeof chooseRootRoute>;
  readonly isLockShown: boolean;
  readonly isDataGateShown: boolean;
  readonly isInUse: boolean;
}

/**
 * The navigator stays mounted under both covers, so screens keep their state while the gate or the
 * lock is up. Where the covers stand in this tree doesn't decide what is on top: each is a portal
 * into the page's body, and its level there (90,000 for the gate, 95,000 for the lock) puts the
 * lock above the gate.
 */
function RootLayers({ route, isLockShown, isDataGateShown, isInUse }: RootLayersProps) {
  const { background } = usePalette();
  const theme = useNavigationTheme();
  const insets = useSafeAreaInsets();
  const banners = useShownBanners();
  const { rootRoute, onReady, onStateChange } = useRouteTracking(isLockShown, isInUse);
  // One of these three banners already keeps clear of the system's area at the top. Screens below
  // then get a top inset of 0, or the gap would appear twice: with insets of 47 at the top and 34
  // at the bottom they see 0 and 34.
  const hasTopBanner = banners.support || banners.staging || banners.deadSession;
  return (
    <View style={[styles.window, { backgroundColor: background }]}>
      <TopBanners
        shown={banners}
        onChangeEnvironment={rootRoute === 'Main' ? openEnvironmentSettings : undefined}
      />
      <View style={styles.window}>
        <SafeAreaInsetsContext.Provider value={hasTopBanner ? { ...insets, top: 0 } : insets}>
          <NavigationContainer
            ref={navigationRef}
            theme={theme}
            documentTitle={DOCUMENT_TITLE}
            onReady={onReady}
            onStateChange={onStateChange}
          >
            <RootRoutes route={route} />
          </NavigationContainer>
        </SafeAreaInsetsContext.Provider>
      </View>
      {isDataGateShown ? (
        <Cover name="dataGate">
          <AppDataGate />
        </Cover>
      ) : null}
      {isLockShown ? (
        <Cover name="lock">
          <LockOverlay />
        </Cover>
      ) : null}
    </View>
  );
}

/**
 * Only the background differs from the library's theme. The memo keeps the object's identity until
 * the scheme or that colour changes, so that what reads the theme isn't rendered again with each
 * render of RootLayers.
 */
function useNavigationTheme(): Theme {
  const scheme = useAppColorScheme();
  const { background } = usePalette();
  return useMemo(() => {
    const base = scheme === 'dark' ? DarkTheme : DefaultTheme;
    return { ...base, colors: { ...base.colors, background } };
  }, [scheme, background]);
}

/**
 * Handed to the banner only while the root route is Main. The root stack holds a single route, so
 * under another one there would be no Main to navigate to.
 */
function openEnvironmentSettings(): void {
  // Over the tab's first screen, also when that hasn't been shown yet: the way back would lead out of the tab otherwise.
  const params = { screen: 'Environment', initial: false } as const;
  navigationRef.navigate('Main', { screen: 'SettingsTab', params });
}

/** A covered field gets its focus back once the user can see it. */
function useFocusGuard(isLocked: boolean, isDataGateShown: boolean): void {
  // The gate gives the focus back while it goes: it must not be taken for one that is still there.
  const isGateShown = useRef(isDataGateShown);
  // Set while rendering, not in an effect: Cover's cleanup runs in the commit that follows, before
  // passive effects, and would still find the old value.
  isGateShown.current = isDataGateShown;
  // Registered once, yet never stale: the function reads the ref and the store when it is asked.
  useEffect(() => setFocusRestoreGuard(() => isGateShown.current || useAuthStore.getState().isLocked), []);
  useEffect(() => {
    if (!isLocked) releaseCoveredFocus();
  }, [isLocked]);
}

/** The tab that the accounts list returns to counts once. */
function useReturnFromManager(): void {
  // RootRoutes passes this tab to Main as its initial parameter. The clearing waits for an effect,
  // so the render that sees the manager closed can still read the tab.
  const isOwed = useAuthStore((state) => state.envManagerReturnTab !== null && state.envManagerMode === null);
  useEffect(() => {
    if (isOwed) useAuthStore.getState().clearEnvManagerReturn();
  }, [isOwed]);
}

/**
 * The effect compares the finished text, so a render that changes none of the inputs writes
 * nothing. The caller leaves the email out of the line.
 */
function useRouteInputsLine(line: string): void {
  useEffect(() => log.note(`route inputs: ${line}`), [line]);
}

const styles = StyleSheet.create({ window: { flex: 1 } });
