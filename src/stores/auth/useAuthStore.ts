// The authentication store: whether somebody is signed in, which account is open, the lock, and where a start of the app
// leads. Screens read its fields and call its actions; the root navigator derives its route from them.
import { create } from 'zustand';
import { notePresence } from '../../ground/platform/personPresence';
import { accountsActions } from '../../services/accounts/accountsActions';
import { logout } from '../../services/accounts/leaving/logout';
import { startEnvInitialSync } from '../../services/accounts/signIn/startEnvInitialSync';
import {
  type AuthState,
  type AuthStore,
  BASE_AUTH_FIELDS,
  type LaunchActions,
  type LoginActions,
} from './AuthState';
import { followSignedInPerson } from './followSignedInPerson';
import { forgotPin } from './forgotPin';
import { initialize } from './launch/initialize';
import { performInitialSync } from './launch/performInitialSync';
import { login } from './login';
import { loginWithBiometric } from './loginWithBiometric';
import { loginWithPin } from './pinLogin/loginWithPin';
import { discoverAndPresentEnvs } from './providerSignIn/discoverAndPresentEnvs';
import { loginWithAuth0 } from './providerSignIn/loginWithAuth0';
import { createUnlockSlice } from './unlockSlice';

const createLaunchSlice = (store: AuthStore): LaunchActions => ({
  initialize: () => initialize(store),
  performInitialSync: () => performInitialSync(store),
  logout,
});

const createLoginSlice = (store: AuthStore): LoginActions => ({
  login: (options) => login(store, options),
  loginWithAuth0: (options) => loginWithAuth0(store, options),
  discoverAndPresentEnvs: (...signIn) => discoverAndPresentEnvs(store, ...signIn),
  retryEnvInitialSync: (env, email) => startEnvInitialSync(env, email, 'retry'),
  loginWithBiometric: () => loginWithBiometric(store),
  loginWithPin: (pin) => loginWithPin(store, pin),
  forgotPin,
});

export const useAuthStore = create<AuthState>()((_set, _get, store) => ({
  ...BASE_AUTH_FIELDS,
  ...createLaunchSlice(store),
  ...createLoginSlice(store),
  ...accountsActions,
  ...createUnlockSlice(store),
}));

useAuthStore.subscribe((state, previous) =>
  followSignedInPerson(state, previous, () => useAuthStore.getState().isAuthenticated),
);
useAuthStore.subscribe(({ isAuthenticated, isLocked, isSignInOwed }, previous) => {
  // The session behind the lock may also end by itself: a download that failed, an account that was taken away from afar.
  const hasLeftLock = previous.isAuthenticated && previous.isLocked;
  const isOwed = !isAuthenticated && (isSignInOwed || hasLeftLock);
  const isLockGone = isLocked && !isAuthenticated;
  if (isOwed === isSignInOwed && !isLockGone) return;
  useAuthStore.setState({ isSignInOwed: isOwed, ...(isLockGone && { isLocked: false, lockReason: null }) });
});
useAuthStore.subscribe(({ isAuthenticated, isLocked }, previous) => {
  notePresence({ isLocked, hasEnded: previous.isAuthenticated && !isAuthenticated });
});
