// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { resetAllStores } from '../../ground/platform/StoreResetRegistry';
import { ToastProvider } from './ToastProvider';
import { type ToastApi, useScopedToast, useToast } from './toastContext';
import { setToastsAside } from './toastsAside';

// In the test environment the platform's animations end as they start; a toast lives by their time.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'development'));

// The toast layer reads the insets, and no safe area provider is rendered here.
vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}));

beforeEach(() => {
  // Animations run in script here: they ask for frames and measure by the clock, so frames and
  // `Date` must advance together with the timers.
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'Date'],
  });
});

afterEach(() => {
  // Unmounts while the timers are still fake, so a running toast is stopped on the clock that it
  // began on.
  cleanup();
  vi.useRealTimers();
});

/**
 * Inside `act`, so that state changes made by ending animations are rendered before the next
 * check.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const shownToast = () => screen.queryByTestId('toast')?.textContent ?? null;

/**
 * Filled whenever `ApiReader` renders; a test must render `Host` before it uses them.
 */
const apis = {} as { toast: ToastApi; scoped: ToastApi };
const modalHost = createRef<ToastApi>();

function ApiReader() {
  // Read below the outer provider but outside the nested one: `toast` is the app's host even while
  // the modal is open.
  apis.toast = useToast();
  apis.scoped = useScopedToast();
  return null;
}

function Host({ modalOpen = false }: { readonly modalOpen?: boolean }) {
  return (
    <ToastProvider>
      <ApiReader />
      {modalOpen ? <ToastProvider ref={modalHost} /> : null}
    </ToastProvider>
  );
}

test('a newer toast replaces the one on screen and stays for its own full time', async () => {
  render(<Host />);
  act(() => apis.toast.showToast({ message: 'first' }));
  await pass(2000);
  act(() => apis.toast.showToast({ message: 'second' }));
  expect(shownToast()).toContain('second');
  // A full timeline is 250 + 2500 + 300 = 3050 ms. At 2600 the second toast still stands, though
  // the first would have gone 1550 ms earlier; 700 ms more take it past its end.
  await pass(2600);
  expect(shownToast()).toContain('second');
  await pass(700);
  expect(shownToast()).toBeNull();
});

test('a locked window shows nothing of what was told: that is for whoever unlocks it', async () => {
  const ends: ((isSamePerson: boolean) => void)[] = [];
  // Locking returns the function that unlocks, kept here until `unlock` takes it off again.
  const lock = () => act(() => void ends.push(setToastsAside()));
  const unlock = (isSamePerson: boolean) => act(() => ends.pop()?.(isSamePerson));
  render(<Host />);
  act(() => apis.toast.showToast({ message: 'Mia Stone is no longer among your learners.' }));
  await pass(500);
  lock();
  expect(shownToast()).toBeNull();
  // Far longer than a toast lives: the time behind the lock must not count against it.
  await pass(60_000);
  unlock(true);
  expect(shownToast()).toContain('Mia Stone');
  // Drawn anew, it gets its whole 3050 ms again, and is gone by 4000.
  await pass(4000);
  expect(shownToast()).toBeNull();

  lock();
  // Told while locked, it is recorded but not drawn; unlocking for another person then drops it.
  act(() => apis.toast.showToast({ message: 'Co-signed Ada’s note' }));
  expect(shownToast()).toBeNull();
  unlock(false);
  await pass(500);
  expect(shownToast()).toBeNull();
  act(() => apis.toast.showToast({ message: 'Session Submitted' }));
  await pass(500);
  // The reset reaches the toasts through the handler that they registered, without any lock being
  // involved.
  act(() => resetAllStores());
  expect(shownToast()).toBeNull();
});

test('a loading toast stays until it is hidden; hiding another message leaves it alone', async () => {
  render(<Host />);
  act(() => apis.toast.showToast({ message: 'Saving', variant: 'loading' }));
  await pass(60_000);
  act(() => apis.toast.hideToast('something older'));
  expect(shownToast()).toContain('Saving');
  act(() => apis.toast.hideToast('Saving'));
  expect(shownToast()).toBeNull();
});

test('the action hides the toast before it runs, so that it can show another', () => {
  render(<Host />);
  const onPress = () => apis.toast.showToast({ message: 'Trying again', variant: 'loading' });
  act(() => apis.toast.showToast({ message: 'Failed', action: { label: 'Try Again', onPress } }));
  fireEvent.click(screen.getByRole('button', { name: 'Try Again' }));
  expect(shownToast()).toContain('Trying again');
});

test('scoped toasts go to the host in the open modal, and back to the app once it closes', () => {
  const { rerender } = render(<Host modalOpen />);
  act(() => apis.scoped.showToast({ message: 'in the modal', variant: 'loading' }));
  // Hides through the modal's own host. Had the app's host drawn the toast, it would still be
  // there in the next check.
  act(() => modalHost.current?.hideToast('in the modal'));
  expect(shownToast()).toBeNull();
  rerender(<Host />);
  act(() => apis.scoped.showToast({ message: 'in the app', variant: 'loading' }));
  act(() => apis.toast.hideToast('in the app'));
  expect(shownToast()).toBeNull();
});
