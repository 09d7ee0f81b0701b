// The engine clicks for one short touch alone: not for what a finger or a pen presses longer than half a second, and for
// nothing while the thumb that holds the device touches the screen. Such a press gets its click here, once, as the finger
// leaves the button where it came down, and takePressesAsMeant judges it like any other. Fingers that come together zoom,
// those that move scroll, and one that stays longer than two seconds holds the device: they press nothing.

import { isSamePlace } from '../components/page/restingHand';
import { CONTROL, RECORDING } from './takePressesAsMeant';

/** A target's row opens it, also beside its name. */
const PRESSED = `${CONTROL}, select, option, [data-records="row"] [tabindex]`;

const HOLDING_MS = 2_000;
const TOGETHER_MS = 200;
/** More is a scroll, for the engine too. */
const STILL_PX = 15;

interface Press {
  readonly finger: Touch;
  readonly at: number;
  /** The engine moves the focus as a press gets long. */
  readonly focused: Element | null;
  /** The engine gives no click for it. */
  isUnheard: boolean;
  endedAt?: number;
}

/** Called once as the interface starts. */
export function hearEveryFinger(): void {
  /** Of the finger that came down last: one before it holds the device. */
  let press: Press | null = null;

  const forget = () => {
    press = null;
  };
  const find = ({ changedTouches }: TouchEvent) =>
    [...changedTouches].find(({ identifier }) => identifier === press?.finger.identifier);
  const clickOnce = () => {
    if (!press?.isUnheard || !press.endedAt) return;
    click(press, press.endedAt);
    forget();
  };

  listen('touchstart', ({ changedTouches, touches, timeStamp }) => {
    const isUnheard = touches.length > 1;
    for (const finger of changedTouches) {
      const isTogether = isUnheard && press && !press.endedAt && timeStamp - press.at < TOGETHER_MS;
      press = isTogether ? null : { finger, at: timeStamp, focused: document.activeElement, isUnheard };
    }
  });
  listen('touchmove', (event) => {
    const finger = find(event);
    if (press && finger && !isSamePlace(press.finger, finger, STILL_PX)) forget();
  });
  listen('touchend', (event) => {
    if (!press || !find(event)) return;
    if (event.timeStamp - press.at > HOLDING_MS) return forget();
    press.endedAt = event.timeStamp;
    clickOnce();
  });
  // Of a long press; on Windows it comes when the finger has gone.
  listen('contextmenu', (event) => {
    const { pointerType, timeStamp } = event as PointerEvent;
    if (!press || pointerType === 'mouse' || timeStamp < press.at) return;
    press.isUnheard = true;
    clickOnce();
  });
  listen('touchcancel', forget);
  listen('click', forget);
}

function click(press: Press, at: number): void {
  const { target, clientX, clientY } = press.finger;
  const pressed = document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>(PRESSED);
  if (!pressed?.contains(target as Node)) return;
  if (pressed instanceof HTMLSelectElement) pressed.showPicker();
  else if (pressed instanceof HTMLOptionElement) choose(pressed);
  else clickButton(pressed, press, at);
}

function clickButton(button: HTMLElement, { finger, focused }: Press, at: number): void {
  const { clientX, clientY } = finger;
  const createEvent = (type: string, init: MouseEventInit) => {
    const options = { detail: 1, clientX, clientY, bubbles: true, cancelable: true, ...init };
    return Object.defineProperty(new MouseEvent(type, options), 'timeStamp', { value: at });
  };
  // Who records in the middle of a comment types on.
  const typesOn = focused instanceof HTMLTextAreaElement && button.closest(RECORDING);
  if (typesOn) focused.focus({ preventScroll: true });
  // Of no button: the platform's press responder has followed the finger itself.
  if (button.dispatchEvent(createEvent('mousedown', { button: -1 }))) button.focus({ preventScroll: true });
  // What the end of the typing has changed is drawn first.
  queueMicrotask(() => {
    if (!button.matches(':disabled')) button.dispatchEvent(createEvent('click', {}));
  });
}

/** For an entry the engine takes no click but its own. */
function choose(entry: HTMLOptionElement): void {
  const list = entry.closest('select');
  if (!list) return;
  list.value = entry.value;
  list.dispatchEvent(new Event('change', { bubbles: true }));
  // Nothing else closes its list.
  list.replaceWith(list);
  list.focus();
}

function listen<Type extends keyof DocumentEventMap>(
  type: Type,
  listener: (event: DocumentEventMap[Type]) => void,
): void {
  document.addEventListener(type, listener, { capture: true, passive: true });
}
