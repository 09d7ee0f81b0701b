// Gives the focus back where it was before a dialog opened. The platform's modal does so too, but loses it when the
// dialog opened from another one that closed meanwhile, or began with the focus in a field of its own.
import { type RefObject, useEffect, useState } from 'react';
import type { View } from 'react-native';

interface OpenDialog {
  readonly content: Element;
  /** Where the focus was before, then where it was before the dialog that this one came from. */
  readonly openers: readonly HTMLElement[];
}

/** With those that still fade out. */
const openDialogs = new Set<OpenDialog>();

/** Stands in the content of a dialog and goes with it. */
export function FocusReturn({ content }: { readonly content: RefObject<View | null> }): null {
  const [openers] = useState(findOpeners);
  useEffect(() => {
    const element = content.current as unknown;
    if (typeof Element === 'undefined' || !(element instanceof Element)) return undefined;
    const dialog = { content: element, openers };
    openDialogs.add(dialog);
    return () => {
      openDialogs.delete(dialog);
      // Another dialog looks after its own focus.
      if (openDialogs.size > 0 || document.activeElement !== document.body) return;
      // The nearest that is still there and can be focused.
      openers.find((opener) => {
        opener.focus({ preventScroll: true });
        return document.activeElement === opener;
      });
    };
  }, [content, openers]);
  return null;
}

function findOpeners(): readonly HTMLElement[] {
  const focused = typeof document === 'undefined' ? null : document.activeElement;
  if (!(focused instanceof HTMLElement)) return [];
  const isLost = focused === document.body;
  const origin = [...openDialogs].reverse().find(({ content }) => isLost || content.contains(focused));
  return [...(isLost ? [] : [focused]), ...(origin?.openers ?? [])];
}
