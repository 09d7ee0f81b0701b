// Whoever works by keyboard loses the focus when a screen goes or lies under another one, and would have to begin at the
// edge of the window. A mouse or a finger needs no focus: after those it stays where it is.

let isByKeyboard = false;

/** Whoever types a PIN or a comment may do all else by mouse. */
const TYPED = /^\S$/;

/** Called once as the interface starts. */
export function followKeyboardUse(): void {
  window.addEventListener('keydown', ({ key }) => (isByKeyboard ||= !TYPED.test(key)), true);
  window.addEventListener('pointerdown', () => (isByKeyboard = false), true);
}

/** On the title of a screen it only waits: what comes up with that screen may take it on. */
const TITLE = '[role="heading"]';

/** Gives the element the focus when the keyboard was used last, and nothing that can be reached has it. */
export function takeLostFocus(element: unknown): void {
  if (!isByKeyboard || !(element instanceof HTMLElement) || !element.isConnected) return;
  const { activeElement, body } = document;
  if (activeElement && activeElement !== body && !activeElement.closest(`[inert],${TITLE}`)) return;
  element.focus();
}
