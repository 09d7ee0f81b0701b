import type { FieldFocusEvent } from '../page/focusHandoff';

/**
 * A field's focus handler: what is typed replaces its text. The platform's option of this name also selects the first
 * letters of somebody who types at once, and the next ones replace them.
 */
export function selectTextOnFocus({ target }: FieldFocusEvent): void {
  if (!(target instanceof HTMLInputElement)) return;
  // A press sets the caret after it gave the focus.
  const selection = setTimeout(() => {
    if (document.activeElement === target) target.select();
  });
  target.addEventListener('input', () => clearTimeout(selection), { once: true });
}
