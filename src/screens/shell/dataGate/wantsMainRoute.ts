import type { AuthFields } from '../../../services/accounts/accountStores';

export type MainRouteInputs = Pick<
  AuthFields,
  | 'isAuthenticated'
  | 'isFastEnvSwitch'
  | 'isSwitchingEnv'
  | 'envManagerMode'
  | 'needsSecurityRecovery'
  | 'needsSecuritySetup'
  | 'needsInitialSync'
>;

/** Whether the user is headed for the main tabs, which need an open database. */
export function wantsMainRoute(state: MainRouteInputs, isVersionBlocked: boolean): boolean {
  if (isVersionBlocked) return false;
  if (state.isFastEnvSwitch) return true;
  return (
    !state.isSwitchingEnv &&
    state.isAuthenticated &&
    !state.envManagerMode &&
    !state.needsSecurityRecovery &&
    !state.needsSecuritySetup &&
    !state.needsInitialSync
  );
}
