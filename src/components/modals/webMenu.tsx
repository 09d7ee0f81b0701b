// The popup menu of the web renderer: page elements beside the control that opened it. One menu is open at a time
// in the whole page, and anything that moves the page under it closes it.
import { type ReactNode, useEffect, useRef } from 'react';
import type { GestureResponderEvent, View } from 'react-native';
import { Touchable, type TouchableProps } from '../buttons/Touchable';
import { ensurePageStyle, exemptFromFocusTrap, swallowEscapeRelease } from './pageOverlays';

/**
 * An entry with subactions is replaced in the menu by them, one level deep. One without an id
 * closes the menu when clicked but reports nothing.
 */
export interface MenuAction {
  readonly id?: string | number;
  readonly title?: string;
  readonly image?: string;
  readonly imageColor?: string;
  readonly attributes?: { readonly destructive?: boolean; readonly disabled?: boolean };
  readonly subactions?: readonly MenuAction[];
}

export interface MenuPressEvent {
  readonly nativeEvent: { readonly event: string };
}

export interface MenuViewProps extends Omit<TouchableProps, 'children' | 'onPress' | 'ref'> {
  readonly title?: string;
  readonly actions: readonly MenuAction[];
  readonly onPressAction?: (event: MenuPressEvent) => void;
  readonly children?: ReactNode;
}

const STYLE_ID = 'kq-webmenu-style';
const ITEM_CLASS = 'kq-webmenu-item';
const PAGE_STYLE = `.${ITEM_CLASS}:hover { background: rgba(0, 0, 0, 0.06); }`;
/** One below the alert dialog. */
const STACKING_LEVEL = 99998;
const MENU_WIDTH = 220;
const WINDOW_MARGIN = 8;
const CONTROL_GAP = 4;
const BOTTOM_MARGIN = 16;
const RULE = '1px solid rgba(60, 60, 67, 0.12)';

/**
 * Closes the menu that is up; undefined while there is none.
 */
let closeOpenMenu: (() => void) | undefined;

export function closePopupMenu(): void {
  closeOpenMenu?.();
}

export function MenuView({ title, actions, onPressAction, children, ...props }: MenuViewProps) {
  const control = useRef<View>(null);
  // Runs as the control unmounts. The menu hangs on the body, outside React's tree, so React would
  // not take it away.
  useEffect(() => closePopupMenu, []);
  const open = (event: GestureResponderEvent) => {
    const element = control.current as unknown as Partial<Element> | null;
    const bounds = element?.getBoundingClientRect?.();
    if (bounds) openMenu(bounds, { title, actions, onPressAction, byKeyboard: isKeyboardPress(event) });
  };
  return (
    <Touchable {...props} ref={control} focusable={false} onPress={open}>
      {children}
    </Touchable>
  );
}

/** A press made with the keyboard arrives as a click that no pointer counted. */
function isKeyboardPress(event: GestureResponderEvent): boolean {
  const native = event?.nativeEvent as unknown as
    | { readonly detail?: number; readonly key?: string }
    | undefined;
  // A click made by key has a detail of 0, the first click of a mouse has 1. With neither field
  // present the press counts as one by pointer.
  return native?.key !== undefined || native?.detail === 0;
}

interface MenuRequest extends Pick<MenuViewProps, 'title' | 'actions' | 'onPressAction'> {
  readonly byKeyboard: boolean;
}

function openMenu(control: DOMRect, { title, actions, onPressAction, byKeyboard }: MenuRequest): void {
  if (!document.body) return;
  // Comes before the opener is read below: closing an earlier menu may give the focus back to that
  // menu's own opener.
  closeOpenMenu?.();
  ensurePageStyle(STYLE_ID, PAGE_STYLE);

  const menu = menuElement(control);
  if (title) {
    menu.setAttribute('aria-label', title);
    menu.append(titleElement(title));
  }
  // Entries A and B, where B has subactions C and D, give A, C, D. An empty list of subactions
  // leaves the entry itself in place.
  const items = actions.flatMap((action) => (action.subactions?.length ? action.subactions : [action]));
  const buttons = items.map((action, index) => itemElement(action, index > 0));
  menu.append(...buttons);
  items.forEach((action, index) => {
    buttons[index]?.addEventListener('click', () => {
      // Closing first means the handler finds the menu gone and the focus back where it was, so
      // whatever it opens or focuses is not disturbed afterwards.
      close();
      // Compared with undefined because 0 is a valid id; it is reported as the string '0'.
      if (action.id !== undefined) onPressAction?.({ nativeEvent: { event: String(action.id) } });
    });
  });

  // Read before an item takes the focus, as this is the element that gets it back.
  const opener = document.activeElement;
  const releaseTrap = exemptFromFocusTrap(menu);
  // Serves mousedown and scroll alike. Events from inside must not close: the pressed item would
  // be gone before its click, and a long menu scrolls within itself.
  const closeOutside = (event: Event) => {
    if (!(event.target instanceof Node && menu.contains(event.target))) close();
  };
  const handleKey = (event: KeyboardEvent) => {
    if (event.key === 'Escape') {
      event.stopPropagation();
      // Modals close on the release of Escape, so stopping the press alone would still let the
      // modal under the menu close with it.
      swallowEscapeRelease();
      close();
    } else if (event.key === 'Tab') {
      // Goes on from the control that opened the menu.
      close();
    } else if (event.key === 'Enter' && event.repeat) {
      // The key that is still held from opening the menu chooses nothing.
      event.preventDefault();
    } else {
      moveBetweenItems(event, buttons);
    }
  };
  const close = () => {
    // Must be asked before the removal, after which the focused item is no longer the active
    // element.
    const hadFocus = menu.contains(document.activeElement);
    menu.remove();
    releaseTrap();
    // Removal needs the same function and the same capture flag as the registration; otherwise the
    // listener would outlive the menu.
    document.removeEventListener('mousedown', closeOutside, true);
    document.removeEventListener('keydown', handleKey, true);
    window.removeEventListener('resize', close, true);
    window.removeEventListener('scroll', closeOutside, true);
    // Clears only its own entry, so a late call cannot make the page forget a newer menu.
    if (closeOpenMenu === close) closeOpenMenu = undefined;
    if (hadFocus && opener instanceof HTMLElement) opener.focus({ preventScroll: true });
  };
  closeOpenMenu = close;
  document.body.append(menu);
  // The menu has to be in the document by now, since its height measures 0 before that.
  placeVertically(menu, control);
  document.addEventListener('mousedown', closeOutside, true);
  document.addEventListener('keydown', handleKey, true);
  window.addEventListener('resize', close, true);
  window.addEventListener('scroll', closeOutside, true);

  // Opened with the mouse the menu leaves the focus alone until an arrow key is pressed.
  if (byKeyboard) buttons.find((button) => !button.disabled)?.focus({ preventScroll: true });
}

function moveBetweenItems(event: KeyboardEvent, buttons: readonly HTMLButtonElement[]): void {
  const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
  if (step === 0) return;
  // Keeps the arrow key from scrolling the page, which would close the menu.
  event.preventDefault();
  const enabled = buttons.filter((button) => !button.disabled);
  const index = enabled.indexOf(document.activeElement as HTMLButtonElement);
  // With three enabled items, Down from the last gives 3 % 3 = 0, the first; Up from the first
  // gives -1, which at() reads as the last. With no item focused the index is -1: Down gives 0,
  // but Up would give -2, hence the case of its own. With none enabled the remainder is NaN and
  // at() finds nothing.
  const next = index < 0 && step < 0 ? -1 : (index + step) % enabled.length;
  enabled.at(next)?.focus({ preventScroll: true });
}

function menuElement(control: DOMRect): HTMLElement {
  const menu = document.createElement('div');
  menu.setAttribute('role', 'menu');
  // Right edges line up where there is room. In a window 1000 wide, a control ending at 500 puts
  // the menu at 280; one ending at 1000 gives 780, cut to 772; one ending at 100 gives -120,
  // raised to 8 below.
  const left = Math.min(control.right - MENU_WIDTH, window.innerWidth - MENU_WIDTH - WINDOW_MARGIN);
  Object.assign(menu.style, {
    position: 'fixed',
    left: `${Math.max(WINDOW_MARGIN, left)}px`,
    width: `${MENU_WIDTH}px`,
    zIndex: String(STACKING_LEVEL),
    background: '#FFFFFF',
    borderRadius: '10px',
    boxShadow: '0 8px 28px rgba(0, 0, 0, 0.24)',
    maxHeight: `calc(100vh - ${2 * BOTTOM_MARGIN}px)`,
    overflow: 'hidden auto',
    font: 'inherit',
  });
  return menu;
}

/** Below the control, or as far up as it takes to show the whole menu. */
function placeVertically(menu: HTMLElement, control: DOMRect): void {
  // In a window 800 high a menu of 300 starts at 484 at the latest, even if the control ends at
  // 600. The greatest height, 768, still leaves 16 above.
  const lowest = window.innerHeight - BOTTOM_MARGIN - menu.offsetHeight;
  menu.style.top = `${Math.min(control.bottom + CONTROL_GAP, lowest)}px`;
}

function titleElement(title: string): HTMLElement {
  const row = document.createElement('div');
  row.textContent = title;
  // The menu already carries the title as its label, so a screen reader would otherwise meet it
  // twice.
  row.setAttribute('aria-hidden', 'true');
  Object.assign(row.style, { padding: '10px 14px', fontSize: '12px', color: '#6B6B70', borderBottom: RULE });
  return row;
}

function itemElement({ title = '', attributes }: MenuAction, ruled: boolean): HTMLButtonElement {
  const disabled = attributes?.disabled === true;
  const item = document.createElement('button');
  item.type = 'button';
  item.setAttribute('role', 'menuitem');
  item.textContent = title;
  // A disabled button gets no click from the user, and the arrow keys pass over it.
  item.disabled = disabled;
  if (!disabled) item.className = ITEM_CLASS;
  Object.assign(item.style, {
    display: 'block',
    width: '100%',
    padding: '11px 14px',
    border: '0',
    borderTop: ruled ? RULE : '0',
    textAlign: 'left',
    font: 'inherit',
    fontSize: '14px',
    outlineOffset: '-3px',
    cursor: disabled ? 'default' : 'pointer',
    color: disabled ? 'rgba(60,60,67,0.3)' : attributes?.destructive ? '#FF3B30' : '#000000',
  });
  // Set only when not highlighted by the hover rule, which an inline background would beat.
  if (disabled) item.style.background = 'transparent';
  return item;
}
