// A vertical scroll area that keeps the caret of the text input inside it in view, also when the input grows under
// the user's typing.
import { type Ref, useCallback, useEffect, useMemo, useRef } from 'react';
import { ScrollView, type ScrollViewProps } from 'react-native';
import { EDGE_TO_EDGE } from '../../ground/theme/edgeToEdge';
import { CARD_AREA_STYLE } from '../../ground/theme/layoutConstants';
import { useEventCallback } from '../hooks/useEventCallback';
import { assignRef } from '../page/assignRef';
import { isWindowBlur } from '../page/focusHandoff';
import { mirroredTextHeight } from '../page/textMirror';
import { type CaretHandle, CaretRegistrationContext, type RegisterCaretInput } from './caretRegistration';

export interface CaretFollowingScrollViewProps extends ScrollViewProps {
  /** Set when something around the area already keeps it clear of the on-screen keyboard. */
  readonly ancestorAvoidsKeyboard?: boolean;
  /** Height at the bottom of the area over which something else lies. */
  readonly coveredHeight?: number;
  readonly ref?: Ref<ScrollView>;
}

interface TrackedInput {
  readonly handle: CaretHandle;
  node: unknown;
  lineHeight: number | undefined;
}

const EDGE_MARGIN = 8;
/** Under the end of a full text: its counter says that no more is taken. */
const COUNTER_ROOM = 48;

export function CaretFollowingScrollView({
  ancestorAvoidsKeyboard = false,
  coveredHeight = 0,
  ref,
  children,
  ...props
}: CaretFollowingScrollViewProps) {
  const scrollView = useRef<ScrollView | null>(null);
  const reveal = useEventCallback((input: TrackedInput) =>
    revealCaret(scrollView.current?.getScrollableNode(), input, coveredHeight),
  );
  const { register, cancel } = useMemo(() => trackCarets(reveal), [reveal]);
  useEffect(() => cancel, [cancel]);
  const attach = useCallback(
    (node: ScrollView | null) => {
      scrollView.current = node;
      assignRef(ref, node);
    },
    [ref],
  );
  return (
    <CaretRegistrationContext.Provider value={register}>
      <ScrollView
        dataSet={EDGE_TO_EDGE}
        keyboardShouldPersistTaps="handled"
        automaticallyAdjustKeyboardInsets={!ancestorAvoidsKeyboard}
        {...props}
        style={[CARD_AREA_STYLE, props.style]}
        ref={attach}
      >
        {children}
      </ScrollView>
    </CaretRegistrationContext.Provider>
  );
}

function trackCarets(reveal: (input: TrackedInput) => void): {
  register: RegisterCaretInput;
  cancel: () => void;
} {
  const inputs = new Map<string, TrackedInput>();
  let focusedId: string | null = null;
  /** The input as the window lost the focus. Until its text or caret changes, the area stays where it was scrolled to. */
  let atWindowBlur: string | null = null;
  let frame: number | undefined;

  const stateOf = (id: string): string => {
    const field = inputs.get(id)?.node as HTMLTextAreaElement | null | undefined;
    return [id, field?.selectionStart, field?.selectionEnd, field?.value].join(' ');
  };

  const cancel = () => {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = undefined;
  };
  // In the next frame, once an input that grows with its text has its new height.
  const follow = (id: string) => {
    if (id !== focusedId || stateOf(id) === atWindowBlur) return;
    atWindowBlur = null;
    cancel();
    frame = requestAnimationFrame(() => {
      frame = undefined;
      const input = inputs.get(id);
      if (input) reveal(input);
    });
  };

  const handleFor = (id: string): CaretHandle => {
    const changed = () => follow(id);
    return {
      setNode: (node) => {
        const input = inputs.get(id);
        if (input) input.node = node;
      },
      onFocus: () => {
        focusedId = id;
        changed();
      },
      onBlur: () => {
        if (focusedId === id) focusedId = null;
        atWindowBlur = isWindowBlur({ target: inputs.get(id)?.node }) ? stateOf(id) : null;
      },
      onChangeText: changed,
      onSelectionChange: changed,
      onContentSizeChange: changed,
    };
  };

  const register: RegisterCaretInput = (id, _textLength, lineHeight) => {
    const known = inputs.get(id);
    if (known) {
      known.lineHeight = lineHeight;
      return known.handle;
    }
    const input = { handle: handleFor(id), node: null, lineHeight };
    inputs.set(id, input);
    return input.handle;
  };
  return { register, cancel };
}

function revealCaret(scrollNode: unknown, { node, lineHeight }: TrackedInput, coveredHeight: number): void {
  if (!(scrollNode instanceof HTMLElement) || !(node instanceof HTMLElement)) return;
  const area = scrollNode.getBoundingClientRect();
  const caret = caretBounds(node, lineHeight);
  const isFull = node instanceof HTMLTextAreaElement && node.selectionEnd === node.maxLength;
  const room = isFull ? COUNTER_ROOM : EDGE_MARGIN;
  const below = caret.bottom + room + coveredHeight - area.bottom;
  const above = area.top + EDGE_MARGIN - caret.top;
  if (below > 0) scrollNode.scrollTop += below;
  else if (above > 0) scrollNode.scrollTop -= above;
}

function caretBounds(node: HTMLElement, lineHeight: number | undefined): { top: number; bottom: number } {
  const field = node.getBoundingClientRect();
  if (!(node instanceof HTMLTextAreaElement) || lineHeight === undefined) return field;
  const textBefore = node.value.slice(0, node.selectionEnd);
  const { paddingBottom } = getComputedStyle(node);
  const lineEnd = mirroredTextHeight(node, textBefore, '0') - (Number.parseFloat(paddingBottom) || 0);
  const bottom = field.top + lineEnd - node.scrollTop;
  return { top: bottom - lineHeight, bottom };
}
