// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { act, cleanup, fireEvent, screen } from '@testing-library/react';
import { Alert } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { renderScreen } from '../../../../tests/support/screens/renderScreen';
import { SecuritySetupError } from '../../../stores/auth/SecuritySetupError';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { SetupSecurityScreen } from './SetupSecurityScreen';

/**
 * Drives the set-up screen through clicks and typed PINs and checks the headings, the shown errors
 * and the calls that reach the auth store. The store is the real one, with its two slow actions
 * replaced by mocks. `show` puts the state in place and renders; `press` and `enterPin` then move
 * the screen on. This snapshot is taken before a test changes the store, so each `show` starts
 * from the same state.
 */
const initial = useAuthStore.getState();
const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
const setupSecurityChoice = vi.fn(async () => {});
const enableBiometric = vi.fn(async () => {});

const press = (testId: string) => act(async () => void fireEvent.click(screen.getByTestId(testId)));
const heading = () => screen.getByRole('heading').textContent;

async function show(state: Partial<typeof initial> = {}) {
  // `true` replaces the whole state instead of merging, so flags set by an earlier test, such as
  // the recovery flag, don't survive.
  useAuthStore.setState({ ...initial, setupSecurityChoice, enableBiometric, ...state }, true);
  await renderScreen(<SetupSecurityScreen />);
}

async function enterPin(pin: string) {
  fireEvent.change(screen.getByTestId('pin-input'), { target: { value: pin } });
  // The tests never press the submit button: a full PIN submits itself, once the fake clock has
  // moved on.
  await act(() => vi.advanceTimersByTimeAsync(300));
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('a PIN is followed by the offer of biometrics, whose failure doesn’t keep it from being saved', async () => {
  enableBiometric.mockRejectedValueOnce(new Error('no sensor'));
  await show({ biometryType: 'TouchID' });
  await press('choose-pin');
  await enterPin('1234');
  await enterPin('1234');
  expect(heading()).toBe('Enable Touch ID?');
  // Back from the offer leads to the confirming step, not the first one: the first PIN is kept and
  // only the field is emptied.
  await act(async () => void fireEvent.click(screen.getByLabelText('Back')));
  expect(heading()).toBe('Confirm Your PIN');
  expect((screen.getByTestId('pin-input') as HTMLInputElement).value).toBe('');
  await enterPin('1234');
  await press('enable-biometric-button');
  // One call proves that nothing was saved before the offer was answered, and that the failed
  // enrolment didn't stop the PIN.
  expect(setupSecurityChoice.mock.calls).toEqual([['pin', '1234']]);
});

test.each([
  [new SecuritySetupError('Please sign in again'), 'Please sign in again'],
  [new Error('OS keystore unreachable'), 'Could not set your PIN. Please try again.'],
])('a PIN that can’t be saved starts over with a reason for people: %s', async (reason, shown) => {
  setupSecurityChoice.mockRejectedValueOnce(reason);
  await show();
  await press('choose-pin');
  await enterPin('1234');
  await enterPin('1234');
  expect(heading()).toBe('Set Your PIN');
  expect(screen.getByTestId('pin-error').textContent).toBe(shown);
});

test('after lost data the password alone is no choice, and a known PIN leads to the sign-in', async () => {
  // A plain `Error` is enough, as this case is recognised by its message and not by its class.
  setupSecurityChoice.mockRejectedValueOnce(new Error('NO_KEY_AVAILABLE'));
  await show({ needsSecurityRecovery: true, isAuthenticated: true, biometryType: 'TouchID' });
  expect(heading()).toBe('Unlock Your Data');
  expect(screen.queryByTestId('choose-password')).toBeNull();
  await press('choose-biometric-only');
  expect(alert).toHaveBeenCalledWith(
    'Couldn’t set up without a PIN',
    'Your account isn’t ready for PIN-free sign-in yet. Please set a 4-digit PIN instead.',
    [{ text: 'OK' }],
  );
  await press('recovery-have-pin');
  expect(useAuthStore.getState()).toMatchObject({ needsSecurityRecovery: false, isAuthenticated: false });
});
