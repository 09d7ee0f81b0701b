// Gives the focus back where it was before a dialog opened, unless somebody has gone on to another control meanwhile.
import { type RefObject, useEffect, useState } from 'react';
import type { View } from 'react-native';
import { takeLostFocus } from '../page/lostFocus';
import { exemptFromFocusTrap } from './pageOverlays';

interface Opener {
  readonly control: HTMLElement;
  /** The page keeps it where the control was, also when that has gone. */
  readonly place: Range;
}

interface OpenDialog {
  readonly content: Element;
  /** Where the focus was before, then where it was before the dialog that this one came from. */
  readonly openers: readonly Opener[];
}

export const FOCUSABLE =
  'button:not([disabled],[tabindex="-1"]),input:not([disabled]),textarea,select,a[href],[tabindex="0"]';

/** With those that still fade out. */
const openDialogs = new Set<OpenDialog>();

interface FocusReturnProps {
  /** Takes the focus itself until a control of the dialog does. */
  readonly content: RefObject<View | null>;
  /** False while the dialog fades out. */
  readonly isOpen: boolean;
}

/** Stands in the content of a dialog and goes with it. */
export function FocusReturn({ content, isOpen }: FocusReturnProps): null {
  const [openers] = useState(findOpeners);
  useEffect(() => {
    const element = content.current as unknown;
    if (typeof HTMLElement === 'undefined' || !(element instanceof HTMLElement)) return undefined;
    // The platform's modal gives it back by force to what has it now: this goes with the dialog.
    if (!element.contains(document.activeElement)) element.focus({ preventScroll: true });
    const dialog = { content: element, openers };
    openDialogs.add(dialog);
    return () => {
      openDialogs.delete(dialog);
      if (document.activeElement !== document.body) return;
      // The nearest that is still there and can be focused.
      openers.find(({ control, place }) => {
        control.focus({ preventScroll: true });
        if (document.activeElement === document.body) focusFrom(place);
        return document.activeElement !== document.body;
      });
    };
  }, [content, openers]);
  useEffect(() => {
    if (isOpen || typeof document === 'undefined') return undefined;
    return exemptFromFocusTrap(document.body);
  }, [isOpen]);
  return null;
}

/** For a control that went with its dialog, as that of something deleted: on to what stands there now. */
function focusFrom(place: Range): void {
  const layer = (place.startContainer as Element).closest('[data-scene],[aria-modal]');
  const controls = [...(layer?.querySelectorAll(FOCUSABLE) ?? [])];
  const following = controls.filter((control) => place.comparePoint(control, 0) >= 0);
  // Only the first that can have it takes it.
  for (const control of [...following, controls.at(-1)]) takeLostFocus(control);
}

function findOpeners(): readonly Opener[] {
  const focused = typeof document === 'undefined' ? null : document.activeElement;
  if (!(focused instanceof HTMLElement)) return [];
  const isLost = focused === document.body;
  const origin = [...openDialogs].reverse().find(({ content }) => isLost || content.contains(focused));
  if (isLost) return origin?.openers ?? [];
  const place = document.createRange();
  place.selectNode(focused);
  return [{ control: focused, place }, ...(origin?.openers ?? [])];
}
