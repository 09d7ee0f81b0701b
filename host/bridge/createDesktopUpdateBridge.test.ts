/*
 * Emits before, between and after subscriptions, and checks what the hub replays to the first
 * subscriber and to later ones.
 */
import { expect, test, vi } from 'vitest';
import { createDesktopUpdateBridge } from './createDesktopUpdateBridge';

interface Update {
  name: string;
  number?: number;
}

test('the first subscriber gets the first fifty missed events; later ones the last download', () => {
  const hub = createDesktopUpdateBridge<Update>();
  // Numbers 1 to 54 are "checking" and 55 to 60 "downloaded". The buffer is full at 50, yet number
  // 60 is still remembered as the last download.
  for (let number = 1; number <= 60; number++)
    hub.emit({ name: number < 55 ? 'checking' : 'downloaded', number });
  const first = vi.fn();
  hub.subscribe(first);
  expect(first.mock.calls.map(([event]) => event.number)).toEqual(
    Array.from({ length: 50 }, (_, i) => i + 1),
  );

  const later = vi.fn();
  hub.subscribe(later);
  expect(later.mock.calls).toEqual([[{ name: 'downloaded', number: 60 }]]);
});

test('what arrives between two subscribers is lost, a download aside', () => {
  const hub = createDesktopUpdateBridge<Update>();
  const first = vi.fn();
  // Subscribes and leaves at once: the hub has no listener now, but it no longer buffers either.
  hub.subscribe(first)();
  hub.emit({ name: 'error' });
  hub.emit({ name: 'downloaded' });
  const next = vi.fn();
  hub.subscribe(next);
  expect(first).not.toHaveBeenCalled();
  expect(next.mock.calls).toEqual([[{ name: 'downloaded' }]]);
});
