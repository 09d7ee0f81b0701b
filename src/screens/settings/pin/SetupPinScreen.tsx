/*
 * Lets the user choose a first PIN through the shared NewPinScreen. It brings its own texts and
 * test IDs, and it saves by calling the auth store's setupSecurityChoice with "pin" as the choice
 * and the entered digits beside it.
 */
import { logger } from '../../../ground/logger/logger';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { NewPinScreen } from './NewPinScreen';

const STEPS = {
  new: { heading: 'Set Your PIN', subtitle: 'Choose a 4-digit PIN to unlock the app' },
  confirm: { heading: 'Confirm Your PIN', subtitle: 'Enter the same 4 digits again' },
};

const log = logger.child('SetupPinScreen');

/** Gives a device without a PIN its first one. */
export function SetupPinScreen() {
  const setupSecurityChoice = useAuthStore((state) => state.setupSecurityChoice);
  return (
    <NewPinScreen
      title="Set up PIN"
      steps={STEPS}
      save={(pin) => setupSecurityChoice('pin', pin)}
      success={{ title: 'PIN Set', message: 'Your PIN has been set up.' }}
      failureText="Could not set your PIN. Please try again."
      testIDPrefix="setup-pin"
      log={log}
    />
  );
}
