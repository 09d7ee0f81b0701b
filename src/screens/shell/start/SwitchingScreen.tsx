// Shows while the app switches to another account. For another person's account that begins with their sign-in, which takes
// as long as they type: nothing is being set up then, and nothing is slow.
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { EnvDiscoveryScreen, SIGN_IN_MESSAGE } from './EnvDiscoveryScreen';
import { InitialSyncScreen } from './InitialSyncScreen';

export function SwitchingScreen() {
  const isSigningIn = useAuthStore((state) => state.authenticating);
  return isSigningIn ? (
    <EnvDiscoveryScreen message={SIGN_IN_MESSAGE} />
  ) : (
    <InitialSyncScreen autoStart={false} />
  );
}
