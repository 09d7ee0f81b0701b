// The accounts of this device, and the deletion of the signed-in person's own.
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import { confirmLeavePage } from '../../../components/page/confirmLeavePage';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { hasUnsavedWork } from '../../../ground/platform/unsavedForms';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  DELETE_ACCOUNT_TITLE,
  deleteAccountSublabel,
  NOT_DELETED_MESSAGE,
  runAccountDeletion,
} from '../accountDeletion/runAccountDeletion';
import { SettingsCard } from '../SettingsCard';
import { SettingsRow } from '../SettingsRow';

/**
 * "Manage Environments" and "Sign Out" open the same manager. The Sign Out row ends no session by
 * itself; the account is chosen there.
 */
export function AccountSection() {
  const { isDeleting, deleteOwnAccount } = useOwnAccountDeletion();
  return (
    <SettingsCard title="ACCOUNT">
      <SettingsRow icon="swap-horizontal-outline" label="Manage Environments" onPress={openManager} />
      <SettingsRow
        testID="settings-sign-out"
        icon="log-out-outline"
        label="Sign Out"
        sublabel="Choose which account to sign out of"
        onPress={openManager}
      />
      <SettingsRow
        testID="settings-delete-account"
        icon="trash-outline"
        label="Delete Account"
        sublabel={deleteAccountSublabel('your')}
        destructive
        busy={isDeleting}
        onPress={() => void deleteOwnAccount()}
      />
    </SettingsCard>
  );
}

/** The root navigator then shows the manager, and this tab again once it is closed. The screens of all tabs go. */
function openManager(): void {
  // Reads the store when called, not when rendered, since this function is no component and cannot
  // use the hook.
  const open = () => useAuthStore.getState().setEnvManagerMode('switch');
  // With unsaved work the opening is handed to the question and waits for the user's answer;
  // otherwise it happens at once.
  if (hasUnsavedWork()) confirmLeavePage(open, UNSAVED_TEXTS);
  else open();
}

const UNSAVED_TEXTS = {
  title: 'Leave without saving?',
  message: 'Another tab has changes that have not been saved. They will be lost.',
  stay: 'Cancel',
  discard: 'Leave',
} as const;

/**
 * Keeps the running state twice: the ref stops a second run, the state shows the row as busy.
 */
function useOwnAccountDeletion() {
  const isRunning = useRef(false);
  const [isDeleting, setIsDeleting] = useState(false);
  const deleteOwnAccount = async () => {
    // State changes only with the next render, so two quick presses could both still see
    // `isDeleting` as false. The ref is set at once and turns the second away.
    if (isRunning.current) return;
    isRunning.current = true;
    setIsDeleting(true);
    try {
      // Taken at the time of the press, so the deletion concerns whoever is signed in then.
      const { userEmail, signOutAccount } = useAuthStore.getState();
      await runAccountDeletion(userEmail, { signOutAccount });
    } catch (error) {
      // A thrown value that is not an Error has no message to draw on, so the general text is
      // shown.
      const text = error instanceof Error ? errorMessage(error, NOT_DELETED_MESSAGE) : NOT_DELETED_MESSAGE;
      Alert.alert(DELETE_ACCOUNT_TITLE, text);
    } finally {
      // Runs after success and failure alike; otherwise one failed attempt would block the row for
      // as long as the section stays mounted.
      isRunning.current = false;
      setIsDeleting(false);
    }
  };
  return { isDeleting, deleteOwnAccount };
}
