// One attempt to sign in with the PIN: what it has found out so far, and the ways in which it can end without a sign-in.
// Whatever ends here leaves the database on the device, and says so.

import {
  bumpDbOpenTimeoutStreak,
  DB_OPEN_TIMEOUT_STREAK_LIMIT,
} from '../../../database/base/dbOpenTimeoutStreak';
import { getDatabaseServiceWarnCount } from '../../../database/base/storageWarnings';
import {
  DB_UNOPENABLE_KEPT_MESSAGE,
  RESET_INCOMPLETE_MESSAGE,
} from '../../../database/custody/custodyMessages';
import {
  clearHeldDeviceFullRetry,
  DEVICE_FULL_MESSAGE,
  holdDeviceFullRetry,
} from '../../../database/custody/deviceFullNotice';
import { logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY } from '../../../ground/logger/logRecord';
import { alertOverLock } from '../../../ground/platform/ask';
import { flowTracker } from '../../../ground/reporting/flowTracker';
import {
  DB_OPEN_TIMEOUTS_SIGN_IN_MESSAGE,
  DB_PIN_OPEN_TIMEOUT_MESSAGE,
  DB_UNOPENABLE_OFFLINE_MESSAGE,
  PIN_LOCKOUT_ALERT,
} from '../../../services/accounts/opening/accountMessages';
import type { Proof } from '../../../services/accounts/records/whoIsHere';
import { applyPinLockoutTeardown } from '../../../services/accounts/signIn/applyPinLockoutTeardown';
import type { OpenAccountAtCall } from '../../../services/accounts/signIn/openAccountAtCall';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../../services/accounts/signIn/statePatches';
import { loadStoredAccounts } from '../../../services/accounts/signIn/storedAccounts';
import {
  addWrongPin,
  PIN_ATTEMPT_LIMIT,
  resetWrongPinCount,
  wrongPinMessage,
} from '../../../services/accounts/signIn/wrongPins';
import type { AuthState, AuthStore } from '../AuthState';
import { leaveLockWithoutPin } from '../leaveLock';
import { useEnvPickerStore } from '../useEnvPickerStore';

export type BlockedOutcome = 'blocked' | 'blocked-no-copy';

interface BlockedMarks {
  /** The database was kept on purpose: device storage is not to blame. */
  explicitKeep?: boolean;
  resetIncomplete?: boolean;
}

const log = logger.child('AuthStore');

export class PinLogin {
  /** The account's database is open. */
  opened = false;
  /** The stored key state isn't trusted: the server's key must prove the PIN. */
  recoverFromServerKey = false;
  /** The database will be built again, after a reset of what is there. */
  redownload = false;
  /** The stored database opened without the PIN's key, and so proves nothing. */
  unprovenSeen = false;
  pinProvedByHash = false;
  splitOpenTimedOut = false;

  private readonly storageRefusalsBefore = getDatabaseServiceWarnCount();

  constructor(
    readonly store: AuthStore,
    readonly pin: string,
    readonly account: OpenAccountAtCall,
    readonly proof: Proof,
  ) {}

  /** Ends the attempt. */
  stop(patch: Partial<AuthState>): void {
    flowTracker.end('login');
    this.store.setState({ isLoading: false, ...patch });
  }

  async acceptPin(): Promise<void> {
    await resetWrongPinCount();
    this.store.setState({ pinLoginAttempts: 0 });
  }

  /** Below the limit the telemetry of the sign-in goes on while the user tries again. */
  async countWrongPin(): Promise<void> {
    const attempts = await addWrongPin();
    if (attempts < PIN_ATTEMPT_LIMIT) {
      this.store.setState({
        isLoading: false,
        pinLoginAttempts: attempts,
        error: wrongPinMessage(attempts),
      });
      return;
    }
    log.note('loginWithPin: max PIN attempts reached, forcing full login');
    await applyPinLockoutTeardown('pin_login');
    leaveLockWithoutPin();
    this.stop({});
    alertOverLock(PIN_LOCKOUT_ALERT.title, PIN_LOCKOUT_ALERT.message);
  }

  /** False, with nothing changed, when no account is stored. */
  async showPickerInstead(reason: string): Promise<boolean> {
    const accounts = await loadStoredAccounts();
    if (accounts.length === 0) return false;
    useEnvPickerStore.getState().setDiscoveredEnvs(accounts);
    this.stop({ needsPinEntry: false, isAuthenticated: false, error: null });
    log.info(`loginWithPin: ${reason}`);
    return true;
  }

  /** Gives whether device storage refused the database during this attempt. */
  reportDatabaseBlocked(
    outcome: BlockedOutcome,
    { explicitKeep = false, resetIncomplete = false }: BlockedMarks = {},
  ): boolean {
    const isStorageFull = !explicitKeep && getDatabaseServiceWarnCount() > this.storageRefusalsBefore;
    if (isStorageFull && this.pinProvedByHash) {
      holdDeviceFullRetry(() => this.store.getState().loginWithPin(this.pin));
    } else if (isStorageFull) {
      clearHeldDeviceFullRetry();
    }
    const [reason, message] = resetIncomplete
      ? ['the local database could not be fully reset — the database is kept', RESET_INCOMPLETE_MESSAGE]
      : outcome === 'blocked'
        ? ['offline and the local database would not open — nothing deleted', DB_UNOPENABLE_OFFLINE_MESSAGE]
        : ['the local database would not open and was kept — nothing deleted', DB_UNOPENABLE_KEPT_MESSAGE];
    log.warn(`loginWithPin: ${reason}`, ...(explicitKeep || isStorageFull ? [BREADCRUMB_ONLY] : []));
    this.stop({ error: isStorageFull ? DEVICE_FULL_MESSAGE : message });
    return isStorageFull;
  }

  routeToPasswordAfterTimeouts(): void {
    log.note(
      `loginWithPin: ${DB_OPEN_TIMEOUT_STREAK_LIMIT} unlocks in a row timed out opening the database — routing to password sign-in, nothing deleted`,
    );
    this.stop({
      ...DROP_TO_LOGIN_PRESERVING_DATA,
      error: DB_OPEN_TIMEOUTS_SIGN_IN_MESSAGE,
      hasAttemptedBiometricAutoLogin: true,
    });
  }

  /** From a completion: the time-out may also come from a key that a wrong PIN completed. */
  noteOpenTimeout({ fromCompletion = false } = {}): void {
    if (bumpDbOpenTimeoutStreak() >= DB_OPEN_TIMEOUT_STREAK_LIMIT) {
      this.routeToPasswordAfterTimeouts();
    } else if (!this.reportDatabaseBlocked('blocked-no-copy') && fromCompletion) {
      this.store.setState({ error: DB_PIN_OPEN_TIMEOUT_MESSAGE });
    }
  }
}
