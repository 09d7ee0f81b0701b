// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, it, vi } from 'vitest';
import { coverPage } from '../navigation/root/covers';
import { takePressesAsMeant } from './takePressesAsMeant';

const onPress = vi.fn();
/**
 * Silences the log and counts its lines, one for each press dropped as not meant.
 */
const print = vi.spyOn(console, 'log').mockReturnValue();
/** What lies at the place where the last press was. */
let under: Element | null = null;

beforeAll(() => {
  // jsdom has no layout, so the tests say themselves what lies at the place.
  document.elementFromPoint = () => under;
  // As page.css lets them run.
  Element.prototype.getAnimations = function getAnimations() {
    // `data-unseen` marks what is still coming up: such an element reports one running animation,
    // others none.
    return this.hasAttribute('data-unseen') ? [{} as Animation] : [];
  };
  // Called once, as its listeners stay on the page for the whole file.
  takePressesAsMeant();
});

beforeEach(() => {
  print.mockClear();
  vi.useFakeTimers();
  // A minute and a key press lie between the last press of one test and the first of the next, so
  // that no series runs on.
  vi.advanceTimersByTime(60_000);
  document.dispatchEvent(new KeyboardEvent('keydown'));
  // Built anew for each test, which also undoes what the tests change in `dataset`.
  document.body.innerHTML = `
    <div data-scene><i id="entry"></i><i id="other"></i><button id="end">End</button></div>
    <div data-scene><button id="back" data-goes-back="true"></button></div>
    <div aria-modal="true"><i id="ok"></i></div>
    <div data-seen-first id="question"><button id="start">Start</button><button id="end-too">End</button></div>
    <p data-records="row" id="row"><button id="yes">Yes</button><button id="no">No</button></p>
    <p data-records="row" id="next"><button id="next-yes">Yes</button></p>
    <p data-records="page" id="page"><button id="step-1">1 Yes</button><button id="step-2">2 Yes</button><button id="page-no">No</button>
      <span id="timer" data-stopwatch="running"><button id="count">Count</button><button id="stop">Stop</button></span>
      <span data-records="nothing"><button id="delete">Delete</button></span>
      <textarea id="comment"></textarea></p>
    <p data-records="page" id="opened"><button id="other-page">Other</button></p>
    <div data-step="1"><i id="step"></i></div>
    <div role="checkbox" id="behind-words"><i data-row-mark></i><i id="words"></i></div>
    <textarea id="field"></textarea><textarea id="new-name" data-new-name></textarea><i id="paper"></i>`;
  // Assigned, not added, so there is one handler however many tests run. A press that is stopped
  // before it reaches the body leaves no id.
  document.body.onclick = ({ target }) => onPress((target as Element).id);
});

const element = (id: string) => document.getElementById(id) as HTMLElement;

interface Hand {
  readonly detail?: number;
  readonly x?: number;
  /** Seconds since the press before. */
  readonly after?: number;
  /** By so many seconds. */
  readonly handledLate?: number;
}

/**
 * `timeStamp` has no setter, so an own property covers it with the time of the test's clock. A
 * `secondsAgo` of 4 sets it back by 4000 ms.
 */
const atPresent = (event: Event, secondsAgo = 0) =>
  Object.defineProperty(event, 'timeStamp', { value: performance.now() - secondsAgo * 1000 });

/**
 * `dispatchEvent` gives false once the `mousedown` is prevented, and a browser then leaves the
 * focus where it is. True means that the press would move it.
 */
function movesFocus(id: string, after: number): boolean {
  vi.advanceTimersByTime(after * 1000);
  const options = { detail: 1, bubbles: true, cancelable: true };
  return element(id).dispatchEvent(atPresent(new MouseEvent('mousedown', options)));
}

/** Gives what was pressed by it. */
function press(id: string, { detail = 1, x = 100, after = 1, handledLate = 0 }: Hand = {}): string[] {
  vi.advanceTimersByTime(after * 1000);
  const options = { detail, clientX: x, clientY: 100, bubbles: true, cancelable: true };
  for (const type of ['mousedown', 'click']) {
    element(id).dispatchEvent(atPresent(new MouseEvent(type, options), handledLate));
  }
  // Set after the events, so the next press finds this element at the place unless the test puts
  // another there.
  under = element(id);
  const presses = onPress.mock.calls.flat();
  // Cleared each time, so a result holds the ids of its own press alone.
  onPress.mockClear();
  return presses;
}

it('drops the second press of a double click where another screen, dialog or button has come up, and no other press', () => {
  expect(press('entry')).toEqual(['entry']);
  // `entry` lies in a screen and `ok` in a dialog, so the second press is dropped. The third
  // counts: that hand goes on pressing.
  expect(press('ok', { detail: 2, after: 0.2 })).toEqual([]);
  expect(press('ok', { detail: 3, after: 0.2 })).toEqual(['ok']);

  expect(press('entry')).toEqual(['entry']);
  expect(press('other', { detail: 2, after: 0.2 })).toEqual(['other']);

  expect(press('entry')).toEqual(['entry']);
  expect(press('back', { detail: 2, after: 0.2 })).toEqual(['back']);

  expect(press('stop')).toEqual(['stop']);
  expect(press('stop', { detail: 2, after: 0.2 })).toEqual(['stop']);
  expect(press('stop')).toEqual(['stop']);
  // The button stays the same element; the new state of its stopwatch alone makes the second press
  // a stray one.
  element('timer').dataset.stopwatch = 'paused';
  expect(press('stop', { detail: 2, after: 0.2 })).toEqual([]);
  expect(press('delete')).toEqual(['delete']);
  // Both buttons lie on one page, but `delete` has a `data-records` of its own around it, and that
  // is enough of a difference.
  expect(press('page-no', { detail: 2, after: 0.2 })).toEqual([]);
  // The keyboard's.
  expect(press('ok', { detail: 0 })).toEqual(['ok']);
});

it('takes a double click as one also when the hand moves a little, for which the engine counts anew', () => {
  expect(press('entry')).toEqual(['entry']);
  // 3 pixels on, the engine starts again at 1, so the 0.2 s and the small distance have to tell
  // that this is the second press. The one after it is the third and counts.
  expect(press('ok', { x: 103, after: 0.2 })).toEqual([]);
  expect(press('ok', { x: 103, after: 0.2, detail: 2 })).toEqual(['ok']);
  // Two that are meant.
  expect(press('entry', { after: 0.4 })).toEqual(['entry']);
  // What has come up is a step, not a screen or a dialog, so the same 0.2 s and 3 pixels drop
  // nothing.
  expect(press('step', { x: 103, after: 0.2 })).toEqual(['step']);
});

// Each row presses `first`, puts `second` at the same place and presses it `after` seconds later.
// Another answer is dropped after 1 s and counts after 2.5 s; a row in the place of its buttons is
// dropped after 30 s and counts after 90 s.
it.each<[what: string, first: string, second: string, after: number, counts: boolean]>([
  ['the same button', 'yes', 'yes', 1, true],
  ['the next step’s answer of the same name', 'step-1', 'step-2', 1, true],
  ['another answer', 'yes', 'no', 1, false],
  ['another answer after a pause', 'yes', 'no', 2.5, true],
  ['the row in the place of its buttons, at the next trial', 'yes', 'row', 30, false],
  ['the row in the place of its buttons, much later', 'yes', 'row', 90, true],
  ['another target’s button, at the next trial', 'yes', 'next-yes', 30, false],
  ['what stores something after a button that doesn’t', 'end', 'page-no', 1, true],
  ['what a target holds that the row has opened', 'row', 'page-no', 1, true],
  ['a screen that a recording one has opened', 'page-no', 'other-page', 1, true],
  ['the next row’s answer after a look at the one that goes', 'delete', 'page-no', 1, true],
  ['the next button of a stopwatch', 'count', 'stop', 1, true],
])('takes a series at one place as the hand meant it: %s', (_what, first, second, after, counts) => {
  press(first);
  // Has to follow the first press, which sets `under` to its own button.
  under = element(second);
  expect(press(second, { after })).toEqual(counts ? [second] : []);
});

it('goes on dropping until the hand has paused, has moved, or was pressed beside', () => {
  press('yes');
  under = element('no');
  // A dropped press prolongs the series: the fifth comes 5 s after `yes`, past the 2.5 s that free
  // another answer above, and is still dropped.
  for (let count = 0; count < 5; count += 1) expect(press('no')).toEqual([]);
  expect(press('no', { x: 130 })).toEqual(['no']);

  press('yes', { x: 200 });
  // `under` is still `yes` here. The old button hasn't gone, so 10 pixels aside the hand has
  // chosen its neighbour.
  expect(press('no', { x: 210 })).toEqual(['no']);

  press('yes', { x: 300 });
  under = element('row');
  // Away by 100 pixels, then a press at the old place: the movement in between is what lets it
  // count.
  document.dispatchEvent(new MouseEvent('pointermove', { clientX: 400, clientY: 100 }));
  expect(press('row', { x: 300 })).toEqual(['row']);
});

it.each([
  ['row', 'page-no', 'page'],
  ['page-no', 'other-page', 'opened'],
])('takes no press of a hand that rests on "%s" until "%s" can have been seen', (first, second, page) => {
  press(first);
  element(page).dataset.unseen = '';
  expect(press(second, { after: 0.1 })).toEqual([]);
  delete element(page).dataset.unseen;
  // Once the page has been seen, presses count in quick succession too: the dropped one starts no
  // series of drops.
  for (let count = 0; count < 3; count += 1) expect(press(second, { after: 0.5 })).toEqual([second]);

  press(first);
  element(page).dataset.unseen = '';
  // 30 pixels of movement let the press through although the page is still unseen.
  document.dispatchEvent(new MouseEvent('pointermove', { clientX: 130, clientY: 100 }));
  expect(press(second, { x: 130 })).toEqual([second]);
});

it('decides nothing by who presses again, until what has come up there can have been seen', () => {
  const question = element('question');
  press('end');
  question.dataset.unseen = '';
  // Pressing again and again doesn't make it meant: all three are dropped, 0.4 s apart.
  for (let count = 0; count < 3; count += 1) expect(press('start', { after: 0.4 })).toEqual([]);
  expect(press('end-too')).toEqual(['end-too']);
  expect(press('start', { x: 130 })).toEqual(['start']);
  press('entry');
  expect(press('start')).toEqual(['start']);

  press('end');
  expect(press('start', { after: 0.4 })).toEqual([]);
  // The gap before both presses is 0.4 s. That the question can now have been seen is what
  // decides.
  delete question.dataset.unseen;
  expect(press('start', { after: 0.4 })).toEqual(['start']);
});

it('takes the least touch of a trackpad for no look at the screen', () => {
  const scroll = (deltaY: number) => document.dispatchEvent(new WheelEvent('wheel', { deltaY }));
  press('yes');
  under = element('no');
  // 2 and −3 are too little for a look at the screen; six steps of 2, 12 in all, are enough.
  scroll(2);
  scroll(-3);
  expect(press('no')).toEqual([]);
  for (let step = 0; step < 6; step += 1) scroll(2);
  expect(press('no')).toEqual(['no']);
});

it('starts no stopwatch that has ended by itself a moment ago, and none for who goes on counting', () => {
  const timer = element('timer');
  press('count');
  timer.dataset.stopwatch = 'over';
  timer.dataset.unseen = '';
  // Dropped even 200 pixels from the counting, as the state has just become `over` and is unseen.
  expect(press('stop', { x: 300, after: 0.2 })).toEqual([]);
  delete timer.dataset.unseen;
  // The press dropped at 300 hasn't ended the series at 100, where the hand goes on counting. At
  // 300 the next one then counts.
  for (let count = 0; count < 4; count += 1) expect(press('stop')).toEqual([]);
  expect(press('stop', { x: 300 })).toEqual(['stop']);
});

it('lets a mouse go on sooner than a finger, which rests less exactly', () => {
  // A `MouseEvent` has no `pointerType` of its own, so it is put on afterwards.
  const moveTo = (clientX: number, pointerType: string) =>
    document.dispatchEvent(
      Object.assign(new MouseEvent('pointermove', { clientX, clientY: 100 }), { pointerType }),
    );
  press('yes');
  under = element('no');
  // The same 12 pixels are still rest for a finger, but a movement for the mouse below.
  moveTo(112, 'touch');
  expect(press('no', { x: 112 })).toEqual([]);
  moveTo(112, 'mouse');
  expect(press('no', { x: 112 })).toEqual(['no']);
});

it('goes on dropping while the thumb that holds the device trembles', () => {
  const send = (type: string, pointerId: number, clientX: number) =>
    document.dispatchEvent(
      Object.assign(new MouseEvent(type, { clientX }), { pointerType: 'touch', pointerId }),
    );
  press('yes');
  under = element('no');
  // Pointer 2 is the thumb at 400, pointer 3 the finger at 100. The thumb moves 1 pixel from where
  // it went down; measured from the finger's place it would be 301 and end the series.
  send('pointerdown', 2, 400);
  send('pointerdown', 3, 100);
  send('pointermove', 2, 401);
  expect(press('no')).toEqual([]);
});

it('judges a press by the time at which the hand made it', () => {
  press('yes');
  under = element('no');
  // Handled 5 s after `yes` but made 4 s before that, so 1 s after it. By the time of handling, it
  // would be past the pause of 2.5 s and count.
  expect(press('no', { after: 5, handledLate: 4 })).toEqual([]);
});

it('presses what the hand pressed when the end of the typing moves the page', () => {
  element('field').focus();
  // The button gets the `mousedown`, but the click arrives at the body, as when the page moves
  // before the release. One press of `end` is expected and none of the body.
  element('end').dispatchEvent(
    new MouseEvent('mousedown', { detail: 1, clientX: 100, clientY: 100, bubbles: true }),
  );
  document.body.dispatchEvent(
    new MouseEvent('click', { detail: 1, clientX: 100, clientY: 100, bubbles: true }),
  );
  expect(onPress.mock.calls.flat()).toEqual(['end']);
  // These events don't go through `press`, which would have cleared the mock.
  onPress.mockClear();
});

it.each([
  ['comment', 'yes', true],
  ['comment', 'end', false],
])('keeps the focus in the %s as "%s" is pressed: %s', (field, button, stays) => {
  element(field).focus();
  // `yes` lies within `data-records` and leaves the focus in the comment; `end` lies outside and
  // takes it.
  expect(movesFocus(button, 1)).toBe(!stays);
});

it.each([
  ['beside everything', 'paper', 0.1, []],
  ['beside everything', 'paper', 1, ['paper']],
  ['on a button', 'end', 0.1, ['end']],
  ['on the words of a row', 'words', 0.1, ['words']],
  ['behind the words of a row', 'behind-words', 0.1, []],
  ['behind the words of a row', 'behind-words', 1, ['behind-words']],
])('lets who comes back type on: a press %s ("%s") after %d s in front hits %j', (_where, id, after, hit) => {
  element('field').focus();
  // Stands for the return to the window; the seconds of the table count from here.
  window.dispatchEvent(atPresent(new FocusEvent('focus')));
  expect(movesFocus(id, after)).toBe(hit.length > 0);
  // No more time passes here, as `movesFocus` has already waited for `after`.
  expect(press(id, { after: 0 })).toEqual(hit);
});

it('tells the log of each press that it drops as not meant, and of no other', () => {
  press('yes');
  under = element('no');
  for (let count = 0; count < 3; count += 1) expect(press('no')).toEqual([]);
  expect(print).toHaveBeenCalledTimes(3);

  element('field').focus();
  window.dispatchEvent(atPresent(new FocusEvent('focus')));
  // Dropped because of the return to the window and not as a press that wasn't meant, so the count
  // stays at 3.
  expect(press('paper', { x: 300, after: 0.1 })).toEqual([]);
  expect(press('yes', { x: 300 })).toEqual(['yes']);
  expect(print).toHaveBeenCalledTimes(3);
});

it('takes no control by the press that comes back to a new name of a list, and the next press as ever', () => {
  element('new-name').focus();
  window.dispatchEvent(atPresent(new FocusEvent('focus')));
  // From the plain field, the same press on `end` after 0.1 s counts; from a `data-new-name` it
  // doesn't.
  expect(movesFocus('end', 0.1)).toBe(false);
  expect(press('end', { after: 0 })).toEqual([]);
  // A disabled button, which the end of the typing enables, gets no `mousedown`.
  vi.advanceTimersByTime(1_000);
  // What dropped the press before has to end without a `mousedown`, as this press sends none.
  for (const type of ['pointerdown', 'click']) {
    element('start').dispatchEvent(atPresent(new MouseEvent(type, { detail: 1, bubbles: true })));
  }
  expect(onPress.mock.calls.flat()).toEqual(['start']);
  onPress.mockClear();
});

it('lets the PIN be typed on after a press beside it', () => {
  element('field').focus();
  const uncover = coverPage(document.createElement('div'), 'lock');
  // Under the lock, a press on bare paper leaves the focus where it is, and one on a button still
  // takes it.
  expect([movesFocus('paper', 1), movesFocus('start', 1)]).toEqual([false, true]);
  uncover();
  expect(movesFocus('paper', 1)).toBe(true);
});
