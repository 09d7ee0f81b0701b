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

/** When the latest letter was typed into a field; nothing else was pressed since. */
let typedAt = Number.NEGATIVE_INFINITY;
/** Longer than between two letters of somebody who writes, and shorter than it takes to read a question. */
const TYPING_PAUSE_MS = 1000;

if (typeof window !== 'undefined') {
  window.addEventListener('keydown', notePress, true);
  window.addEventListener('keyup', stopUnclaimedRelease, true);
  window.addEventListener('mousedown', endTyping, true);
  window.addEventListener('mousedown', noteOpenList, true);
  window.addEventListener('click', openNextList, true);
  window.addEventListener('beforeinput', keepUndoInModal, true);
}

function notePress(event: KeyboardEvent): void {
  // In the open list of a select the key closes that list.
  if (event.key === 'Escape') isEscapePressed = !(event.target instanceof HTMLOptionElement);
  if (!(event.target instanceof Element && event.target.matches('input,textarea'))) return;
  if (event.key.length === 1 && !event.ctrlKey && !event.metaKey) typedAt = event.timeStamp;
  else endTyping();
}

function endTyping(): void {
  typedAt = Number.NEGATIVE_INFINITY;
}

/** The select whose list was open as the latest press began beside it. */
let openList: Element | null = null;

function noteOpenList({ target }: MouseEvent): void {
  const isBeside = target === document.documentElement;
  openList = (isBeside && document.activeElement?.closest('select')) || null;
}

/** The press that closes a list presses nothing else (see page.css), but opens the list that it hits. */
function openNextList({ clientX, clientY }: MouseEvent): void {
  if (!openList) return;
  const next = document.elementFromPoint(clientX, clientY)?.closest('select');
  if (next && next !== openList) next.showPicker();
}

/** Whether a key that an overlay gets still belongs to what is typed into the field that had the focus before it came up. */
export function continuesTyping(event: KeyboardEvent): boolean {
  if (event.timeStamp - typedAt > TYPING_PAUSE_MS) return false;
  if (event.key.length === 1) typedAt = event.timeStamp;
  return true;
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

/** The page has one history for all its fields: undoing on and on in a modal would go on in those under it, unseen. */
function keepUndoInModal(event: InputEvent): void {
  if (!event.inputType.startsWith('history')) return;
  const modal = [...document.querySelectorAll('[aria-modal="true"]')].at(-1);
  if (modal && !modal.contains(event.target as Node)) event.preventDefault();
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
