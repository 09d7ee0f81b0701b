// Which one screen stands at the root, from the state of the authentication store. The first rule that fits decides.

import type { RootRouteName } from '../../routes/routes';
import type { AuthFields } from '../../services/accounts/accountStores';

export type RootAuthFields = Pick<
  AuthFields,
  | 'isAuthenticated'
  | 'isFastEnvSwitch'
  | 'isSwitchingEnv'
  | 'envManagerMode'
  | 'needsPinEntry'
  | 'needsSecurityRecovery'
  | 'needsSecuritySetup'
  | 'needsInitialSync'
  | 'sessionPreservedForReauth'
  | 'isSignInOwed'
  | 'userEmail'
>;

export interface RootInputs {
  readonly isVersionBlocked: boolean;
  readonly auth: RootAuthFields;
  readonly hasStoredAccounts: boolean;
  /** Somebody remembered on this device may start a support session; null while unknown. */
  readonly isSupportEligible: boolean | null;
}

export function chooseRootRoute({ isVersionBlocked, auth, ...device }: RootInputs): RootRouteName {
  if (isVersionBlocked) return 'ForceUpdate';
  // Behind a lock that was left the other account goes on opening, unseen.
  if (auth.isFastEnvSwitch && !auth.isSignInOwed) return 'Main';
  if (auth.isSwitchingEnv) return 'EnvSwitch';
  return auth.isAuthenticated ? signedInRoute(auth) : signedOutRoute(auth, device);
}

function signedInRoute(auth: RootAuthFields): RootRouteName {
  if (auth.envManagerMode) return 'EnvManager';
  if (auth.needsSecurityRecovery || auth.needsSecuritySetup) return 'SetupSecurity';
  return auth.needsInitialSync ? 'Loading' : 'Main';
}

function signedOutRoute(
  auth: RootAuthFields,
  { hasStoredAccounts, isSupportEligible }: Pick<RootInputs, 'hasStoredAccounts' | 'isSupportEligible'>,
): RootRouteName {
  if (auth.needsPinEntry) return 'EnterPin';
  if (auth.isSignInOwed) return 'Auth';
  if (auth.envManagerMode === 'manage') return 'EnvManager';
  if (auth.needsSecuritySetup && hasStoredAccounts) return 'SetupSecurity';
  // A remembered person may turn out to be eligible: the list of accounts is where they would start. When their session
  // ended they sign in again first.
  const mayStartSupport = !auth.sessionPreservedForReauth && (isSupportEligible ?? Boolean(auth.userEmail));
  return hasStoredAccounts || mayStartSupport ? 'EnvPicker' : 'Auth';
}
