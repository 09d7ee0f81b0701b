// Whoever works by keyboard loses the focus when a screen goes or lies under another one, and would have to begin at the
// edge of the window. A mouse or a finger needs no focus: after those it stays where it is.

let isByKeyboard = false;

/** Whoever types a PIN or a comment, or goes to another program, may do all else by mouse. */
const TYPED = /^(\S|Alt|Meta)$/;

/** Called once as the interface starts. */
export function followKeyboardUse(): void {
  window.addEventListener('keydown', ({ key }) => (isByKeyboard ||= !TYPED.test(key)), true);
  window.addEventListener('pointerdown', () => (isByKeyboard = false), true);
}

/** An Enter behind the PIN, which is taken without one, presses nothing. */
const COVERED_MS = 1_000;

/** On the title of a screen it only waits: what comes up with that screen may take it on. */
const TITLE = '[role="heading"]';

/** Called as a cover comes; returns how to give the focus back. A button pressed by mouse has none: a space would press it. */
export function keepFocus(): () => void {
  const focused = isByKeyboard ? document.activeElement : null;
  return () => void setTimeout(() => takeLostFocus(focused), COVERED_MS);
}

/** Gives the element the focus when the keyboard was used last, and nothing that can be reached has it. */
export function takeLostFocus(element: unknown): void {
  if (!isByKeyboard || !(element instanceof HTMLElement) || !element.isConnected) return;
  const { activeElement, body } = document;
  if (activeElement && activeElement !== body && !activeElement.closest(`[inert],:disabled,${TITLE}`)) return;
  element.focus();
}
