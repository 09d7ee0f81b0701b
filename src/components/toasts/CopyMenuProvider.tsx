// The "Copy" bubble over a long-pressed or right-clicked value.

import { createContext, type ReactNode, useCallback, useContext, useMemo, useRef, useState } from 'react';
import { Animated, Modal, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { getClipboard } from '../../ground/platform/openExternalUrl';
import { typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { useOnSignedOut } from '../hooks/useOnSignedOut';
import { Scrim } from '../modals/Scrim';
import { useToast } from './toastContext';

/**
 * Holds at most one open menu in the provider's state and hands the function that opens it down
 * through a context. A request passes from `useCopyMenu` to the provider, which resets the two
 * animated values, stores the text with its point and starts the entrance. A copy, a press beside
 * the bubble or a request to close the modal all end in the same fade-out, and the menu is removed
 * once that has run to its end.
 */
type ShowCopyMenu = (value: string, x: number, y: number) => void;

interface OpenMenu {
  readonly value: string;
  readonly x: number;
  readonly y: number;
}

/**
 * The bubble's place is worked out from these fixed sizes, without measuring it, so the styles
 * below must use the same ones.
 */
const PILL_WIDTH = 80;
const PILL_HEIGHT = 36;
const CARET_HEIGHT = 8;
const WINDOW_MARGIN = 8;
const POINT_GAP = 8;
const FADE_IN_MS = 150;
const FADE_OUT_MS = 100;
const START_SCALE = 0.85;
const BUBBLE_COLOR = '#2C2C2E';

/**
 * Without a provider above, a request to open the menu does nothing.
 */
const CopyMenuContext = createContext<ShowCopyMenu>(() => {});

/** Opens the copy menu for a text that is not blank; without a point it stands in the middle of the window. */
export function useCopyMenu(): (text: string | null | undefined, x?: number, y?: number) => void {
  const showCopyMenu = useContext(CopyMenuContext);
  return useCallback(
    (text, x = 0, y = 0) => {
      // The text is passed on as it is; `copy` trims it later.
      if (text?.trim()) showCopyMenu(text, x, y);
    },
    [showCopyMenu],
  );
}

export function CopyMenuProvider({ children }: { readonly children?: ReactNode }) {
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const opacity = useRef(new Animated.Value(0)).current;
  const scale = useRef(new Animated.Value(START_SCALE)).current;
  const { showToast } = useToast();

  const showCopyMenu = useCallback<ShowCopyMenu>(
    (value, x, y) => {
      // Setting the value also stops a fade-out that is still running. Its callback then gets
      // `finished: false` and leaves the menu set below alone, so a menu opened during the 100 ms
      // of closing stays open.
      opacity.setValue(0);
      scale.setValue(START_SCALE);
      setMenu({ value, x, y });
      Animated.parallel([
        Animated.timing(opacity, { toValue: 1, duration: FADE_IN_MS, useNativeDriver: false }),
        Animated.spring(scale, { toValue: 1, tension: 200, friction: 15, useNativeDriver: false }),
      ]).start();
    },
    [opacity, scale],
  );

  const close = useCallback(() => {
    Animated.timing(opacity, { toValue: 0, duration: FADE_OUT_MS, useNativeDriver: false }).start(
      ({ finished }) => {
        if (finished) setMenu(null);
      },
    );
  }, [opacity]);

  // Goes at once, without the fade, so that the value does not outlast the session on screen.
  useOnSignedOut(() => setMenu(null));

  const copy = (value: string) => {
    const text = value.trim();
    // With no clipboard at hand nothing is copied and no success is announced, but the menu still
    // closes.
    const clipboard = text ? getClipboard() : null;
    if (clipboard) {
      clipboard.setString(text);
      showToast({ message: 'Copied to clipboard', variant: 'success' });
    }
    close();
  };

  const entrance = useMemo(() => ({ opacity, transform: [{ scale }] }), [opacity, scale]);
  return (
    <CopyMenuContext.Provider value={showCopyMenu}>
      {children}
      {menu ? (
        <Modal visible transparent animationType="none" onRequestClose={close} aria-label="Copy">
          <Scrim color="transparent" onPress={close} />
          <CopyBubble menu={menu} entrance={entrance} onCopy={() => copy(menu.value)} />
        </Modal>
      ) : null}
    </CopyMenuContext.Provider>
  );
}

interface CopyBubbleProps {
  readonly menu: OpenMenu;
  readonly entrance: { readonly opacity: Animated.Value; readonly transform: { scale: Animated.Value }[] };
  readonly onCopy: () => void;
}

function CopyBubble({ menu, entrance, onCopy }: CopyBubbleProps) {
  const { width, height } = useWindowDimensions();
  return (
    <Animated.View style={[styles.bubble, bubblePosition(menu, width, height), entrance]}>
      <Touchable accessibilityRole="button" accessibilityLabel="Copy" onPress={onCopy} style={styles.pill}>
        <Text style={styles.label}>Copy</Text>
      </Touchable>
      <View style={styles.caret} />
    </Animated.View>
  );
}

/** The caret's tip stands just above the point; (0, 0) means that there is none. */
function bubblePosition({ x, y }: Pick<OpenMenu, 'x' | 'y'>, windowWidth: number, windowHeight: number) {
  // In a window of 400 by 800 the bubble gets left 160 and top 382, which puts the pill in the
  // middle.
  if (x === 0 && y === 0) {
    return { left: windowWidth / 2 - PILL_WIDTH / 2, top: windowHeight / 2 - PILL_HEIGHT / 2 };
  }
  // In a window 400 wide, x = 10 gives 8 and x = 390 gives 312, so the pill keeps its margin on
  // both sides. The caret stays in the middle of the bubble, so near an edge it no longer points
  // exactly at x.
  const left = Math.min(
    Math.max(WINDOW_MARGIN, x - PILL_WIDTH / 2),
    windowWidth - PILL_WIDTH - WINDOW_MARGIN,
  );
  // For y = 300 the top is 248: 36 of pill and 8 of caret end at 292, 8 above the point.
  return { left, top: y - PILL_HEIGHT - CARET_HEIGHT - POINT_GAP };
}

const styles = StyleSheet.create({
  bubble: { position: 'absolute', width: PILL_WIDTH, alignItems: 'center' },
  pill: {
    width: PILL_WIDTH,
    height: PILL_HEIGHT,
    borderRadius: PILL_HEIGHT / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: BUBBLE_COLOR,
    boxShadow: '0px 4px 12px rgba(0, 0, 0, 0.24)',
  },
  label: { ...typography.callout, color: '#FFFFFF' },
  caret: {
    width: 0,
    height: 0,
    borderLeftWidth: CARET_HEIGHT,
    borderRightWidth: CARET_HEIGHT,
    borderTopWidth: CARET_HEIGHT,
    borderLeftColor: 'transparent',
    borderRightColor: 'transparent',
    borderTopColor: BUBBLE_COLOR,
  },
});
