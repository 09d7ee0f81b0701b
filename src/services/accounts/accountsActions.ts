// The account operations as actions of the authentication store.
import { selectDiscoveredEnv } from './selection/selectDiscoveredEnv';
import { disconnectAccount } from './signOut/disconnectAccount';
import { signOutAccount } from './signOut/signOutAccount';
import { discoverMoreEnvs } from './switching/discoverMoreEnvs';
import { clearEnvManagerReturn, closeEnvManager, setEnvManagerMode } from './switching/envManager';
import { refreshDiscoveredAccounts } from './switching/refreshDiscoveredAccounts';
import { restoreActiveAccountSlot } from './switching/restoreActiveAccountSlot';
import { switchDiscoveredEnv } from './switching/switchDiscoveredEnv';
// Sign-outs and the database send copies to support through it.
import './supportCopies/emailDatabaseService';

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
