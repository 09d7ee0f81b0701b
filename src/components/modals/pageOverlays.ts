// What the elements drawn straight into the page (alert dialog, popup menu) need to live beside the platform's
// modals, which watch the whole document for keys and focus.

/** Adds a style element to the page head once. */
export function ensurePageStyle(id: string, css: string): void {
  if (document.getElementById(id)) return;
  const style = document.createElement('style');
  style.id = id;
  style.textContent = css;
  document.head.appendChild(style);
}

/** Whether the page has seen the press of the Escape key whose release is still to come. */
let isEscapePressed = false;

if (typeof window !== 'undefined') {
  window.addEventListener('keydown', notePress, true);
  window.addEventListener('keyup', stopUnclaimedRelease, true);
}

function notePress(event: KeyboardEvent): void {
  if (event.key === 'Escape') isEscapePressed = true;
}

/**
 * Modals close on the release of the Escape key. Where its press has closed something of the browser's own, such as the
 * list of a select, the page sees the release alone: that must not close the modal around it as well.
 */
function stopUnclaimedRelease(event: KeyboardEvent): void {
  if (event.key !== 'Escape') return;
  if (!isEscapePressed) event.stopPropagation();
  isEscapePressed = false;
}

/** For an overlay that the press of the Escape key has just closed: the release then closes nothing more. */
export function swallowEscapeRelease(): void {
  isEscapePressed = false;
}

/** Lets `element` take focus while a modal traps it; returns the release. */
export function exemptFromFocusTrap(element: HTMLElement): () => void {
  const stop = (event: FocusEvent) => {
    if (event.target instanceof Node && element.contains(event.target)) event.stopPropagation();
  };
  window.addEventListener('focus', stop, true);
  return () => window.removeEventListener('focus', stop, true);
}
