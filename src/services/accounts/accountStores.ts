// What account operations read and change of the stores, which are built on top of them.
import type { Day } from 'date-fns';
import type { AccountKey, EnvironmentKey } from '../../config/environmentKeys';
import type { DiscoveredAccount } from './records/accountLists';

/** The part of a store that services use. */
export interface StorePort<State> {
  getState(): State;
  setState(patch: Partial<State>): void;
}

export interface VerifyEmailTarget {
  email: string | null;
  justSignedUp: boolean;
}

/** What the authentication store holds besides its actions. */
export interface AuthFields {
  /** A user is signed in to the open account; its database is open, or being built while `needsInitialSync`. */
  isAuthenticated: boolean;
  /** Start-up or a sign-in is still deciding. */
  isLoading: boolean;
  discoveringEnvs: boolean;
  /** The identity provider's sign-in is open. */
  authenticating: boolean;
  /** What the loading screen says while a database opens. */
  loadingMessage: string | null;
  needsInitialSync: boolean;
  syncProgressMessage: string;
  /** From 0 to 1. */
  syncProgressFraction: number | undefined;
  initialSyncWaitingForConnection: boolean;
  initialSyncRetryDelayMs: number;
  userId: string | null;
  userEmail: string | null;
  userFirstName: string | null;
  userLastName: string | null;
  /** What the current screen shows the user. */
  error: string | null;
  /** A sign-in waits until this address is verified. */
  verifyEmailFor: VerifyEmailTarget | null;
  /** 0 is Sunday. */
  weekStartsOn: Day;
  biometryType: 'TouchID' | null;
  isBiometricEnabled: boolean;
  isPinEnabled: boolean;
  hasAttemptedBiometricAutoLogin: boolean;
  isLocked: boolean;
  lockReason: 'device-locked' | 'background-timeout' | null;
  isSwitchingEnv: boolean;
  /** The switch keeps the main tabs up. */
  isFastEnvSwitch: boolean;
  envManagerMode: EnvManagerMode | null;
  /** Name of a tab route. */
  envManagerOpenedFrom: string;
  envManagerReturnTab: string | null;
  needsSecuritySetup: boolean;
  pendingAccountSelection: boolean;
  needsSecurityRecovery: boolean;
  needsPinEntry: boolean;
  requiresForgotPinReset: boolean;
  /** The user was sent to sign in again while the open database was kept. */
  sessionPreservedForReauth: boolean;
  /** A lock was left without being opened: nothing on the device is shown until somebody signs in. */
  isSignInOwed: boolean;
  pinLoginAttempts: number;
  unlockMethodOverride: 'pin' | null;
}

export type EnvManagerMode = 'manage' | 'switch';

export interface AuthActionsForAccounts {
  /** Gives how many accounts it added. */
  refreshDiscoveredAccounts(reason: string): Promise<number>;
  login(options: { silent?: boolean; userEmail?: string; lifecycleHeld?: boolean }): Promise<void>;
  requireReauthentication(options?: { noLocalData?: boolean; userChoseSignIn?: boolean }): void;
}

export interface EnvSyncProgress {
  phase: 'idle' | 'syncing' | 'ready' | 'error';
  /** From 0 to 1. */
  fraction?: number;
  message?: string;
  /** The account needs a new sign-in. */
  needsReauth?: boolean;
  /** The account must finish its setup on the server, or receive a key. */
  needsAccountSetup?: boolean;
}

export interface EnvPickerState {
  discoveredEnvs: readonly DiscoveredAccount[];
  syncProgress: Readonly<Record<AccountKey, EnvSyncProgress>>;
  setDiscoveredEnvs(entries: readonly DiscoveredAccount[]): void;
  appendDiscoveredEnv(entry: DiscoveredAccount): void;
  setSyncProgress(accountKey: AccountKey, progress: EnvSyncProgress): void;
  clear(): void;
}

export interface SupportSessionFields {
  priorAccountKey: AccountKey | null;
  priorEnvKey: EnvironmentKey | null;
  invalidateEligibility(): void;
}
