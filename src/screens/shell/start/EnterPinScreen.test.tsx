// @vitest-environment jsdom
import '../../../../tests/support/installedBrowserGlobals';
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react';
import { Alert } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { queueAlert, setAlertsAside } from '../../../components/modals/WebAlertDialog';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { holdUnsavedForm } from '../../../ground/platform/unsavedForms';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { EnterPinScreen } from './EnterPinScreen';

vi.mock('../../../services/accounts/deviceJobs/deviceJobsService', () => ({
  triggerDeviceJobsPoll: () => {},
}));

/**
 * With initial metrics the provider can render its children at once instead of waiting for a
 * measured layout.
 */
const METRICS = {
  frame: { x: 0, y: 0, width: 480, height: 800 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};
/**
 * Answers like a wrong PIN: it sets the error and resolves without touching isLocked, so the
 * screen stays locked and takes its path back to an empty, focused field.
 */
const unlockWithPin = vi.fn(async (_pin: string) => {
  useAuthStore.setState({ error: 'Incorrect PIN. 4 attempts remaining.', pinLoginAttempts: 1 });
});
/**
 * Taken once as the module loads, before a test changes the store, so that each test can start
 * from it.
 */
const initial = useAuthStore.getState();
const field = () => screen.getByTestId<HTMLInputElement>('pin-input');
/**
 * The async act lets effects and promises that the change sets off settle before the test goes on.
 */
const type = (value: string) => act(async () => void fireEvent.change(field(), { target: { value } }));
const pressEnter = () => act(async () => void fireEvent.keyDown(field(), { key: 'Enter' }));
const show = () =>
  render(
    <SafeAreaProvider initialMetrics={METRICS}>
      <EnterPinScreen />
    </SafeAreaProvider>,
  );

// The fake clock must be in place before the screen mounts, or timers started while mounting would
// run on the real one.
beforeEach(() => {
  vi.useFakeTimers();
  // Forgets the calls of the test before but keeps the wrong-PIN behaviour.
  unlockWithPin.mockClear();
  const locked = { isLoading: false, isAuthenticated: true, isLocked: true, isPinEnabled: true };
  // The final true replaces the whole state instead of merging, so nothing that an earlier test
  // set survives. The session is authenticated and locked, which makes the screen unlock rather
  // than log in.
  useAuthStore.setState({ ...initial, ...locked, lockReason: 'device-locked', unlockWithPin }, true);
  show();
});
// Unmounts while the fake clock still runs, so that timers the screen cancels are cancelled on the
// clock that made them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('four digits are submitted once, whether or not Enter follows; three never', async () => {
  await type('123');
  // Enter with three digits reaches submit, which returns early because the length is wrong.
  await pressEnter();
  expect(unlockWithPin).not.toHaveBeenCalled();
  await type('1234');
  await pressEnter();
  // Leaves an automatic submit ample time to fire. If Enter had not cancelled it, a second call
  // would show up in the list below.
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(unlockWithPin.mock.calls).toEqual([['1234']]);
  // The first submit emptied the field, so these digits are a new entry. No Enter follows, so the
  // second call comes from the automatic submit alone.
  await type('4321');
  await act(() => vi.advanceTimersByTimeAsync(300));
  expect(unlockWithPin).toHaveBeenCalledTimes(2);
});

test('after a wrong PIN the field is empty and ready, and the screen says why the app is locked', async () => {
  expect(screen.queryByText('Your device locked while Brevan Vima was in the background.')).not.toBeNull();
  await type('1234');
  await pressEnter();
  expect(screen.getByTestId('error-message').textContent).toBe('Incorrect PIN. 4 attempts remaining.');
  // Focus matters as much as the empty value: submit blurs the field before the check and has to
  // give the focus back.
  expect([field().value, document.activeElement]).toEqual(['', field()]);
});

test('the lock names whose account is open, and nobody while another one is being opened', () => {
  // Hides the outer show on purpose of this test only: it patches the store under the mounted
  // screen instead of rendering again.
  const show = (patch: object) =>
    act(() => useAuthStore.setState({ userEmail: 'ada@practice.example', ...patch }));
  show({});
  expect(screen.queryByText('ada@practice.example')).not.toBeNull();
  // The address is still in the store, so its absence proves that the switch hides it.
  show({ isSwitchingEnv: true });
  expect(screen.queryByText('ada@practice.example')).toBeNull();
});

// In the second case the two addresses differ only in the case of a letter, so they count as one
// person and the notice stays away.
test.each([
  ['two people have accounts', ['ada@practice.example', 'sam@practice.example'], true],
  ['one person has two', ['ada@practice.example', 'Ada@practice.example'], false],
])('where %s on the device, the lock says whether they share its PIN', async (_case, owners, isShared) => {
  const accounts = owners.map((authEmail, index) => ({ env: { name: `Practice ${index}` }, authEmail }));
  // Answers a single read, so it has to be set before the screen mounts again. The screen from
  // beforeEach has already done its own loading.
  vi.spyOn(secureStorage, 'get').mockResolvedValueOnce(JSON.stringify(accounts));
  cleanup();
  await act(async () => void show());
  const text = screen.queryByText('This computer has one PIN for everybody who uses it.');
  expect(text !== null).toBe(isShared);
});

// The first case has no prior account and falls back to the engineer; in the second the prior
// account wins over the engineer.
test.each([
  ['the engineer', null, 'kit@staff.example'],
  ['whoever worked here before', 'sam@practice.example', 'sam@practice.example'],
])('in a support session the lock names %s, whose PIN it wants', (_who, priorUserEmail, named) => {
  const { setPriorAccount, start, clear } = useSupportSessionStore.getState();
  const targetEmail = 'ada@practice.example';
  cleanup();
  setPriorAccount(null, null, priorUserEmail);
  start({ sessionId: 's1', targetEmail, engineerEmail: 'kit@staff.example' });
  useAuthStore.setState({ userEmail: targetEmail });
  show();
  // expect.anything() matches whatever is neither null nor undefined, so one comparison checks
  // that the right address is there and the customer's is not.
  expect([screen.queryByText(named), screen.queryByText(targetEmail)]).toEqual([expect.anything(), null]);
  // The support session lives in a store of its own, which beforeEach doesn't reset; left running,
  // it would change the address in later tests.
  clear();
});

test('a check that takes long says that it runs, and an end without a word leaves the field ready', async () => {
  let end = () => {};
  // Holds the check open until the test calls end, and sets no error, so the screen has to recover
  // without one.
  unlockWithPin.mockImplementationOnce(() => new Promise((resolve) => (end = resolve)));
  await type('1234');
  await pressEnter();
  // No time has passed on the fake clock yet, so the check doesn't count as slow. The 1000 ms
  // below go past the limit of 500.
  expect(screen.queryByLabelText('Signing in')).toBeNull();
  await act(() => vi.advanceTimersByTimeAsync(1000));
  expect(screen.queryByLabelText('Signing in')).not.toBeNull();
  // The clock isn't moved after this, so the spinner has to go as soon as the check ends, not
  // after another delay.
  await act(async () => end());
  expect([field().value, document.activeElement]).toEqual(['', field()]);
  expect(screen.queryByLabelText('Signing in')).toBeNull();
});

test('the ways past the PIN ask nothing, also while a form is not saved', () => {
  const alerts = catchAlerts();
  const ways = { signInWithPasswordFromLock: vi.fn(), forgotPin: vi.fn() };
  act(() => useAuthStore.setState(ways));
  // Mounts the screen anew, so that its buttons work with the replaced actions.
  cleanup();
  show();
  // From here a form counts as unsaved, until the returned function is called.
  const saved = holdUnsavedForm();
  for (const button of ['unlock-use-password-button', 'forgot-pin-button']) {
    fireEvent.click(screen.getByTestId(button));
  }
  saved();
  expect(ways.signInWithPasswordFromLock).toHaveBeenCalledOnce();
  expect(ways.forgotPin).toHaveBeenCalledOnce();
  expect(alerts.count()).toBe(0);
  vi.restoreAllMocks();
});

test('starting over with data that can’t be opened asks first, also on the lock', async () => {
  vi.spyOn(Alert, 'alert').mockImplementation(queueAlert as typeof Alert.alert);
  const endAside = setAlertsAside();
  act(() => useAuthStore.setState({ error: DB_UNOPENABLE_KEPT_MESSAGE }));
  fireEvent.click(screen.getByTestId('kept-data-start-over'));
  // getByRole throws when there is no dialog, so this line also proves that the question was
  // asked. Searching within the dialog keeps a Cancel elsewhere on the page out of it.
  fireEvent.click(within(screen.getByRole('alertdialog')).getByText('Cancel'));
  endAside(true);
  expect(screen.queryByRole('alertdialog')).toBeNull();
});
