// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { hearEveryFinger } from './hearEveryFinger';

const onPress = vi.fn();
/** What lies where the finger is. */
let under: Element | null = null;

// Once for the file: the listeners sit on the document, which outlives the body that each test
// rebuilds, and a second set would click twice.
beforeAll(() => {
  document.elementFromPoint = () => under;
  document.addEventListener('click', ({ target, detail, clientX, timeStamp }) =>
    onPress((target as Element).id, detail, clientX, timeStamp),
  );
  hearEveryFinger();
});

beforeEach(() => {
  document.body.innerHTML =
    '<button id="yes"><i>Yes</i></button><button id="off" disabled><i>No</i></button><input id="field"><i id="lock"></i><p data-records="page"><textarea></textarea><button id="count"><i></i></button></p><p data-records="row"><b id="row" tabindex="-1"><i></i></b></p><select id="list"><option>7</option><option>8</option></select>';
  under = null;
  onPress.mockClear();
});

const THUMB = 1;
/** Fingers on the screen. */
const down = new Set<number>();

/**
 * Sends one touch or menu event with a time of its own. The element touched first also counts as
 * what lies under the finger, unless a test has set that before; it stays so until under is
 * emptied.
 */
function send(type: string, at: number, { id = 2, x = 100, on = '#yes i' } = {}): void {
  // Changed before the event goes out: a finger that lands is among the touches, one that leaves
  // is not.
  if (type === 'touchstart') down.add(id);
  if (type === 'touchend') down.delete(id);
  const target = document.querySelector(on);
  under ??= target;
  const touch = { identifier: id, clientX: x, clientY: 100, target };
  const event = new Event(type, { bubbles: true });
  Object.defineProperty(event, 'timeStamp', { value: at });
  target?.dispatchEvent(
    Object.assign(event, { changedTouches: [touch], touches: [...down], pointerType: 'touch' }),
  );
}

const press = (from: number, to: number, on?: string) => {
  send('touchstart', from, { on });
  send('touchend', to, { on });
};
const pressLong = (to: number, on?: string) => {
  send('touchstart', 1_000, { on });
  send('contextmenu', 1_000, { on });
  send('touchend', to, { on });
};
const besideThumb = (thumbAt: number, act: () => void) => {
  send('touchstart', thumbAt, { id: THUMB, on: '#lock' });
  // The thumb has just set it to the lock.
  under = null;
  act();
  send('touchend', 9_000, { id: THUMB, on: '#lock' });
};

// The last column is the time that the single click must carry, or null where none may come. A
// press from 1,000 to 2,800 lasts 1,800 ms and counts; one to 3,100 passes the limit of 2,000.
it.each<[what: string, act: () => void, endedAt: number | null]>([
  ['a short touch, for which the engine clicks', () => press(1_000, 1_100), null],
  ['a long one', () => pressLong(2_800), 2_800],
  [
    'a long one on Windows, where the menu event comes at its end',
    () => {
      // The end is only noted; the first menu event clicks with its time, and the second finds no
      // press any more.
      press(1_000, 1_900);
      send('contextmenu', 1_900);
      send('contextmenu', 1_900);
    },
    1_900,
  ],
  ['one that rests', () => pressLong(3_100), null],
  ['a short one beside the thumb', () => besideThumb(0, () => press(1_000, 1_100)), 1_100],
  ['two that come together', () => besideThumb(900, () => press(1_000, 1_100)), null],
  [
    'one that scrolls beside the thumb',
    () =>
      besideThumb(0, () => {
        send('touchstart', 1_000);
        send('touchmove', 1_100, { x: 130 });
        send('touchend', 1_200);
      }),
    null,
  ],
  ['one on a disabled button', () => pressLong(1_900, '#off i'), null],
  ['one on a field', () => pressLong(1_900, '#field'), null],
  [
    'one over whose button something has come up',
    () => {
      // Set beforehand, so send leaves it: the lock is found at the point, and it does not hold
      // the element touched.
      under = document.querySelector('#lock');
      pressLong(1_900);
    },
    null,
  ],
])('clicks at most once, for what the engine leaves out: %s', (_what, act, endedAt) => {
  act();
  // The click is queued as a microtask during act, so this callback, queued later, runs after it.
  return Promise.resolve().then(() => {
    expect(onPress.mock.calls).toEqual(endedAt ? [['yes', 1, 100, endedAt]] : []);
  });
});

it('ends the typing first, as any press does', async () => {
  const field = document.querySelector('input');
  field?.addEventListener('blur', () => onPress('typed'));
  field?.focus();
  // Focusing the button after its mousedown blurs the field, and the click follows in a microtask.
  pressLong(1_900);
  await Promise.resolve();
  expect(onPress.mock.calls.map(([what]) => what)).toEqual(['typed', 'yes']);
});

it('gives the comment back the focus that the engine takes with a long press, before the press is judged', () => {
  const comment = document.querySelector('textarea');
  comment?.focus();
  send('touchstart', 1_000, { on: '#count i' });
  document.getElementById('count')?.focus();
  // A prevented mousedown keeps the button from being focused, so the focus given back to the
  // comment stays.
  const judge = (event: Event) => event.preventDefault();
  document.addEventListener('mousedown', judge, { once: true });
  send('contextmenu', 1_000, { on: '#count i' });
  send('touchend', 1_900, { on: '#count i' });
  expect(document.activeElement).toBe(comment);
});

it('opens a list of numbers and takes its entry, and opens a target beside its name', async () => {
  const list = document.querySelector('select');
  const showPicker = vi.fn();
  Object.assign(list ?? {}, { showPicker });
  pressLong(1_900, '#list');
  expect(showPicker).toHaveBeenCalledOnce();
  // Otherwise the list would still lie under the finger that presses the entry.
  under = null;
  const onChoose = vi.fn();
  list?.addEventListener('change', onChoose);
  pressLong(1_900, 'option:last-child');
  expect([list?.value, onChoose.mock.calls.length]).toEqual(['8', 1]);
  under = null;
  pressLong(1_900, '#row i');
  await Promise.resolve();
  // Neither the list nor the entry got a click of its own.
  expect(onPress.mock.calls.map(([what]) => what)).toEqual(['row']);
});
