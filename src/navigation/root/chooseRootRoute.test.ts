/*
 * Checks which route chooseRootRoute gives, with plain objects in place of the stores. The first
 * test takes a signed-in user with every gate closed and opens them one after the other, which
 * proves the order of the rules. The second goes through separate cases of signed-out users. Both
 * build their input with choose, which lays the few fields that matter over a neutral base.
 */
import { expect, test } from 'vitest';
import { chooseRootRoute, type RootAuthFields, type RootInputs } from './chooseRootRoute';

const NOBODY: RootAuthFields = {
  isAuthenticated: false,
  isFastEnvSwitch: false,
  isSwitchingEnv: false,
  envManagerMode: null,
  needsPinEntry: false,
  needsSecurityRecovery: false,
  needsSecuritySetup: false,
  needsInitialSync: false,
  sessionPreservedForReauth: false,
  isSignInOwed: false,
  userEmail: null,
};
/**
 * The last two flags stay false: an owed sign-in would keep the fast switch from giving Main at
 * the first step.
 */
const EVERYTHING: RootAuthFields = {
  isAuthenticated: true,
  isFastEnvSwitch: true,
  isSwitchingEnv: true,
  envManagerMode: 'switch',
  needsPinEntry: true,
  needsSecurityRecovery: true,
  needsSecuritySetup: true,
  needsInitialSync: true,
  sessionPreservedForReauth: false,
  isSignInOwed: false,
  userEmail: 'sam@clinic.example',
};

/**
 * With nothing given, eligibility is null, so a case with an email alone relies on the fallback to
 * that email.
 */
const choose = (auth: Partial<RootAuthFields>, device: Partial<RootInputs> = {}) =>
  chooseRootRoute({
    isVersionBlocked: false,
    hasStoredAccounts: false,
    isSupportEligible: null,
    ...device,
    auth: { ...NOBODY, ...auth },
  });

test('a signed-in user passes the gates in their order', () => {
  // A copy, because the loop below changes it step by step.
  const auth = { ...EVERYTHING };
  expect(choose(auth, { isVersionBlocked: true })).toBe('ForceUpdate');
  // Each step keeps the ones before it. SetupSecurity comes twice: first recovery asks for it,
  // then, with that passed, the setup flag alone does.
  const steps: [passed: Partial<RootAuthFields>, next: string][] = [
    [{}, 'Main'],
    [{ isFastEnvSwitch: false }, 'EnvSwitch'],
    [{ isSwitchingEnv: false }, 'EnvManager'],
    [{ envManagerMode: null }, 'SetupSecurity'],
    [{ needsSecurityRecovery: false }, 'SetupSecurity'],
    [{ needsSecuritySetup: false }, 'Loading'],
    [{ needsInitialSync: false }, 'Main'],
  ];
  for (const [passed, next] of steps) expect(choose(Object.assign(auth, passed))).toBe(next);
});

test('a signed-out user lands where the device remembers them', () => {
  const email = { userEmail: 'sam@clinic.example' };
  const accounts = { hasStoredAccounts: true };
  // Neighbouring rows differ in what decides. An email with unknown eligibility gives EnvPicker,
  // with eligibility false Auth. A session kept for signing in again rules out the support path,
  // yet stored accounts still lead to EnvPicker.
  const cases: [auth: Partial<RootAuthFields>, device: Partial<RootInputs>, expected: string][] = [
    [{ needsPinEntry: true, envManagerMode: 'manage' }, accounts, 'EnterPin'],
    [{ envManagerMode: 'manage' }, accounts, 'EnvManager'],
    [{ envManagerMode: 'switch' }, {}, 'Auth'],
    [{ needsSecuritySetup: true }, accounts, 'SetupSecurity'],
    [{ needsSecuritySetup: true }, {}, 'Auth'],
    [{}, accounts, 'EnvPicker'],
    [{}, { isSupportEligible: true }, 'EnvPicker'],
    [email, {}, 'EnvPicker'],
    [email, { isSupportEligible: false }, 'Auth'],
    [{}, {}, 'Auth'],
    [{ isSignInOwed: true, isSwitchingEnv: true, isFastEnvSwitch: true }, accounts, 'EnvSwitch'],
    [{ isSignInOwed: true, envManagerMode: 'manage' }, { ...accounts, isSupportEligible: true }, 'Auth'],
    [{ ...email, sessionPreservedForReauth: true }, { isSupportEligible: true }, 'Auth'],
    [{ ...email, sessionPreservedForReauth: true }, {}, 'Auth'],
    [{ sessionPreservedForReauth: true }, accounts, 'EnvPicker'],
  ];
  for (const [auth, device, expected] of cases) expect(choose(auth, device)).toBe(expected);
});
