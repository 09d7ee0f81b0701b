// The white circle that stands on the top edge of a card, half above it.
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';

/**
 * Cards that carry the circle also use this size, to leave room for its halves above and below
 * their edge.
 */
export const EDGE_CIRCLE_SIZE = 36;
/**
 * Eight less than the circle, which leaves a band of 4 in the surface colour around the ring.
 */
const RING_SIZE = 28;

/**
 * The circle is placed against the parent's box and takes no part in its layout, so the parent
 * must leave the room itself. A parent that clips its overflow would cut off the upper half.
 */
export function EdgeCircle({ children }: { readonly children: ReactNode }) {
  return (
    <View style={styles.edge}>
      <View style={[styles.circle, { backgroundColor: usePalette().surface }]}>{children}</View>
    </View>
  );
}

export interface StatusRingProps {
  readonly color: string;
  readonly icon: string;
  /**
   * Applied last, so it can override the ring's size and border.
   */
  readonly style?: StyleProp<ViewStyle>;
}

/** What the circle holds when it tells how a score stands. */
export function StatusRing({ color, icon, style }: StatusRingProps) {
  return (
    <View style={[styles.ring, { borderColor: color }, style]}>
      <Icon name={icon} size={18} color={color} />
    </View>
  );
}

/**
 * The edge spans the parent's full width to centre the circle, and lets touches through to what
 * lies under it.
 */
const styles = StyleSheet.create({
  edge: {
    position: 'absolute',
    top: -EDGE_CIRCLE_SIZE / 2,
    left: 0,
    right: 0,
    zIndex: 1,
    alignItems: 'center',
    pointerEvents: 'none',
  },
  circle: {
    width: EDGE_CIRCLE_SIZE,
    height: EDGE_CIRCLE_SIZE,
    borderRadius: EDGE_CIRCLE_SIZE / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  ring: {
    width: RING_SIZE,
    height: RING_SIZE,
    borderRadius: RING_SIZE / 2,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
