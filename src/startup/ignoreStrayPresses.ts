// People open things with a double click. The first press opens them, and the second would press what has come up under the
// pointer: on a target's screen a button that records a trial. Who stops a stopwatch so would start the next time.

/** What comes and goes as a whole: a screen, a dialog, or buttons that a press exchanges for others. These tell their state. */
const LAYER = '[data-scene], [aria-modal="true"], [data-buttons]';

/** Two quick presses on "Back" are meant: they go back twice. */
const BACK_BUTTON = '[data-goes-back]';

interface Layer {
  readonly element: Element | null;
  readonly buttons: string | null | undefined;
}

/** Called once as the interface starts. */
export function ignoreStrayPresses(): void {
  let pressed = layerOf(null);
  // Only the second: who goes on pressing, as when counting quickly, means what is there now.
  const isStray = ({ detail, target }: MouseEvent) =>
    detail === 2 && !isSame(layerOf(target), pressed) && !closest(target, BACK_BUTTON);
  const onPressStart = (event: MouseEvent) => {
    if (event.detail <= 1) pressed = layerOf(event.target);
    // It would select the text of the whole page.
    if (isStray(event)) event.preventDefault();
  };
  const onPress = (event: MouseEvent) => {
    if (!isStray(event)) return;
    event.preventDefault();
    event.stopPropagation();
  };
  document.addEventListener('mousedown', onPressStart, true);
  document.addEventListener('click', onPress, true);
}

function layerOf(target: EventTarget | null): Layer {
  const element = closest(target, LAYER);
  return { element, buttons: element?.getAttribute('data-buttons') };
}

const closest = (target: EventTarget | null, selector: string): Element | null =>
  target instanceof Element ? target.closest(selector) : null;

const isSame = (first: Layer, second: Layer): boolean =>
  first.element === second.element && first.buttons === second.buttons;
