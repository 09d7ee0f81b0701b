// Binds a right click to a pressable row, so that it opens the menu that a long press opens on a phone.
import type { View } from 'react-native';

export type RightClickHandler = (clientX: number, clientY: number) => void;

/** Latest handler of each bound element; an element is bound once, however often its row renders. */
const handlers = new WeakMap<Element, RightClickHandler>();

/** Properties to spread onto the row; nothing without a handler. */
export function rightClickProps(handler: RightClickHandler | undefined): {
  ref?: (node: View | null) => void;
} {
  if (!handler) return {};
  return {
    ref: (node: unknown) => {
      if (typeof Element === 'undefined' || !(node instanceof Element)) return;
      if (!handlers.has(node)) node.addEventListener('contextmenu', openHandledMenu);
      handlers.set(node, handler);
    },
  };
}

function openHandledMenu(event: Event): void {
  const { currentTarget, clientX, clientY, pointerType } = event as PointerEvent;
  event.preventDefault();
  // The row hears a finger's long press itself.
  if (pointerType === 'touch' || pointerType === 'pen') return;
  handlers.get(currentTarget as Element)?.(clientX, clientY);
}
