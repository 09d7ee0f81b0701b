// Who records looks at the learner, and presses where the finger rests. Meanwhile another button may have come up there:
// buttons are exchanged, rows move, screens change. Here every press of mouse and finger is taken as the hand meant it.
//
// - A double click opens something. Its second press does nothing to what has come up by the first.
// - A series of presses that records belongs to the button with which it began. Any other button there takes none of them
//   until the hand has moved or paused: less may be stored than was pressed, but never another answer, or another target's.
// - Other presses open or close something. The next one counts as soon as people can have seen what it hits, which takes
//   longest for what starts or decides something.
// - A stopwatch that has ended by itself isn't started by somebody who went on counting, or was about to stop it.
// - A press counts also when it ends the typing in a field, and the page moves under it for that.
// - The press that brings the window to the front means nothing else, unless it hits a control: it ends no typing, or half a
//   text would be saved, and nothing happens where a note looks like empty paper. While a list's new name is typed, a control
//   doesn't count either: its rows look like paper, too. Under the lock the PIN keeps the focus.
// - Who records in the middle of a comment types on: the focus stays, or each space would press the button again.
//
// What nobody can have seen yet, the page's own animations tell (see page.css). The keyboard presses what has the focus.

import { isSamePlace, PAUSE_MS } from '../components/page/restingHand';
import { logger } from '../ground/logger/logger';
import { isPageCovered } from '../navigation/root/covers';

/** What comes and goes as a whole: a screen, a dialog, a row, a list's entry, the buttons of a stopwatch or of a step. */
const LAYER = '[data-scene], [aria-modal="true"], [data-records], [data-stopwatch], [data-step], option';
/** Two quick presses on "Back" are meant: they go back twice. */
const BACK_BUTTON = '[data-goes-back]';
/** Where presses store something; the value is what it is (see restingHand.ts). */
export const RECORDING = '[data-records]';
/** What starts or decides something. */
const SEEN_FIRST = '[data-seen-first]';
/** Its buttons follow on each other, unless it has ended by itself: then it is "over". The value is its state. */
const STOPWATCH = '[data-stopwatch]';
export const CONTROL =
  'button, [role="button"], [role="checkbox"], [role="radio"], [role="switch"], [role="tab"]';
const FIELD_OR_LINK = 'input, textarea, select, a, [role="link"]';
/** A note's row, where neither its mark nor its words are. */
const EMPTY_PAPER = ':has(> [data-row-mark])';
/** In which a list's new name is typed. */
const NEW_NAME = '[data-new-name]';

/** Within it the next trial comes: what lies under a target's button in the list isn't meant yet. */
const TRIAL_PAUSE_MS = 60_000;
/** Slower presses are meant one by one. */
const DOUBLE_CLICK_MS = 300;
/** Answered one after the other, however quick. */
const STEP = '[data-step]';
/** More is a drag. */
const STILL_PX = 4;
/** A mouse rests more exactly than a finger. */
const MOUSE_REST_PX = 10;

const log = logger.child('takePressesAsMeant');

interface Press {
  readonly clientX: number;
  readonly clientY: number;
  readonly at: number;
  readonly layer: Element | null;
  readonly stopwatch: HTMLElement | null;
  readonly stopwatchState: string | undefined;
  readonly recording: HTMLElement | null;
  readonly seenFirst: Element | null;
  readonly control: HTMLElement | null;
  /** Of the control, without numbers: the next step's "Yes" is a "Yes" too. */
  readonly words: string;
}

/** Called once as the interface starts. */
export function takePressesAsMeant(): void {
  /** The latest press of the series at the place where the hand is; its button is the one with which the series began. */
  let series: Press | null = null;
  /** Begun while a text was being typed. */
  let endsTyping: Press | null = null;
  /** A finger that came down before it holds the device, and trembles. */
  let latestPointer: number | undefined;
  /** Quick presses at one place, with the latest. */
  let count = 0;
  /** Since the latest press. */
  let scrolledPx = 0;
  let inFrontSince = Number.NEGATIVE_INFINITY;
  /** The press that is going on. */
  let isForNothing = false;

  const isStray = (press: Press, detail: number): boolean => {
    if (isUnseen(press.stopwatch)) return true;
    if (!series || !isSamePlace(series, press)) return false;
    // Only the second: who goes on pressing, as when counting quickly, means what is there now.
    if (detail === 2 && !isSameLayer(series, press)) return !press.control?.closest(BACK_BUTTON);
    if (series.control && series.words !== press.words && isUnseen(press.seenFirst)) return true;
    return isExchanged(series, press);
  };

  listen('mousedown', (event) => {
    const press = readPress(event);
    const isTyping = document.activeElement?.matches('input, textarea') ?? false;
    const element = event.target instanceof Element ? event.target : null;
    const comesBack = press.at - inFrontSince < DOUBLE_CLICK_MS;
    const hitsControl = press.control && !(comesBack && document.activeElement?.matches(NEW_NAME));
    endsTyping = isTyping && hitsControl ? press : null;
    const isBeside = isTyping && !hitsControl && !element?.closest(FIELD_OR_LINK);
    isForNothing = comesBack ? isBeside || !!element?.matches(EMPTY_PAPER) : isBeside && isPageCovered();
    const typesOn = press.recording && press.control && document.activeElement?.matches('textarea');
    // A double click would also select the text of the whole page.
    if (isForNothing || typesOn || (event.detail === 2 && isStray(press, event.detail)))
      event.preventDefault();
  });
  listen('click', (event) => {
    if (event.detail === 0) return;
    if (isForNothing) return drop(event);
    scrolledPx = 0;
    const press = readPress(event);
    const missed = endsTyping?.control;
    const isQuick = series && press.at - series.at < DOUBLE_CLICK_MS && isSamePlace(series, press);
    // The engine begins anew once the hand has moved by 2 px.
    count = isQuick && !press.layer?.matches(STEP) ? count + 1 : event.detail;
    if (
      endsTyping &&
      missed?.isConnected &&
      isSamePlace(endsTyping, press, STILL_PX) &&
      !contains(missed, event)
    ) {
      drop(event);
      missed.click();
      series = endsTyping;
    } else if (isStray(press, count)) {
      drop(event);
      log.note('dropped a press: what it hit had come up meanwhile');
      if (series && isSamePlace(series, press)) series = { ...series, at: press.at };
    } else {
      series = press;
    }
  });
  window.addEventListener('focus', ({ timeStamp }) => {
    inFrontSince = timeStamp;
  });
  listen('pointerdown', ({ pointerId }) => {
    latestPointer = pointerId;
    // A disabled button gets no `mousedown`, but the click once the end of the typing has enabled it.
    endsTyping = null;
    isForNothing = false;
  });
  // Who moves the pointer away, scrolls or uses the keyboard looks at the screen.
  listen('pointermove', (event) => {
    if (event.pointerType === 'touch' && event.pointerId !== latestPointer) return;
    const restPx = event.pointerType === 'mouse' ? MOUSE_REST_PX : undefined;
    if (series && !isSamePlace(series, event, restPx)) series = null;
  });
  // A trackpad tells of fingers that only rest on it, too.
  listen('wheel', ({ deltaY }) => {
    scrolledPx += deltaY;
    if (Math.abs(scrolledPx) >= MOUSE_REST_PX) series = null;
  });
  for (const type of ['keydown', 'pointercancel'] as const) {
    listen(type, () => {
      series = null;
    });
  }
}

/** Whether something has taken the place of the button with which the series began. */
function isExchanged(series: Press, press: Press): boolean {
  const { recording } = press;
  if (!recording || isSameButton(series, press)) return false;
  const isSameArea = series.recording === recording;
  const hasRecorded = series.control && series.recording && (isSameArea || isInRow(press));
  if (!hasRecorded) return isUnseen(recording);
  if (isSameArea && series.stopwatch && press.stopwatch && press.stopwatchState !== 'over') return false;
  // Pressed beside it.
  if (isSameButton(series, readPoint(series))) return false;
  const isInsteadOfButton = isInRow(series) && !(isSameArea && press.control);
  return press.at - series.at < (isInsteadOfButton ? TRIAL_PAUSE_MS : PAUSE_MS);
}

const isInRow = ({ recording }: Press): boolean => recording?.dataset.records === 'row';

const isSameButton = (first: Press, second: Press): boolean =>
  first.recording === second.recording && first.words === second.words;

const isSameLayer = (first: Press, second: Press): boolean =>
  first.layer === second.layer && first.stopwatchState === second.stopwatchState;

const isUnseen = (element: Element | null): boolean => !!element?.getAnimations().length;

const readPoint = ({ clientX, clientY, at }: Press): Press =>
  readPress({ target: document.elementFromPoint(clientX, clientY), clientX, clientY, timeStamp: at });

type PressEvent = Pick<MouseEvent, 'target' | 'clientX' | 'clientY' | 'timeStamp'>;

function readPress({ target, clientX, clientY, timeStamp }: PressEvent): Press {
  const closest = (selector: string) =>
    target instanceof Element ? target.closest<HTMLElement>(selector) : null;
  const control = closest(CONTROL);
  const stopwatch = closest(STOPWATCH);
  return {
    clientX,
    clientY,
    // Of the press, not of its handling: on a busy page they differ by seconds.
    at: timeStamp,
    layer: closest(LAYER),
    stopwatch,
    stopwatchState: stopwatch?.dataset.stopwatch,
    recording: closest(RECORDING),
    seenFirst: closest(SEEN_FIRST),
    control,
    words: (control?.textContent || control?.getAttribute('aria-label') || '').replace(/[^\p{L}/]/gu, ''),
  };
}

const contains = (control: Element, { target }: Event): boolean =>
  target instanceof Node && control.contains(target);

function drop(event: Event): void {
  event.preventDefault();
  event.stopPropagation();
}

function listen<Type extends keyof DocumentEventMap>(
  type: Type,
  listener: (event: DocumentEventMap[Type]) => void,
): void {
  document.addEventListener(type, listener, { capture: true, passive: type === 'wheel' });
}
