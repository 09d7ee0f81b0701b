// The sign-in takes the place of all screens that the lock covers, and whoever stands at the lock may not know what lies there.
import { alertOverLock } from '../../../ground/platform/ask';
import { hasUnsavedWork } from '../../../ground/platform/unsavedForms';

export function askToLeaveLock(leave: () => void): void {
  if (!hasUnsavedWork()) {
    leave();
    return;
  }
  alertOverLock(
    'Leave without saving?',
    'The locked screen has changes that have not been saved. They will be lost when somebody signs in; unlocking it keeps them.',
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Leave', style: 'destructive', onPress: leave },
    ],
  );
}
