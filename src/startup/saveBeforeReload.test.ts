// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { saveBeforeReload } from './saveBeforeReload';

test('the reload keys reload the page once it has saved, and no other key does', async () => {
  const done: string[] = [];
  const save = async () => done.push('saved');
  saveBeforeReload(save, () => done.push('reloaded'));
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
    expect(press({ ...keys, repeat: true })).toBe(true);
    await vi.waitFor(() => expect(done).toEqual(['saved', 'reloaded']));
  }
  // The last is how some keyboards write a letter.
  for (const keys of [{ key: 'r' }, { key: 'F6' }, { key: 'r', ctrlKey: true, altKey: true }]) {
    expect(press(keys)).toBe(false);
  }
});
