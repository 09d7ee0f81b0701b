// People open things with a double click. The first press opens them, and the second would press what has come up under the
// pointer: on a target's screen a button that records a trial.

/** What comes and goes as a whole: a screen or a dialog. */
const LAYER = '[data-scene], [aria-modal="true"]';

/** Called once as the interface starts. */
export function ignoreStrayPresses(): void {
  let pressed: Element | null = null;
  // Only the second: who goes on pressing, as when counting quickly, means what is there now.
  const isStray = ({ detail, target }: MouseEvent) => detail === 2 && layerOf(target) !== pressed;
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

const layerOf = (target: EventTarget | null): Element | null =>
  target instanceof Element ? target.closest(LAYER) : null;
