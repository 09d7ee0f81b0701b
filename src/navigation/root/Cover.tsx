import type { ReactNode } from 'react';
import { useLayoutEffect, useState } from 'react';
import { createPortal } from 'react-dom';
import { StyleSheet, View } from 'react-native';
import { type CoverName, coverPage } from './covers';

export interface CoverProps {
  readonly name: CoverName;
  readonly children: ReactNode;
}

/** Draws its children over the whole window and keeps everything else out of reach. */
export function Cover({ name, children }: CoverProps) {
  const [element] = useState(() => document.createElement('div'));
  const [isOnPage, setIsOnPage] = useState(false);
  useLayoutEffect(() => {
    const uncover = coverPage(element, name);
    // A field can only take the focus once the cover is part of the page.
    setIsOnPage(true);
    return uncover;
  }, [element, name]);
  return isOnPage ? createPortal(<View style={StyleSheet.absoluteFill}>{children}</View>, element) : null;
}
