// What shows while start-up or a sign-in is still deciding. The first such wait can't last for ever.
import { useEffect, useRef, useState } from 'react';
import { AppState, type AppStateStatus } from 'react-native';
import { logger } from '../../ground/logger/logger';
import { EnvDiscoveryScreen, SIGN_IN_MESSAGE } from '../../screens/shell/start/EnvDiscoveryScreen';
import { StartupSplash } from '../../screens/shell/start/StartupSplash';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { landingScreens } from '../stacks/landingScreens';
import { preloadScreens } from '../stacks/lazyScreen';

/**
 * The warning in escapeFromLoading spells this out as 90s; change both together.
 */
const EMERGENCY_ESCAPE_MS = 90_000;

const log = logger.child('RootNavigator');

/**
 * Discovery wins over signing in when both flags are set. With neither, and no message after three
 * seconds, the splash reads "Starting up... (3s)".
 */
export function RootLoading() {
  const discoveringEnvs = useAuthStore((state) => state.discoveringEnvs);
  const authenticating = useAuthStore((state) => state.authenticating);
  const loadingMessage = useAuthStore((state) => state.loadingMessage);
  const seconds = useSeconds();
  // The sign-in screen is fetched during the wait, so it can be ready if the wait ends there.
  useEffect(() => void preloadScreens([landingScreens.Login]), []);
  if (discoveringEnvs) return <EnvDiscoveryScreen />;
  if (authenticating) return <EnvDiscoveryScreen message={SIGN_IN_MESSAGE} />;
  return <StartupSplash message={`${loadingMessage ?? 'Starting up...'} (${seconds}s)`} />;
}

function useSeconds(): number {
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    // Counts from the previous value, because this closure keeps the first render's 0 and would
    // stop at 1.
    const clock = setInterval(() => setSeconds((count) => count + 1), 1000);
    return () => clearInterval(clock);
  }, []);
  return seconds;
}

/** Ends the app's first wait after a minute and a half in the foreground, whatever it waits for. */
export function useEmergencyEscape(isLoading: boolean): void {
  const isFirstWait = useRef(true);
  useEffect(() => {
    if (!isLoading) {
      isFirstWait.current = false;
      // Clears the text so that a later wait doesn't open with an old one. The check spares
      // subscribers a needless update.
      if (useAuthStore.getState().loadingMessage !== null) useAuthStore.setState({ loadingMessage: null });
      return undefined;
    }
    if (!isFirstWait.current) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Each change starts the full time again: 60 seconds in front, a spell in the background and a
    // return give another 90, not 30.
    const arm = (state: AppStateStatus) => {
      clearTimeout(timer);
      if (state !== 'background') timer = setTimeout(escapeFromLoading, EMERGENCY_ESCAPE_MS);
    };
    // The listener reports changes only, so the present state has to be armed by hand.
    arm(AppState.currentState);
    const subscription = AppState.addEventListener('change', arm);
    return () => {
      clearTimeout(timer);
      subscription.remove();
    };
  }, [isLoading]);
}

/**
 * Stops nothing that is still running; RootNavigator simply picks a route from the fields as they
 * stand.
 */
function escapeFromLoading(): void {
  log.warn('emergency escape: forcing isLoading=false after 90s');
  useAuthStore.setState({ isLoading: false });
}
