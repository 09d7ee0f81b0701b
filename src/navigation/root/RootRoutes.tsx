// The root stack: exactly one route at a time, with the screen that belongs to it.
import { createStackNavigator, type StackNavigationOptions } from '@react-navigation/stack';
import type { ReactNode } from 'react';
import { Suspense, useEffect } from 'react';
import { isE2eAnimationDisabled } from '../../config/e2eMode';
import type { RootParams, RootRouteName, TabName } from '../../routes/routes';
import { EnterPinScreen } from '../../screens/shell/start/EnterPinScreen';
import { InitialSyncScreen } from '../../screens/shell/start/InitialSyncScreen';
import { SwitchingScreen } from '../../screens/shell/start/SwitchingScreen';
import { loadSyncEngine } from '../../services/sync/loadSyncEngine';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { AuthStack } from '../stacks/AuthStack';
import { accountScreens } from '../stacks/accountScreens';
import { landingScreens } from '../stacks/landingScreens';
import { lazyScreen, preloadScreens } from '../stacks/lazyScreen';

const Stack = createStackNavigator<RootParams>();

/**
 * Loaded on demand. Until it arrives the Suspense around each screen draws nothing.
 */
const MainTabs = lazyScreen(() => import('../tabs/MainTabs'), 'MainTabs');

/**
 * The Record type demands an entry for every route name, so a new route without a screen doesn't
 * compile. EnvManager and EnvPicker share one screen.
 */
const SCREENS: Readonly<Record<RootRouteName, () => ReactNode>> = {
  ForceUpdate: () => <accountScreens.ForceUpdate />,
  Main: () => <MainTabs />,
  EnvSwitch: () => <SwitchingScreen />,
  EnterPin: () => <EnterPinScreen />,
  EnvManager: () => <accountScreens.Environments />,
  SetupSecurity: () => <accountScreens.SetupSecurity />,
  Loading: () => <InitialSyncScreen />,
  EnvPicker: () => <accountScreens.Environments />,
  Auth: () => <AuthStack />,
};

/** What lies under these screens shows through. */
const TRANSPARENT: StackNavigationOptions = { cardStyle: { backgroundColor: 'transparent' } };

/**
 * Changing the route needs no navigate call. The stack's only screen gets another name and key, so
 * the navigator drops the old route and shows the new one, with no way back to it. The tab to
 * return to counts only for Main, and only when that route is created.
 */
export function RootRoutes({ route }: { readonly route: RootRouteName }) {
  const needsRecovery = useAuthStore((state) => state.isAuthenticated && state.needsSecurityRecovery);
  const returnTab = useAuthStore((state) => state.envManagerReturnTab);
  useEffect(preloadBehindTheGate, []);
  return (
    <Stack.Navigator
      screenOptions={{ headerShown: false }}
      screenLayout={({ children }) => <Suspense fallback={null}>{children}</Suspense>}
    >
      <Stack.Screen
        key={route}
        name={route}
        options={optionsFor(route, needsRecovery)}
        initialParams={route === 'Main' && returnTab ? { screen: returnTab as TabName } : undefined}
      >
        {SCREENS[route]}
      </Stack.Screen>
    </Stack.Navigator>
  );
}

/** While somebody signs in or types a PIN, which needs none of it, what comes next is fetched. */
function preloadBehindTheGate(): () => void {
  // Waits for an idle moment so as not to slow the screen in front. The sync engine follows once
  // the screens have loaded. Leaving cancels the callback only if it hasn't begun.
  const handle = requestIdleCallback(async () => {
    await preloadScreens([MainTabs, landingScreens.HomeDashboard]);
    // The first sync tries again, and tells.
    await loadSyncEngine().catch(() => undefined);
  });
  return () => cancelIdleCallback(handle);
}

/**
 * The order matters. SetupSecurity during recovery fades even where end-to-end tests switch
 * animation off; without recovery it gets 'none' there and slides in from the right otherwise.
 * EnterPin fades only outside those tests. EnvSwitch and Loading keep the default animation over a
 * transparent card.
 */
function optionsFor(route: RootRouteName, needsRecovery: boolean): StackNavigationOptions {
  if (route === 'SetupSecurity' && needsRecovery) return { animation: 'fade' };
  if (isE2eAnimationDisabled()) return { animation: 'none' };
  if (route === 'EnterPin') return { animation: 'fade' };
  if (route === 'SetupSecurity') return { animation: 'slide_from_right' };
  return route === 'EnvSwitch' || route === 'Loading' ? TRANSPARENT : {};
}
