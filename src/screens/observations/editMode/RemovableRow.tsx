// An edited row that can be deleted: by a swipe, or through the red minus of its content.
import { type ReactNode, useCallback, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { SwipeableRow, type SwipeableRowHandle } from '../../../components/lists/SwipeableRow';
import { RECORDS_NOTHING } from '../../../components/page/restingHand';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useRowGroup } from './EditRowGroup';

export interface RemovableRowProps {
  readonly id: string;
  /** What is deleted: on touch devices screen readers find the button of every row. */
  readonly name: string;
  /**
   * Called by a press on the uncovered Delete button, not by the swipe itself.
   */
  readonly onDelete: () => void;
  /** Takes what the minus of the row calls. */
  readonly children: (askDelete: () => void) => ReactNode;
}

const SWIPE = { friction: 2, rightThreshold: 40 };

/**
 * Deleting takes two steps, whichever way it starts: a swipe or `askDelete` opens the right side,
 * and the button there deletes. As the row starts to open, the group collapses its picker; once
 * open, its handle is passed to the group.
 */
export function RemovableRow({ id, name, onDelete, children }: RemovableRowProps) {
  const { errorTextStrong: backgroundColor, surface: color } = usePalette();
  const group = useRowGroup();
  const row = useRef<SwipeableRowHandle>(null);
  // Reads the ref when called, so it needs no dependencies and stays the same function between
  // renders. Before the row is mounted the ref is null and the call does nothing.
  const askDelete = useCallback(() => row.current?.openRight(), []);
  return (
    <SwipeableRow
      ref={row}
      {...SWIPE}
      onWillOpen={() => group.collapse(id)}
      onOpen={() => group.opened(row.current)}
      renderRightActions={() => (
        <View dataSet={RECORDS_NOTHING} style={styles.actions}>
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Delete"
            accessibilityHint={name}
            onPress={() => {
              // Closes first, while the row is still mounted: `onDelete` takes the item away, and
              // the handle may go with it.
              row.current?.close();
              onDelete();
            }}
            style={[styles.action, { backgroundColor }]}
          >
            <Text style={[styles.label, { color }]}>Delete</Text>
          </Touchable>
        </View>
      )}
    >
      {children(askDelete)}
    </SwipeableRow>
  );
}

const styles = StyleSheet.create({
  actions: { flexDirection: 'row' },
  action: { justifyContent: 'center', paddingHorizontal: spacing.lg },
  label: { ...typography.headline, fontWeight: '700' },
});
