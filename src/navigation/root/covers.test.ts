// @vitest-environment jsdom
import { fireEvent, render } from '@testing-library/react';
import { createElement } from 'react';
import { Text } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { MenuView } from '../../components/modals/webMenu';
import { followKeyboardUse } from '../../components/page/lostFocus';
import { coverPage, isPageCovered } from './covers';

/**
 * Appends straight to the body, since covers act on its direct children only. Without a zIndex the
 * element counts as level 0.
 */
const add = (zIndex = '') => {
  const element = document.createElement('div');
  element.style.zIndex = zIndex;
  document.body.append(element);
  return element;
};
/**
 * Boolean makes false of an inert that was never assigned.
 */
const inertOf = (...elements: HTMLElement[]) => elements.map((element) => Boolean(element.inert));

beforeEach(() => {
  // The focus comes back late: a real timer would outlive the page.
  vi.useFakeTimers();
  // Leftovers of an earlier test would be made inert too.
  document.body.replaceChildren();
});

test('everything below the topmost cover is out of reach, also what opens later; alerts and speech stay', async () => {
  const [root, dialog, alert, speech] = [add(), add('9999'), add('99999'), add()];
  speech.setAttribute('aria-live', 'polite');
  const gate = document.createElement('div');
  const lock = document.createElement('div');
  const openGate = coverPage(gate, 'dataGate');
  const unlock = coverPage(lock, 'lock');
  // The lock at 95,000 is the topmost cover. The dialog at 9,999 and the gate at 90,000 lie below
  // it and the alert at 99,999 above; speech has level 0 but is passed over for its aria-live.
  expect(inertOf(root, dialog, gate, lock, alert, speech)).toEqual([true, true, true, false, false, false]);
  const late = add('9999');
  // The observer reports additions after the running code has ended, so this has to wait.
  await vi.waitFor(() => expect(late.inert).toBe(true));
  unlock();
  // The gate is now the topmost cover itself, and nothing is inert at its own level.
  expect(inertOf(root, dialog, gate)).toEqual([true, true, false]);
  openGate();
  expect([...inertOf(root, dialog, late), isPageCovered()]).toEqual([false, false, false, false]);
});

// Two paths are covered. A key on the body is stopped at the window in the capture phase; one
// inside the cover is stopped by the cover's own listener on its way up.
test('no shortcut of the covered page answers', () => {
  const shortcut = vi.fn();
  window.addEventListener('keydown', shortcut);
  const cover = document.createElement('div');
  const uncover = coverPage(cover, 'lock');
  const press = (target: HTMLElement) =>
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'n', bubbles: true }));
  press(document.body);
  press(cover);
  expect(shortcut).not.toHaveBeenCalled();
  uncover();
  press(document.body);
  // Exactly one call also shows that the listeners went with the cover.
  expect(shortcut).toHaveBeenCalledOnce();
  window.removeEventListener('keydown', shortcut);
});

test('a menu of the covered page closes', () => {
  const actions = [{ id: 'remove', title: 'Remove' }];
  const { getByText, queryByText } = render(
    createElement(MenuView, { actions }, createElement(Text, null, 'More')),
  );
  fireEvent.click(getByText('More'));
  expect(queryByText('Remove')).not.toBeNull();
  const uncover = coverPage(document.createElement('div'), 'lock');
  // Asked without waiting: the menu has to be gone when coverPage returns.
  expect(queryByText('Remove')).toBeNull();
  uncover();
});

test('Escape closes no dialog under a cover', () => {
  const closeDialog = vi.fn();
  document.addEventListener('keyup', closeDialog);
  const uncover = coverPage(document.createElement('div'), 'lock');
  const press = () => {
    // A whole keystroke, because the dialog listens for the release and not the press.
    for (const type of ['keydown', 'keyup']) {
      document.body.dispatchEvent(new KeyboardEvent(type, { key: 'Escape', bubbles: true }));
    }
  };
  press();
  expect(closeDialog).not.toHaveBeenCalled();
  uncover();
  press();
  expect(closeDialog).toHaveBeenCalledOnce();
});

// Both people used the mouse first; the key pressed afterwards makes the difference.
test.each([
  ['works by keyboard', 'Tab', true],
  // The next space would press the button again.
  ['pressed a button by mouse and went to another program by Alt+Tab', 'Alt', false],
])('the focus is back after the cover for whoever %s (%s): %s', (_case, key, isBack) => {
  // Has to come before the events below, or it would miss them.
  followKeyboardUse();
  const button = document.createElement('button');
  document.body.append(button);
  fireEvent.pointerDown(button);
  button.focus();
  fireEvent.keyDown(button, { key });
  const uncover = coverPage(document.createElement('div'), 'lock');
  // As a browser does to what is out of reach.
  button.blur();
  uncover();
  // Behind the PIN, which is taken without it.
  fireEvent.keyDown(document.body, { key: 'Enter' });
  // Still nowhere: the focus returns by a timer, so this Enter can't press the button.
  expect(document.activeElement).toBe(document.body);
  vi.runAllTimers();
  // Compares to a boolean so that one line serves both outcomes.
  expect(document.activeElement === button).toBe(isBack);
});
