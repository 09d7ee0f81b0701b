// The root component: what every screen depends on, around the root navigator and the floating feedback button.
import { StatusBar } from 'react-native';
import { type Metrics, SafeAreaProvider } from 'react-native-safe-area-context';
import { useIsDesktop } from './components/page/layoutHooks';
import { CopyMenuProvider } from './components/toasts/CopyMenuProvider';
import { ToastProvider } from './components/toasts/ToastProvider';
import { TAB_BAR_HEIGHT } from './ground/theme/layoutConstants';
import { RootNavigator } from './navigation/RootNavigator';
import { FeedbackFab } from './screens/shell/feedback/FeedbackFab';
import { FeedbackHost } from './screens/shell/feedback/FeedbackHost';
import { RootErrorBoundary } from './screens/shell/RootErrorBoundary';
import { type LaunchProperties, readLaunchProperties } from './startup/launchProperties';
import { useLaterParts } from './startup/useLaterParts';
import { useSeedScenario } from './startup/useSeedScenario';
import { useAuthStore } from './stores/auth/useAuthStore';
import { useAppColorScheme } from './stores/useAppearanceStore';

/** Until the window has been measured: the provider would draw its first frame empty. */
const WHOLE_WINDOW: Metrics = {
  frame: { x: 0, y: 0, width: window.innerWidth, height: window.innerHeight },
  insets: { top: 0, right: 0, bottom: 0, left: 0 },
};

/**
 * The call stands in the body, not in an effect, because React renders the components below only
 * after this function returns. It runs again at each render of App.
 */
export function App(properties: LaunchProperties) {
  // Before anything below reads the environment.
  readLaunchProperties(properties);
  // The boundary is outermost, so that an error thrown while a provider renders reaches it too.
  return (
    <RootErrorBoundary>
      <SafeAreaProvider initialMetrics={WHOLE_WINDOW}>
        <ToastProvider>
          <CopyMenuProvider>
            <FeedbackHost>
              <Window />
            </FeedbackHost>
          </CopyMenuProvider>
        </ToastProvider>
      </SafeAreaProvider>
    </RootErrorBoundary>
  );
}

/**
 * A component of its own, so that its hooks run beneath the providers and after the launch
 * properties are read. A change in what they watch renders this part again, not App.
 */
function Window() {
  const scheme = useAppColorScheme();
  const isDesktop = useIsDesktop();
  // All three must hold: someone signed in with needsInitialSync still true gives false, and the
  // feedback button gets visible={false}.
  const isInUse = useAuthStore(
    (state) => state.isAuthenticated && !state.isLoading && !state.needsInitialSync,
  );
  useLaterParts();
  useSeedScenario();
  // Any scheme but 'dark' gets dark status bar content. The button is told of TAB_BAR_HEIGHT at
  // the bottom except on desktop, where it gets 0.
  return (
    <>
      <StatusBar barStyle={scheme === 'dark' ? 'light-content' : 'dark-content'} />
      <RootNavigator />
      <FeedbackFab visible={isInUse} bottomChrome={isDesktop ? 0 : TAB_BAR_HEIGHT} />
    </>
  );
}
