import type { AuthStore } from '../AuthState';
import type { StartupTrace } from './StartupTrace';

/** One start of the app, as its steps see it. */
export interface Launch {
  readonly store: AuthStore;
  readonly trace: StartupTrace;
  /** Somebody was signed in when it began. */
  readonly wasAuthenticated: boolean;
  /** As the device remembered it at the start. */
  readonly isBiometricEnabled: boolean;
}
