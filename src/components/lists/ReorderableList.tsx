// The web form of a list whose rows are reordered by dragging: each row has buttons that move it up and down. The
// caller owns the order.
import { type MouseEvent, type ReactElement, useRef } from 'react';
import { FlatList, type FlatListProps, type ListRenderItemInfo, StyleSheet, View } from 'react-native';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { DownArrowIcon } from '../icons/statusIcons';
import { isSamePlace, PAUSE_MS } from '../page/restingHand';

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

type Direction = 1 | -1;

interface Move {
  readonly press: Press;
  readonly direction: Direction;
  /** Where the row is now. */
  readonly index: number;
}

type Press = Pick<MouseEvent<HTMLElement>, 'currentTarget' | 'detail' | 'timeStamp' | 'clientX' | 'clientY'>;

const TAKES_FOCUS = { tabIndex: -1 } as const;

const nothing = () => {};

export function ReorderableList<Item>(props: ReorderableListProps<Item>) {
  const { data, renderItem, onReordered, onDragBegin: _begin, onDragEnd: _end, ...listProps } = props;
  const lastMove = useRef<Move>(null);
  const move = (press: Press, row: number, direction: Direction) => {
    const from = isPressedOn(lastMove.current, press, direction) ? lastMove.current.index : row;
    const to = Math.min(Math.max(from + direction, 0), data.length - 1);
    lastMove.current = { press, direction, index: to };
    if (to === from) return;
    // Where the row can go no further its button can't keep the focus, and the keyboard would start at the top of the page.
    if (to === 0 || to === data.length - 1) press.currentTarget.parentElement?.focus();
    onReordered?.(from, to);
  };
  const draw = (info: ListRenderItemInfo<Item>) => {
    const row = renderItem({ ...info, onDragStart: nothing, onDragEnd: nothing, isActive: false });
    if (!onReordered || !Array.isArray(data) || data.length < 2) return row;
    const { index } = info;
    return (
      <View {...TAKES_FOCUS} style={styles.row}>
        <View style={styles.content}>{row}</View>
        <MoveButton
          label="Move up"
          isTurned
          disabled={index === 0}
          onPress={(press) => move(press, index, -1)}
        />
        <MoveButton
          label="Move down"
          disabled={index === data.length - 1}
          onPress={(press) => move(press, index, 1)}
        />
      </View>
    );
  };
  return <FlatList {...listProps} data={data} renderItem={draw} />;
}

/** Who presses on at one place goes on moving the same row: another one has only just come there. */
function isPressedOn(last: Move | null, press: Press, direction: Direction): last is Move {
  // The keyboard, which has no place, stays with the row.
  if (press.detail === 0 || last?.direction !== direction) return false;
  return press.timeStamp - last.press.timeStamp < PAUSE_MS && isSamePlace(press, last.press);
}

interface MoveButtonProps {
  readonly label: string;
  /** The arrow points up. */
  readonly isTurned?: boolean;
  readonly disabled: boolean;
  readonly onPress: (press: Press) => void;
}

function MoveButton({ label, isTurned = false, disabled, onPress }: MoveButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityState={{ disabled }}
      disabled={disabled}
      onPress={(event) => onPress(event as unknown as Press)}
      style={styles.button}
    >
      <View style={isTurned && styles.turned}>
        <DownArrowIcon size={18} color={disabled ? palette.textQuaternary : palette.textSecondary} />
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
