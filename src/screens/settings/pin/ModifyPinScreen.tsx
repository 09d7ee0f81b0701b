/*
 * Lets the user replace the PIN, leaving the whole flow to NewPinScreen. It supplies the texts for
 * both steps, the messages for success and failure, and a save function that hands the confirmed
 * PIN to the auth store's modifyPin.
 */
import { logger } from '../../../ground/logger/logger';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { NewPinScreen } from './NewPinScreen';

const STEPS = {
  new: { heading: 'Choose a New PIN', subtitle: 'Enter a new 4-digit PIN' },
  confirm: { heading: 'Confirm New PIN', subtitle: 'Enter the same 4 digits again' },
};

const log = logger.child('ModifyPinScreen');

/** Replaces the PIN of this device. */
export function ModifyPinScreen() {
  const modifyPin = useAuthStore((state) => state.modifyPin);
  return (
    <NewPinScreen
      title="Change PIN"
      steps={STEPS}
      enteredLabel="New PIN"
      save={(pin) => modifyPin('', pin)}
      success={{ title: 'PIN Changed', message: 'Your PIN has been updated.' }}
      failureText="Could not change your PIN. Please try again."
      testIDPrefix="modify-pin"
      log={log}
    />
  );
}
