// The web form of a list whose rows are reordered by dragging: each row has buttons that move it up and down. The
// caller owns the order.
import { type ReactElement, type RefObject, useLayoutEffect, useRef } from 'react';
import { FlatList, type FlatListProps, type ListRenderItemInfo, StyleSheet, View } from 'react-native';
import { desktopChrome, lightTheme } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { DownArrowIcon } from '../icons/statusIcons';

export interface ReorderableItemInfo<Item> extends ListRenderItemInfo<Item> {
  readonly onDragStart: () => void;
  readonly onDragEnd: () => void;
  readonly isActive: boolean;
}

export interface ReorderableListProps<Item> extends Omit<FlatListProps<Item>, 'data' | 'renderItem'> {
  readonly data: readonly Item[];
  readonly renderItem: (info: ReorderableItemInfo<Item>) => ReactElement | null;
  /** Receives a row's present and its new index. */
  readonly onReordered?: (fromIndex: number, toIndex: number) => void;
  readonly onDragBegin?: () => void;
  readonly onDragEnd?: () => void;
}

const nothing = () => {};

export function ReorderableList<Item>(props: ReorderableListProps<Item>) {
  const { data, renderItem, onReordered, onDragBegin: _begin, onDragEnd: _end, ...listProps } = props;
  const lastPressed = useRef<View>(null);
  const draw = (info: ListRenderItemInfo<Item>) => {
    const row = renderItem({ ...info, onDragStart: nothing, onDragEnd: nothing, isActive: false });
    if (!onReordered || !Array.isArray(data) || data.length < 2) return row;
    const { index } = info;
    return (
      <View style={styles.row}>
        <View style={styles.content}>{row}</View>
        <MoveButton
          label="Move up"
          isTurned
          disabled={index === 0}
          other="nextElementSibling"
          lastPressed={lastPressed}
          onPress={() => onReordered(index, index - 1)}
        />
        <MoveButton
          label="Move down"
          disabled={index === data.length - 1}
          other="previousElementSibling"
          lastPressed={lastPressed}
          onPress={() => onReordered(index, index + 1)}
        />
      </View>
    );
  };
  return <FlatList {...listProps} data={data} renderItem={draw} />;
}

interface MoveButtonProps {
  readonly label: string;
  /** The arrow points up. */
  readonly isTurned?: boolean;
  readonly disabled: boolean;
  /** Where the row's button for the other direction stands. */
  readonly other: 'previousElementSibling' | 'nextElementSibling';
  readonly lastPressed: RefObject<View | null>;
  readonly onPress: () => void;
}

function MoveButton({ label, isTurned = false, disabled, other, lastPressed, onPress }: MoveButtonProps) {
  const button = useRef<View>(null);
  // Once its row has reached the end, the pressed button can't keep the focus, and the keyboard would start at the top
  // of the page again.
  useLayoutEffect(() => {
    const element = button.current as unknown as Element | null;
    const isLost = [document.body, element].includes(document.activeElement);
    const sibling = element?.[other];
    if (disabled && lastPressed.current === button.current && isLost && sibling instanceof HTMLElement) {
      sibling.focus();
    }
  }, [disabled, other, lastPressed]);
  const press = () => {
    lastPressed.current = button.current;
    onPress();
  };
  return (
    <Touchable
      ref={button}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={press}
      style={styles.button}
    >
      <View style={isTurned && styles.turned}>
        <DownArrowIcon
          size={18}
          color={disabled ? desktopChrome.controlDisabled : lightTheme.textSecondary}
        />
      </View>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  content: { flex: 1, minWidth: 0 },
  turned: { transform: [{ rotate: '180deg' }] },
  button: { width: 32, height: 32, alignItems: 'center', justifyContent: 'center' },
});
