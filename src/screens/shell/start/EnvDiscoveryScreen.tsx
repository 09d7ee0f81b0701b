import { LoadingProgress } from './LoadingProgress';

const DISCOVERY_MESSAGE = 'Looking up your environments…';
/** While the identity provider's window is open. */
export const SIGN_IN_MESSAGE = 'Opening secure sign-in…';

/** Shows while a sign-in opens or looks up where the person may work. */
export function EnvDiscoveryScreen({ message = DISCOVERY_MESSAGE }: { readonly message?: string }) {
  return (
    <LoadingProgress
      testID="env-discovery-screen"
      title="Signing You In"
      message={message}
      hint="This only takes a moment."
    />
  );
}
