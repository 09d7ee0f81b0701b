// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { catchAlerts } from '../../tests/support/alerts';
import { holdUnsavedForm } from '../ground/platform/unsavedForms';
import { askBeforeClosingKeys } from './askBeforeClosingKeys';

test('the closing keys ask before they take an unsaved form along, and are left alone otherwise', async () => {
  const close = vi.fn();
  askBeforeClosingKeys(close);
  const alerts = catchAlerts();
  // `dispatchEvent` returns false when a listener prevented the default, so `press` gives true
  // where the key was held back.
  const press = (key: string, options: KeyboardEventInit = { ctrlKey: true }) =>
    !document.body.dispatchEvent(
      new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...options }),
    );
  expect(press('w')).toBe(false);

  const saved = holdUnsavedForm();
  // A plain "w" is typing and Ctrl+S closes nothing.
  expect([press('w', {}), press('s')]).toEqual([false, false]);
  expect([press('w'), press('F4'), press('W')]).toEqual([true, true, true]);
  // Three presses, one question: `isAsking` drops the later two.
  expect(alerts.count()).toBe(1);
  await alerts.press('Cancel');
  // The answer clears `isAsking` only some microtasks later, so the press is repeated until it
  // opens a new question.
  await vi.waitFor(() => {
    expect(press('w', { metaKey: true })).toBe(true);
    expect(alerts.count()).toBe(1);
  });
  await alerts.press('Close');
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce());
  saved();
});
