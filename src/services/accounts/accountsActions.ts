// The account operations as actions of the authentication store.

import { disconnectAccount } from './leaving/disconnectAccount';
import { signOutAccount } from './leaving/signOutAccount';
import { selectDiscoveredEnv } from './selection/selectDiscoveredEnv';
import { discoverMoreEnvs } from './switching/discoverMoreEnvs';
import { clearEnvManagerReturn, closeEnvManager, setEnvManagerMode } from './switching/envManager';
import { refreshDiscoveredAccounts } from './switching/refreshDiscoveredAccounts';
import { restoreActiveAccountSlot } from './switching/restoreActiveAccountSlot';
import { switchDiscoveredEnv } from './switching/switchDiscoveredEnv';

/**
 * Each function goes in under its own name, which is the name that callers use on the state, as in
 * state().switchDiscoveredEnv(key). Renaming an import therefore renames the action. The order of
 * the entries has no meaning; the work is done in the imported modules.
 */
export const accountsActions = {
  selectDiscoveredEnv,
  switchDiscoveredEnv,
  refreshDiscoveredAccounts,
  discoverMoreEnvs,
  restoreActiveAccountSlot,
  signOutAccount,
  disconnectAccount,
  setEnvManagerMode,
  closeEnvManager,
  clearEnvManagerReturn,
};
