// What the authentication store holds and what it can do. Four slices provide the actions; every slice writes the same
// fields, which `AuthFields` describes.
import type { DiscoveredEnv } from '../../config/environmentKeys';
import type { AuthFields } from '../../services/accounts/accountStores';
import type { accountsActions } from '../../services/accounts/accountsActions';
import type { LogoutOptions } from '../../services/accounts/leaving/logout';
import type { SessionCredentials } from '../../services/auth/credentials/SessionCredentials';
import type { SecurityMethod } from '../../services/auth/unlock/devicePinService';

export const INITIAL_SYNC_RETRY_BASE_MS = 3000;

export type LockReason = NonNullable<AuthFields['lockReason']>;

export interface LaunchActions {
  /** Decides where the user lands. Opens no database; always resolves. */
  initialize(): Promise<void>;
  /** Opens or builds the open account's database behind the Loading route. */
  performInitialSync(): Promise<void>;
  /**
   * Signs out of every account on the device. False when the user or the push guard stopped it; rejects with the text
   * in `error` when it stops before anything was deleted.
   */
  logout(options?: LogoutOptions): Promise<boolean>;
}

export interface LoginOptions {
  /** Neither a loading state nor an error text. */
  silent?: boolean;
  /** The expected owner. */
  userEmail?: string;
  /** Ends signed in but locked. */
  lockedBehindGate?: { isPinEnabled: boolean };
  /** The caller already runs a step of the account lifecycle. */
  lifecycleHeld?: boolean;
}

export interface ProviderSignInOptions {
  signUp?: boolean;
}

export interface PresentEnvsOptions {
  /** The wipe generation at which the sign-in began. */
  askedAt?: number;
  justSignedUp?: boolean;
  /** Already discovered. */
  prefetchedEnvs?: readonly DiscoveredEnv[];
  lifecycleHeld?: boolean;
  /** Who was signed in before. */
  priorUserEmail?: string | null;
}

export interface LoginActions {
  /** Completes a sign-in for the open account. Rejects with the failure. */
  login(options?: LoginOptions): Promise<void>;
  /** True when the person's environments are presented. Never rejects. */
  loginWithAuth0(options?: ProviderSignInOptions): Promise<boolean>;
  /** True when environments were presented. */
  discoverAndPresentEnvs(
    accessToken: string,
    credentials?: SessionCredentials | null,
    options?: PresentEnvsOptions,
  ): Promise<boolean>;
  /** For callers outside this program. */
  retryEnvInitialSync(env: DiscoveredEnv, email: string): void;
  /** Never rejects, as `loginWithPin`. */
  loginWithBiometric(): Promise<void>;
  loginWithPin(pin: string): Promise<void>;
  /** The next sign-in with the identity provider asks for a new way of unlocking. */
  forgotPin(): void;
}

export type AccountsActions = typeof accountsActions;

export interface UnlockActions {
  /** Only a session with a way to unlock it locks; a list of accounts that anybody could open gives way to the sign-in. */
  lock(reason?: LockReason | null): void;
  unlockWithPin(pin: string): Promise<void>;
  unlockWithBiometric(): Promise<void>;
  setUnlockMethod(method: string | null): void;
  signInWithPasswordFromLock(): void;
  /** To the sign-in screen, with everything on the device kept. */
  requireReauthentication(options?: { noLocalData?: boolean; userChoseSignIn?: boolean }): void;
  reauthDeadSession(): Promise<void>;
  cancelSecurityRecovery(): void;
  /** Rejects with a `SecuritySetupError` when there is a text for the user, as `modifyPin`. */
  setupSecurityChoice(method: SecurityMethod, pin?: string): Promise<void>;
  /** For callers outside this program. */
  verifyPin(pin: string): Promise<boolean>;
  modifyPin(currentPin: string, newPin: string): Promise<void>;
  enableBiometric(): Promise<void>;
  disableBiometric(): Promise<void>;
  markBiometricAutoLoginAttempted(): void;
  clearError(): void;
}

export interface AuthState extends AuthFields, LaunchActions, LoginActions, AccountsActions, UnlockActions {}

/** The store as its slices see it. */
export interface AuthStore {
  getState(): AuthState;
  setState(patch: Partial<AuthState>): void;
}

export const BASE_AUTH_FIELDS: AuthFields = {
  isAuthenticated: false,
  isLoading: true,
  discoveringEnvs: false,
  authenticating: false,
  loadingMessage: null,
  needsInitialSync: false,
  syncProgressMessage: '',
  syncProgressFraction: undefined,
  initialSyncWaitingForConnection: false,
  initialSyncRetryDelayMs: INITIAL_SYNC_RETRY_BASE_MS,
  userId: null,
  userEmail: null,
  userFirstName: null,
  userLastName: null,
  error: null,
  verifyEmailFor: null,
  weekStartsOn: 1,
  biometryType: null,
  isBiometricEnabled: false,
  isPinEnabled: false,
  hasAttemptedBiometricAutoLogin: false,
  isLocked: false,
  lockReason: null,
  isSwitchingEnv: false,
  isFastEnvSwitch: false,
  envManagerMode: null,
  envManagerOpenedFrom: 'SettingsTab',
  envManagerReturnTab: null,
  needsSecuritySetup: false,
  pendingAccountSelection: false,
  needsSecurityRecovery: false,
  needsPinEntry: false,
  requiresForgotPinReset: false,
  sessionPreservedForReauth: false,
  isSignInOwed: false,
  pinLoginAttempts: 0,
  unlockMethodOverride: null,
};
