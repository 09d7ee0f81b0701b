// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createRef } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ToastProvider } from './ToastProvider';
import { type ToastApi, useScopedToast, useToast } from './toastContext';

// In the test environment the platform's animations end as they start; a toast lives by their time.
vi.hoisted(() => vi.stubEnv('NODE_ENV', 'development'));

vi.mock('react-native-safe-area-context', () => ({
  useSafeAreaInsets: () => ({ top: 0, right: 0, bottom: 0, left: 0 }),
}));

beforeEach(() => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'requestAnimationFrame', 'cancelAnimationFrame', 'Date'],
  });
});

afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));
const shownToast = () => screen.queryByTestId('toast')?.textContent ?? null;

const apis = {} as { toast: ToastApi; scoped: ToastApi };
const modalHost = createRef<ToastApi>();

function ApiReader() {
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
  await pass(2600);
  expect(shownToast()).toContain('second');
  await pass(700);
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
  act(() => modalHost.current?.hideToast('in the modal'));
  expect(shownToast()).toBeNull();
  rerender(<Host />);
  act(() => apis.scoped.showToast({ message: 'in the app', variant: 'loading' }));
  act(() => apis.toast.hideToast('in the app'));
  expect(shownToast()).toBeNull();
});
