// A row with actions at its right end. On touch devices a swipe reveals them; with a mouse there is no gesture, and the
// row's owner opens and closes them through the handle.
import { type ReactNode, type Ref, useImperativeHandle, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import Swipeable from 'react-native-gesture-handler/Swipeable';
import { hasFinePointer } from '../page/platformChecks';

export interface SwipeableRowHandle {
  readonly openRight: () => void;
  readonly close: () => void;
}

export interface SwipeableRowProps {
  readonly renderRightActions: () => ReactNode;
  /** False while there is no action to reveal. */
  readonly enabled?: boolean;
  readonly friction?: number;
  readonly rightThreshold?: number;
  readonly overshootRight?: boolean;
  /** Horizontal movement after which the swipe takes over, and vertical movement after which it gives up. */
  readonly activeOffsetX?: [min: number, max: number];
  readonly failOffsetY?: [min: number, max: number];
  /** The list that scrolls at the same time. */
  readonly simultaneousHandlers?: Ref<unknown>;
  readonly onWillOpen?: () => void;
  readonly onOpen?: () => void;
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
  readonly ref?: Ref<SwipeableRowHandle>;
}

export function SwipeableRow(props: SwipeableRowProps) {
  return hasFinePointer() ? <PointerRow {...props} /> : <TouchRow {...props} />;
}

function PointerRow({ renderRightActions, onWillOpen, onOpen, style, children, ref }: SwipeableRowProps) {
  const [isOpen, setIsOpen] = useState(false);
  useImperativeHandle(
    ref,
    () => ({
      openRight: () => {
        if (!isOpen) {
          onWillOpen?.();
          onOpen?.();
        }
        setIsOpen(!isOpen);
      },
      close: () => setIsOpen(false),
    }),
    [isOpen, onWillOpen, onOpen],
  );
  return (
    <View style={[styles.row, style]}>
      <View style={styles.content}>{children}</View>
      {isOpen ? renderRightActions() : null}
    </View>
  );
}

function TouchRow({
  ref,
  renderRightActions,
  onWillOpen,
  onOpen,
  style,
  children,
  ...gesture
}: SwipeableRowProps) {
  const swipeable = useRef<Swipeable>(null);
  useImperativeHandle(
    ref,
    () => ({
      openRight: () => swipeable.current?.openRight(),
      close: () => swipeable.current?.close(),
    }),
    [],
  );
  return (
    <Swipeable
      ref={swipeable}
      {...gesture}
      renderRightActions={renderRightActions}
      onSwipeableWillOpen={onWillOpen}
      onSwipeableOpen={onOpen}
      containerStyle={style}
    >
      {children}
    </Swipeable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'stretch' },
  content: { flex: 1, minWidth: 0 },
});
