// Makes a multi-line field of the page as tall as its text; other platforms grow by themselves.
import { type Ref, useCallback, useLayoutEffect, useRef, useState } from 'react';
import type { StyleProp, TextInput, TextStyle } from 'react-native';
import { IS_WEB_LAYOUT } from '../../ground/theme/layoutConstants';
import { assignRef } from '../page/assignRef';
import { fullHeight, mirroredTextHeight } from '../page/textMirror';

export interface AutoGrowTextAreaProps {
  readonly ref?: Ref<TextInput>;
  readonly onLayout?: () => void;
  readonly style: StyleProp<TextStyle>;
}

export interface AutoGrowTextAreaOptions {
  readonly value: string;
  readonly style?: StyleProp<TextStyle>;
  readonly ref?: Ref<TextInput>;
  /** Grows an empty field to the height of its placeholder. */
  readonly measurePlaceholder?: boolean;
}

/** The properties to spread on the text input. */
export function useAutoGrowTextArea(options: AutoGrowTextAreaOptions): AutoGrowTextAreaProps {
  const { value, style, ref, measurePlaceholder = false } = options;
  const input = useRef<HTMLTextAreaElement | null>(null);
  const [height, setHeight] = useState<number | null>(null);

  const measure = useCallback(() => {
    const element = input.current;
    if (!element) return;
    const placeholderHeight =
      measurePlaceholder && element.value === '' ? mirroredTextHeight(element, element.placeholder) : 0;
    const next = placeholderHeight || measuredHeight(element);
    if (next > 0) setHeight(next);
  }, [measurePlaceholder]);

  const attach = useCallback(
    (node: TextInput | null) => {
      input.current = node as unknown as HTMLTextAreaElement | null;
      assignRef(ref, node);
      measure();
    },
    [ref, measure],
  );

  // biome-ignore lint/correctness/useExhaustiveDependencies: measured again after every change of the text
  useLayoutEffect(measure, [measure, value]);
  useLayoutEffect(() => typeOnFromEnd(input.current), []);

  if (!IS_WEB_LAYOUT) return { ref, style };
  return { ref: attach, onLayout: measure, style: height === null ? style : [style, { height }] };
}

/** A text area that comes up with a text and the focus would be typed into before its text. */
function typeOnFromEnd(element: HTMLTextAreaElement | null): void {
  if (!element || element !== document.activeElement) return;
  const { length } = element.value;
  element.setSelectionRange(length, length);
}

function measuredHeight(element: HTMLTextAreaElement): number {
  const { height, overflowY } = element.style;
  const restoreScroll = keepScrollAround(element);
  element.style.height = '0px';
  element.style.overflowY = 'hidden';
  const measured = fullHeight(element);
  element.style.height = height;
  element.style.overflowY = overflowY;
  restoreScroll();
  return measured;
}

/** While the field is collapsed, the areas around it have less to scroll and would jump up. */
function keepScrollAround(element: HTMLElement): () => void {
  const scrolled: [area: HTMLElement, top: number][] = [];
  for (let area = element.parentElement; area; area = area.parentElement) {
    if (area.scrollTop > 0) scrolled.push([area, area.scrollTop]);
  }
  return () => {
    for (const [area, top] of scrolled) area.scrollTop = top;
  };
}
