// Stands in for the engine's own context menu, which offers what the application doesn't want: reports to
// the host what was clicked, and draws the menu that the host answers with. The field keeps its focus.

import type { ContextMenuParams } from '../types';
import type { DrawnMenuItem, PageMessage } from '../window/pageMessages';

const STYLE = `
  :host { all: initial; }
  div { position: fixed; z-index: 2147483647; min-width: 180px; padding: 4px 0; border-radius: 8px;
    background: Canvas; color: CanvasText; border: 1px solid color-mix(in srgb, CanvasText 20%, Canvas);
    box-shadow: 0 6px 24px rgb(0 0 0 / 25%); font: 13px system-ui, sans-serif; color-scheme: light dark; }
  button { display: flex; justify-content: space-between; gap: 32px; width: 100%; padding: 5px 14px;
    border: 0; background: none; color: inherit; font: inherit; text-align: left; }
  button:enabled:hover { background: Highlight; color: HighlightText; }
  button:disabled, small { opacity: 0.5; }
  small { font-size: 12px; }
  hr { margin: 4px 0; border: 0; border-top: 1px solid color-mix(in srgb, CanvasText 20%, Canvas); }`;

/**
 * Both kinds share `value`, `selectionStart` and `setSelectionRange`, which is all that finding
 * and selecting a word needs.
 */
type TextField = HTMLInputElement | HTMLTextAreaElement;

/** Text fields too, although the engine doesn't tell what is selected in them. */
const UNTOLD_TYPES = ['email', 'number'];

/** Less comes from fingers that only rest on a trackpad. */
const SCROLL_PX = 10;

/**
 * A right-click only records where it happened and posts a description of it. The menu appears
 * later, when `show` is called with the items, so position and field have to be kept in between.
 */
export class ContextMenu {
  /**
   * The element around the open menu's shadow root; null while no menu is open.
   */
  private host: HTMLElement | null = null;
  /**
   * Outlives the menu: `close` leaves it alone, so `selectWord` still finds the field after an
   * item was clicked. The next right-click replaces it.
   */
  private field: TextField | null = null;
  private position = { x: 0, y: 0 };
  /** Since the menu has opened. */
  private scrolledPx = 0;

  constructor(private readonly post: (message: PageMessage) => void) {
    addEventListener('contextmenu', (event) => this.onContextMenu(event));
    for (const type of ['pointerdown', 'blur', 'resize'] as const) {
      // Events from inside the shadow root arrive here with the host as their target, so one
      // comparison covers the whole menu. Without it, pressing an item would remove the menu
      // before its click came.
      addEventListener(type, (event) => event.target !== this.host && this.close(), { capture: true });
    }
    addEventListener(
      'wheel',
      ({ target, deltaY }) => {
        // Deltas keep their sign, so movements to and fro cancel out: 6 and then -6 leave the menu
        // open, while 6 and then 5 make 11 and close it.
        if (target !== this.host) this.scrolledPx += deltaY;
        if (Math.abs(this.scrolledPx) >= SCROLL_PX) this.close();
      },
      { capture: true, passive: true },
    );
    addEventListener(
      'keydown',
      (event) => {
        if (!this.host) return;
        // Any key closes the menu, but only Escape is withheld from the page; other keys go on to
        // the field as usual.
        this.close();
        if (event.key === 'Escape') event.stopImmediatePropagation();
      },
      { capture: true },
    );
  }

  show(items: DrawnMenuItem[]): void {
    // Keeps at most one menu in the document, since `host` can remember only one.
    this.close();
    const host = document.createElement('div');
    const root = host.attachShadow({ mode: 'closed' });
    const style = document.createElement('style');
    style.textContent = STYLE;
    const menu = document.createElement('div');
    menu.setAttribute('role', 'menu');
    menu.append(...items.map((item, index) => this.drawItem(item, index)));
    root.append(style, menu);
    document.documentElement.append(host);
    // Has to follow the appending, because an element outside the document measures 0 by 0. In a
    // window 1000 wide, a menu of 180 opened at x = 950 moves to 820; one larger than the window
    // starts at 0.
    const { width, height } = menu.getBoundingClientRect();
    menu.style.left = `${Math.max(0, Math.min(this.position.x, innerWidth - width))}px`;
    menu.style.top = `${Math.max(0, Math.min(this.position.y, innerHeight - height))}px`;
    this.host = host;
    this.scrolledPx = 0;
  }

  /** Selects the word that the menu was opened on, so that what is inserted next replaces it. */
  selectWord(): void {
    // Email and number fields report a null caret, so no word is found and `setSelectionRange`,
    // which throws for these types, isn't called.
    const word = this.field && wordAtCaret(this.field);
    if (word) this.field?.setSelectionRange(word.start, word.end);
  }

  private onContextMenu(event: MouseEvent): void {
    // This listener sits on the window in the bubbling phase, so a page that shows a menu of its
    // own has normally cancelled the event by now and keeps its menu.
    if (event.defaultPrevented) return;
    event.preventDefault();
    this.position = { x: event.clientX, y: event.clientY };
    // The first entry of the path is the innermost element, even within an open shadow root, where
    // `event.target` would name only the outer element.
    const [target] = event.composedPath();
    this.field = textFieldOf(target);
    this.post({ type: 'contextMenu', params: { ...this.position, ...describe(target, this.field) } });
  }

  /**
   * The index counts separators too, so that it fits the list that was given to `show`.
   */
  private drawItem({ type, label, enabled, accelerator }: DrawnMenuItem, index: number): HTMLElement {
    if (type === 'separator') return document.createElement('hr');
    const button = document.createElement('button');
    // Only an explicit false disables the item; a missing `enabled` leaves it usable.
    button.disabled = enabled === false;
    button.setAttribute('role', 'menuitem');
    const shortcut = document.createElement('small');
    shortcut.textContent = (accelerator ?? '').replace(
      /CmdOrCtrl/,
      navigator.platform.startsWith('Mac') ? 'Cmd' : 'Ctrl',
    );
    button.append(label ?? '', shortcut);
    // Keeps the focus, and the selection with it, where the command has to act.
    button.addEventListener('mousedown', (event) => event.preventDefault());
    button.addEventListener('click', () => {
      this.close();
      this.post({ type: 'menuItem', index });
    });
    return button;
  }

  private close(): void {
    this.host?.remove();
    this.host = null;
  }
}

/**
 * A click on something inside a field counts for the field. Checkboxes, buttons and the like have
 * a null `selectionStart` and are left out, unless their type is listed in `UNTOLD_TYPES`.
 */
function textFieldOf(target: EventTarget | undefined): TextField | null {
  const field = target instanceof Element ? target.closest<TextField>('input, textarea') : null;
  return field && (field.selectionStart !== null || UNTOLD_TYPES.includes(field.type)) ? field : null;
}

/**
 * Joins the letters and apostrophes on both sides of the caret. In "say don't go" with the caret
 * at 6, two characters before it and three after it give 4 to 9, "don't". Between two spaces both
 * parts are empty and the result is null. With a selection, its start counts as the caret.
 */
function wordAtCaret({ value, selectionStart: caret }: TextField): { start: number; end: number } | null {
  if (caret === null) return null;
  const start = caret - (/[\p{L}'’]*$/u.exec(value.slice(0, caret))?.[0].length ?? 0);
  const end = caret + (/^[\p{L}'’]*/u.exec(value.slice(caret))?.[0].length ?? 0);
  return end > start ? { start, end } : null;
}

function describe(
  target: EventTarget | undefined,
  field: TextField | null,
): Omit<ContextMenuParams, 'x' | 'y' | 'dictionarySuggestions'> {
  // A read-only or disabled field isn't editable, but what is selected in it can still be copied.
  const isTextField = field !== null && !field.readOnly && !field.disabled;
  // Keeps the content of a password field out of the message. Elsewhere the word is reported as it
  // stands, since no spelling is checked here.
  const word = isTextField && field.type !== 'password' ? wordAtCaret(field) : null;
  const isEditable = isTextField || (target instanceof HTMLElement && target.isContentEditable);
  const selectionText = String(getSelection() ?? '');
  const canCopy = selectionText !== '' && field?.type !== 'password';
  return {
    isEditable,
    selectionText,
    misspelledWord: word ? (field?.value.slice(word.start, word.end) ?? '') : '',
    editFlags: {
      canUndo: isEditable && document.queryCommandEnabled('undo'),
      canRedo: isEditable && document.queryCommandEnabled('redo'),
      canCut: isEditable && canCopy,
      canCopy,
      canPaste: isEditable,
      canSelectAll: isEditable,
    },
  };
}
