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
  useLayoutEffect(() => coverPage(element, name), [element, name]);
  return createPortal(<View style={StyleSheet.absoluteFill}>{children}</View>, element);
}
