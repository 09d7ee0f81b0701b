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

/**
 * Keeps the release of the Escape key that has just closed an overlay from closing the modal under it as well:
 * modals listen for the release, overlays for the press.
 */
export function swallowEscapeRelease(): void {
  const stop = (event: KeyboardEvent) => {
    window.removeEventListener('keyup', stop, true);
    if (event.key === 'Escape') event.stopPropagation();
  };
  window.addEventListener('keyup', stop, true);
}

/** Lets `element` take focus while a modal traps it; returns the release. */
export function exemptFromFocusTrap(element: HTMLElement): () => void {
  const stop = (event: FocusEvent) => {
    if (event.target instanceof Node && element.contains(event.target)) event.stopPropagation();
  };
  window.addEventListener('focus', stop, true);
  return () => window.removeEventListener('focus', stop, true);
}
