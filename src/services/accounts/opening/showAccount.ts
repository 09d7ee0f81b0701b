// The one way in which an account comes to be shown: every sign-in, switch and build ends here. When its owner isn't at the
// window any more, the lock stands before the account, or the sign-in; its data stay as they are behind either.
import { databaseService } from '../../../database/databaseService';
import { lockReasonMessage } from '../../../ground/platform/deviceLockService';
import { accountParts } from '../accountParts';
import type { AuthFields } from '../accountStores';
import {
  type Access,
  accessTo,
  noteBehindLock,
  noteGone,
  noteLocked,
  noteOpened,
} from '../records/whoIsHere';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../signIn/statePatches';

type SetFields = (patch: Partial<AuthFields>) => void;

/** `fields` are the store's once its owner sees the account; with `isLocked` among them, the device's lock comes first. */
export function showAccount(
  owner: string | null,
  fields: Partial<AuthFields>,
  set: SetFields = accountParts.auth.setState,
): Access {
  const state = accountParts.auth.getState();
  if (fields.isLocked && !state.isSignInOwed) {
    noteLocked();
    noteBehindLock(owner);
  }
  const access = accessTo(owner);
  const { isPinEnabled, isBiometricEnabled } = { ...state, ...fields };
  if (access === 'open') {
    set({ isAuthenticated: true, ...fields });
  } else if (access === 'locked' && (isPinEnabled || isBiometricEnabled)) {
    set({ isAuthenticated: true, ...fields, isLocked: true, envManagerMode: null });
  } else {
    const { userEmail = state.userEmail, userId = state.userId } = fields;
    leaveToSignIn(
      {
        userEmail,
        userId,
        sessionPreservedForReauth: databaseService.isReady(),
        isLoading: false,
        needsInitialSync: false,
        syncProgressMessage: '',
        syncProgressFraction: undefined,
        error: lockReasonMessage(state.lockReason),
      },
      set,
    );
    return 'sign-in';
  }
  noteOpened(owner);
  return access;
}

/**
 * To the sign-in screen, with everything on the device kept. The list of accounts goes: one click there would open what a
 * lock guards.
 */
export function leaveToSignIn(patch: Partial<AuthFields>, set: SetFields = accountParts.auth.setState): void {
  const { isAuthenticated, sessionPreservedForReauth } = accountParts.auth.getState();
  noteGone();
  accountParts.envPicker.getState().clear();
  set({
    ...DROP_TO_LOGIN_PRESERVING_DATA,
    sessionPreservedForReauth: isAuthenticated || sessionPreservedForReauth,
    isSignInOwed: true,
    hasAttemptedBiometricAutoLogin: true,
    ...patch,
  });
}
