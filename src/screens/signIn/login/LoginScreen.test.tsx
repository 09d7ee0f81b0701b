// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderScreen } from '../../../../tests/support/screens/renderScreen';
import { setE2eDisableSync } from '../../../config/e2eMode';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { verifyEmailMessage } from '../../../services/accounts/signIn/verifyEmail';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { LoginScreen } from './LoginScreen';

/**
 * Taken once, before a test has touched the store. `show` starts from it each time, so what one
 * test leaves behind doesn't reach the next.
 */
const initial = useAuthStore.getState();
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
const storedChoice = vi.spyOn(preferencesStorage, 'earlyGetString');

/**
 * Resolves to false, a sign-in that did not succeed, unless a test queues another result.
 * `clearAllMocks` empties the recorded calls but keeps these implementations.
 */
const loginWithAuth0 = vi.fn(async () => false);
const loginWithBiometric = vi.fn(async () => {});
const enableBiometric = vi.fn(async () => {});
const disableBiometric = vi.fn(async () => {});

/**
 * The `true` replaces the whole store state instead of merging into it. `state` is spread last, so
 * a test can override both the loading flag and the mocked actions, and all of it is in place
 * before the first render.
 */
async function show(state: Partial<typeof initial>) {
  const actions = { loginWithAuth0, loginWithBiometric, enableBiometric, disableBiometric };
  useAuthStore.setState({ ...initial, isLoading: false, ...actions, ...state }, true);
  await renderScreen(<LoginScreen />);
}
/**
 * The async `act` lets promises and state updates that follow the click settle before the test
 * goes on.
 */
const press = (testId: string) => act(async () => void fireEvent.click(screen.getByTestId(testId)));
const toggle = () => act(async () => void fireEvent.click(screen.getByRole('switch')));

beforeEach(() => {
  vi.clearAllMocks();
  // Null stands for a choice never stored, which makes `useBiometricChoice` turn its switch on by
  // itself. It has to be set again here for each test.
  storedChoice.mockResolvedValue(null);
  // Keeps the network check away.
  setE2eDisableSync(true);
});
afterEach(() => {
  cleanup();
  setE2eDisableSync(false);
});

test('two quick presses start one sign-in; its failure stays to be read', async () => {
  // Filled in by the promise below, so the test decides when the sign-in ends. Until then the
  // second press meets an attempt that is still running.
  let settle = (_hasSucceeded: boolean) => {};
  loginWithAuth0.mockReturnValueOnce(
    new Promise((resolve) => {
      settle = resolve;
    }),
  );
  await show({ error: 'Old error' });
  await press('login-auth0-button');
  await press('login-auth0-button');
  expect(loginWithAuth0.mock.calls).toEqual([[{}]]);
  // `start` clears the former error before it calls the store, so the text is gone while the
  // attempt is still pending.
  expect(screen.queryByText('Old error')).toBeNull();

  // The error must be in the store before the promise settles, because the failure alert reads it
  // from there right afterwards. A false result without an error would raise no alert.
  await act(async () => {
    useAuthStore.setState({ error: 'No connection' });
    settle(false);
  });
  expect(alert).toHaveBeenCalledWith('Sign In Failed', 'No connection', [{ text: 'OK' }]);
  expect(screen.getByTestId('login-error').textContent).toBe('No connection');
});

test('an unverified address leads to the e-mail that was sent', async () => {
  const verifyEmailFor = { email: 'ada@practice.example', justSignedUp: true };
  const error = verifyEmailMessage(verifyEmailFor);
  await show({});
  // The error is set inside the mock and not through `show`, since `start` clears errors just
  // before this call.
  loginWithAuth0.mockImplementationOnce(async () => {
    useAuthStore.setState({ error, verifyEmailFor });
    return false;
  });
  await press('login-auth0-signup-button');
  expect(loginWithAuth0).toHaveBeenCalledWith({ signUp: true });
  // `justSignedUp` selects this title. The alert carries the instruction, while the card below
  // holds the full message.
  expect(alert).toHaveBeenCalledWith(
    'Check your email',
    'Open the email we sent to ada@practice.example and tap the link inside. Then come back here and tap Sign In.',
    [{ text: 'OK' }],
  );
  expect(screen.getByTestId('login-verify-email-card').textContent).toContain(error);
});

// One error text has to bring up both the notice and the button, which `LoginErrorArea` decides
// separately.
test('data that was kept comes with a way to sign out', async () => {
  await show({ error: DB_UNOPENABLE_KEPT_MESSAGE });
  expect(screen.getByTestId('kept-data-notice')).toBeTruthy();
  expect(screen.getByTestId('kept-data-sign-out')).toBeTruthy();
});

test('biometrics are offered to those who never chose, and take effect with the next sign-in', async () => {
  await show({ biometryType: 'TouchID' });
  expect(screen.getByText('On from next time. You’ll skip the sign-in.')).toBeTruthy();
  // A success is needed here: biometrics are switched on only after one, and only if the switch
  // was on when the button was pressed.
  loginWithAuth0.mockResolvedValueOnce(true);
  await press('login-auth0-button');
  expect(enableBiometric).toHaveBeenCalledOnce();

  await toggle();
  // The mocked `enableBiometric` leaves the store untouched, so biometrics still count as not
  // enabled. Switching off then has nothing to undo and goes straight to the alert.
  expect(disableBiometric).not.toHaveBeenCalled();
  expect(alert).toHaveBeenCalledWith(
    'Touch ID Disabled',
    'You’ll sign in each time. Set up a PIN in Settings to unlock faster.',
    [{ text: 'OK' }],
  );
  expect(loginWithBiometric).not.toHaveBeenCalled();
});

test('stored biometrics are tried once in a run of the app', async () => {
  const state = { biometryType: 'TouchID', isBiometricEnabled: true, isPinEnabled: true } as const;
  await show(state);
  // Unmounts the screen but leaves the store alone. Rendering without `show` keeps the mark of the
  // first attempt, which is what must stop a second one.
  cleanup();
  await renderScreen(<LoginScreen />);
  expect(loginWithBiometric).toHaveBeenCalledOnce();
  await toggle();
  expect(disableBiometric).toHaveBeenCalledOnce();
  // With a PIN set up there is still a quick way in, so `change` returns before its alert.
  expect(alert).not.toHaveBeenCalled();
  expect(screen.getByText('Off for now. Your PIN will do the job.')).toBeTruthy();
});
