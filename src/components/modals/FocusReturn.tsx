// Gives the focus back where it was before a dialog opened, unless somebody has gone on to another control meanwhile.
import { type RefObject, useEffect, useState } from 'react';
import type { View } from 'react-native';
import { exemptFromFocusTrap } from './pageOverlays';

interface OpenDialog {
  readonly content: Element;
  /** Where the focus was before, then where it was before the dialog that this one came from. */
  readonly openers: readonly HTMLElement[];
}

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
      openers.find((opener) => {
        opener.focus({ preventScroll: true });
        return document.activeElement === opener;
      });
    };
  }, [content, openers]);
  useEffect(() => {
    if (isOpen || typeof document === 'undefined') return undefined;
    return exemptFromFocusTrap(document.body);
  }, [isOpen]);
  return null;
}

function findOpeners(): readonly HTMLElement[] {
  const focused = typeof document === 'undefined' ? null : document.activeElement;
  if (!(focused instanceof HTMLElement)) return [];
  const isLost = focused === document.body;
  const origin = [...openDialogs].reverse().find(({ content }) => isLost || content.contains(focused));
  return [...(isLost ? [] : [focused]), ...(origin?.openers ?? [])];
}
