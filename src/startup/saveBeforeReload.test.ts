// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { catchAlerts } from '../../tests/support/alerts';
import { holdUnsavedForm } from '../ground/platform/unsavedForms';
import { saveBeforeReload } from './saveBeforeReload';

test('a form that is not saved is reloaded over only when the person says so', async () => {
  const reload = vi.fn();
  saveBeforeReload(async () => undefined, reload);
  const alerts = catchAlerts();
  const press = () => document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'F5', bubbles: true }));
  const saved = holdUnsavedForm();
  press();
  // Comes while the first question is open: `isAsking` swallows it, so one alert is up and not
  // two.
  press();
  expect(alerts.count()).toBe(1);
  await alerts.press('Cancel');
  // `isAsking` falls back only after the answer has come through `mayLoseForms`, so a key pressed
  // at once may still be ignored. The press is repeated until a new question is up.
  await vi.waitFor(() => {
    press();
    expect(alerts.count()).toBe(1);
  });
  await alerts.press('Reload');
  await vi.waitFor(() => expect(reload).toHaveBeenCalledOnce());
  // Left in place, the hold would make the keys of the next test ask first.
  saved();
});

test('the reload keys reload the page once it has saved, and no other key does', async () => {
  const done: string[] = [];
  const save = async () => done.push('saved');
  saveBeforeReload(save, () => done.push('reloaded'));
  // `dispatchEvent` gives false for a prevented event, so `press` gives true where the browser's
  // own reload is held back. That needs `cancelable`.
  const press = (options: KeyboardEventInit) =>
    !document.body.dispatchEvent(
      new KeyboardEvent('keydown', { bubbles: true, cancelable: true, ...options }),
    );
  const reloadKeys = [
    { key: 'F5' },
    { key: 'R', ctrlKey: true, shiftKey: true },
    { key: 'r', metaKey: true },
  ];
  for (const keys of reloadKeys) {
    done.length = 0;
    expect(press(keys)).toBe(true);
    // A key held down is prevented too but starts no second save, so `done` gets one pair.
    expect(press({ ...keys, repeat: true })).toBe(true);
    await vi.waitFor(() => expect(done).toEqual(['saved', 'reloaded']));
  }
  // The last is how some keyboards write a letter.
  for (const keys of [{ key: 'r' }, { key: 'F6' }, { key: 'r', ctrlKey: true, altKey: true }]) {
    expect(press(keys)).toBe(false);
  }
});
