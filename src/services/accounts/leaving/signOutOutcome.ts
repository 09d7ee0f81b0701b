// What a sign-out of the whole device leaves to say when something stayed on the device.
import {
  SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE,
  SIGNED_OUT_COPY_NOT_SENT_MESSAGE,
  SIGNED_OUT_OLD_COPY_SENT_MESSAGE,
  SIGNED_OUT_OLD_COPY_UNCONFIRMED_MESSAGE,
  SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE,
  SIGNED_OUT_UNSYNCED_KEPT_MESSAGE,
} from '../../../database/custody/custodyMessages';
import type { FilesTeardown } from './tearDownFiles';

/**
 * Turns what a whole-device sign-out left behind into one log line and one message for the person,
 * or null when nothing stayed. The checks run from top to bottom and the first that matches wins,
 * so their order decides which message is shown when several things stayed at once.
 */
interface SignOutResult {
  listsCorrupt: boolean;
  /** The copy for support wasn't confirmed. */
  noDiscard: boolean;
  oldCopyState: 'none' | 'owed' | 'kept-after-copy';
  teardown: FilesTeardown;
}

/** Null when nothing stayed. */
export function signOutOutcome({
  listsCorrupt,
  noDiscard,
  oldCopyState,
  teardown,
}: SignOutResult): { log: string; message: string } | null {
  const { activeKept, keptKeys, stoppedPartWay } = teardown;
  if (listsCorrupt) {
    return {
      log: 'an account list could not be read — it and the files of the accounts it names are kept',
      message: SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE,
    };
  }
  // Both conditions are needed: with noDiscard true but activeKept false, this case is passed over
  // and the old copy and the kept keys are looked at instead.
  if (noDiscard && activeKept) {
    return {
      log: 'Sign Out Anyway kept the database — its copy did not reach support first',
      message: SIGNED_OUT_COPY_NOT_SENT_MESSAGE,
    };
  }
  if (oldCopyState === 'owed') {
    return {
      log: 'the old copy stays on the device — its copy did not reach support first; sent at the next sign-in',
      message: SIGNED_OUT_OLD_COPY_UNCONFIRMED_MESSAGE,
    };
  }
  if (oldCopyState === 'kept-after-copy') {
    return {
      log: 'the old copy stays on the device — its copy reached support; nothing more is owed',
      message: SIGNED_OUT_OLD_COPY_SENT_MESSAGE,
    };
  }
  // tearDownFiles adds the open account's keys to keptKeys whenever it sets activeKept, so an
  // empty list also means that the open database is gone.
  if (keptKeys.length === 0) return null;
  return {
    log: `${keptKeys.length} database key(s) kept on the device — their rows and keys stay`,
    message: stoppedPartWay ? SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE : SIGNED_OUT_UNSYNCED_KEPT_MESSAGE,
  };
}
