// Deleting a person's sign-in from the manager, and making the open account's person the device's sign-in again.
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  DELETE_ACCOUNT_TITLE,
  NOT_DELETED_MESSAGE,
  runAccountDeletion,
} from '../../settings/accountDeletion/runAccountDeletion';
import { log } from '../environmentsLog';
import type { RowGuards } from '../useRowGuards';

/**
 * Both actions return nothing to their callers. Progress and outcome are seen through the state
 * fields, or in an alert when a deletion fails.
 */
export interface IdentityActions {
  /** Whose deletion runs. */
  readonly deleting: string | null;
  readonly deleteIdentity: (identity: string) => void;
  readonly isSwitchingBack: boolean;
  /**
   * Null before the first try, during a try and after one that has nothing to report.
   */
  readonly switchBackMessage: string | null;
  readonly switchBack: (address: string) => void;
}

export interface IdentityActionsContext {
  readonly guards: RowGuards;
  /**
   * Reads the list of accounts again after a deletion has changed it, or may have.
   */
  readonly reread: () => Promise<void>;
  /** The device may hold another sign-in now. */
  readonly recheckSlot: () => void;
}

/**
 * Runs the two actions one at a time: a deletion goes through `guards.prepare`, and a switch back
 * refuses to start while a row is busy or a deletion runs.
 */
export function useIdentityActions({ guards, reread, recheckSlot }: IdentityActionsContext): IdentityActions {
  const [deleting, setDeleting] = useState<string | null>(null);
  // A ref beside the state, because state changes only with the next render. Two quick taps would
  // both read `isSwitchingBack` as false, whereas the ref is already true for the second.
  const isSwitching = useRef(false);
  const [isSwitchingBack, setIsSwitchingBack] = useState(false);
  const [switchBackMessage, setSwitchBackMessage] = useState<string | null>(null);

  const deleteIdentity = async (identity: string) => {
    setDeleting(identity);
    try {
      const { signOutAccount } = useAuthStore.getState();
      const { status } = await runAccountDeletion(identity, { signOutAccount });
      // With another status nothing was deleted, so the list stays as it is.
      if (status === 'deleted') await reread();
    } catch (error) {
      // A failure can still mean that the account is gone and only its local data was kept, so the
      // list is read again before the alert appears.
      await reread();
      reportDeletionFailure(error);
    } finally {
      setDeleting(null);
    }
  };

  const switchBack = async (address: string) => {
    if (isSwitching.current || guards.isBusy() || deleting) return;
    isSwitching.current = true;
    setIsSwitchingBack(true);
    // Clears the message of the last try, so it doesn't stand beside the spinner.
    setSwitchBackMessage(null);
    try {
      setSwitchBackMessage(await restoreSignIn(address));
    } finally {
      isSwitching.current = false;
      setIsSwitchingBack(false);
      // Runs after failures too, since the sign-in may have changed even when it ended with the
      // wrong person.
      recheckSlot();
    }
  };

  return {
    deleting,
    deleteIdentity: (identity) => void guards.prepare(() => deleteIdentity(identity)),
    isSwitchingBack,
    switchBackMessage,
    switchBack: (address) => void switchBack(address),
  };
}

/** Null when there is nothing to say. */
async function restoreSignIn(address: string): Promise<string | null> {
  // `address` is used only in the messages. The store call isn't told whom to expect here; it
  // reports a different person as 'wrong-signer'.
  const failed = `Couldn’t switch back to ${address}. Please try again — if it keeps happening, contact support.`;
  try {
    const outcome = await useAuthStore.getState().restoreActiveAccountSlot({ interactive: true });
    if (outcome.status === 'wrong-signer') {
      return `That sign-in was ${outcome.signer || 'a different account'}, not ${address}. Tap Switch back again and sign in as ${address}.`;
    }
    // Any outcome other than these two gives null, which leaves the message empty.
    return outcome.status === 'unavailable' ? failed : null;
  } catch (error) {
    log.note('EnvManager: switching the credential slot back failed', error);
    return failed;
  }
}

function reportDeletionFailure(error: unknown): void {
  // The deletion itself went through here and only the data on the device stayed, so it is logged
  // as a note and not as an error. The optional chaining allows for a thrown null or undefined.
  if ((error as { brevanAccountDataKept?: unknown } | null)?.brevanAccountDataKept) {
    log.note('EnvManager: account deleted; its data on this device was kept', error);
  } else {
    log.error('EnvManager: account deletion failed', error);
  }
  Alert.alert(
    DELETE_ACCOUNT_TITLE,
    error instanceof Error ? errorMessage(error, NOT_DELETED_MESSAGE) : NOT_DELETED_MESSAGE,
  );
}
