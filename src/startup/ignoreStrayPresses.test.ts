// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { ignoreStrayPresses } from './ignoreStrayPresses';

it('drops the second press of a double click where another screen, dialog or button has come up, and no other press', () => {
  document.body.innerHTML = `<div data-scene><i id="row"></i><i id="other"></i><p data-buttons="running"><i id="stop"></i></p></div>
    <div data-scene><i id="record"></i><i id="back" data-goes-back="true"></i></div><div aria-modal="true"><i id="confirm"></i></div>`;
  const onPress = vi.fn();
  document.body.addEventListener('click', ({ target }) => onPress((target as Element).id));
  ignoreStrayPresses();
  // Gives the ids whose click reached the body, which is none for a dropped press, and empties the
  // mock for the next. The detail is the count of clicks in a row.
  const press = (id: string, detail: number) => {
    const options = { detail, bubbles: true, cancelable: true };
    for (const type of ['mousedown', 'click']) {
      document.getElementById(id)?.dispatchEvent(new MouseEvent(type, options));
    }
    const presses = onPress.mock.calls.flat();
    onPress.mockClear();
    return presses;
  };
  expect(press('row', 1)).toEqual(['row']);
  // The record button is in the other scene, so the second click is dropped there and the third is
  // not.
  expect(press('record', 2)).toEqual([]);
  expect(press('record', 3)).toEqual(['record']);

  expect(press('row', 1)).toEqual(['row']);
  expect(press('other', 2)).toEqual(['other']);
  expect(press('confirm', 2)).toEqual([]);

  expect(press('row', 1)).toEqual(['row']);
  // In the other scene too, yet a button that goes back takes the second press.
  expect(press('back', 2)).toEqual(['back']);

  expect(press('stop', 1)).toEqual(['stop']);
  expect(press('stop', 2)).toEqual(['stop']);
  expect(press('stop', 1)).toEqual(['stop']);
  // The same element, but its buttons have changed state since the first press, so it counts as
  // another button.
  document.querySelector('p')?.setAttribute('data-buttons', 'idle');
  expect(press('stop', 2)).toEqual([]);
  // The keyboard's.
  expect(press('confirm', 0)).toEqual(['confirm']);
});
