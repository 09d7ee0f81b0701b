// The drum wheel of phones: rows that snap into the middle. It reports the row on which a drag or a fling settles, and
// follows the value from outside only while the user is not turning it.
import { memo, useCallback, useEffect, useRef, useState } from 'react';
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from 'react-native';
import type { ThemePalette } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';

/**
 * The value both identifies a row and serves as its React key, so two options in one list must not
 * share a value.
 */
export interface PickerOption<Value extends string | number = string | number> {
  readonly label: string;
  readonly value: Value;
}

export interface DrumPickerWheelProps {
  readonly options: readonly PickerOption[];
  readonly selectedValue: string | number | null | undefined;
  /**
   * The parameter is typed never so that a handler for any narrower value type can be passed; the
   * call in report therefore needs a cast.
   */
  readonly onValueChange: (value: never) => void;
  readonly theme: ThemePalette;
  readonly width?: number;
  readonly accessibilityLabel?: string;
}

/**
 * Row style, snap interval and the sum from offset to index all use this height. If a row were
 * drawn at another height, the wheel would report the wrong option.
 */
const ROW_HEIGHT = 48;
/**
 * Three rows of 48 make a window 144 high. Padding and band are each placed one row down, which is
 * the middle only while this number is 3.
 */
const VISIBLE_ROWS = 3;
/**
 * The time a fling has to begin after the finger lifts. If none begins, the drag itself is
 * settled.
 */
const SETTLE_DELAY_MS = 100;
/** Appended to a colour: about a tenth of its strength. */
const BAND_ALPHA = '18';

export const DrumPickerWheel = memo(function DrumPickerWheel(props: DrumPickerWheelProps) {
  const { options, selectedValue, theme, width = 160, accessibilityLabel } = props;
  const { scroll, currentIndex, pressRow, scrollEvents } = useWheel(props);
  return (
    <View
      accessible={accessibilityLabel !== undefined}
      accessibilityLabel={accessibilityLabel}
      style={[styles.window, { width }]}
    >
      <ScrollView
        ref={scroll}
        showsVerticalScrollIndicator={false}
        snapToInterval={ROW_HEIGHT}
        decelerationRate="fast"
        scrollEventThrottle={16}
        contentOffset={{ x: 0, y: indexOfValue(options, selectedValue) * ROW_HEIGHT }}
        contentContainerStyle={styles.rows}
        {...scrollEvents}
      >
        {options.map((option, index) => (
          <Touchable key={`${option.value}`} onPress={() => pressRow(index)} style={styles.row}>
            <Text
              numberOfLines={1}
              style={
                index === currentIndex
                  ? [styles.currentLabel, { color: theme.text }]
                  : [styles.label, { color: theme.textTertiaryStronger }]
              }
            >
              {option.label}
            </Text>
          </Touchable>
        ))}
      </ScrollView>
      <View
        style={[
          styles.band,
          { borderColor: theme.separator, backgroundColor: `${theme.primary}${BAND_ALPHA}` },
        ]}
      />
    </View>
  );
});

/**
 * Two things move the wheel: the user and selectedValue. The turnedByUser flag is set when a drag
 * or fling begins and cleared by settle or a press, and while it is set the effect below does not
 * scroll.
 */
function useWheel({ options, selectedValue, onValueChange }: DrumPickerWheelProps) {
  const scroll = useRef<ScrollView>(null);
  // The highlighted row is kept here, apart from selectedValue, so that it changes as soon as the
  // wheel settles.
  const [currentIndex, setCurrentIndex] = useState(() => indexOfValue(options, selectedValue));
  const turnedByUser = useRef(false);
  const settleTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const selectedIndex = indexOfValue(options, selectedValue);

  const scrollTo = useCallback((index: number, animated: boolean) => {
    scroll.current?.scrollTo({ y: index * ROW_HEIGHT, animated });
  }, []);
  // With an empty list settle passes -1, no option is found there, and nothing is reported.
  const report = (index: number) => {
    setCurrentIndex(index);
    const option = options[index];
    if (option) onValueChange(option.value as never);
  };
  // Rounds to the nearest row and keeps it inside the list: an offset of 130 gives 2.7 and so row
  // 3, while -20 from an overscroll gives row 0.
  const settle = (offset: number) => {
    turnedByUser.current = false;
    report(Math.min(options.length - 1, Math.max(0, Math.round(offset / ROW_HEIGHT))));
  };
  // Runs again when a fling follows a drag. Clearing the timer then stops the offset at which the
  // finger lifted from being reported while the wheel still turns.
  const startTurning = () => {
    turnedByUser.current = true;
    clearTimeout(settleTimer.current);
  };

  // A timer left over at unmount would still call onValueChange.
  useEffect(() => () => clearTimeout(settleTimer.current), []);
  useEffect(() => {
    // Scrolling now would pull the wheel from under the user's finger.
    if (turnedByUser.current) return;
    setCurrentIndex(selectedIndex);
    scrollTo(selectedIndex, true);
  }, [selectedIndex, scrollTo]);

  return {
    scroll,
    currentIndex,
    // A press ends any turning and drops its pending report, so that the older offset can't
    // override the pressed row. Pressing the current row only centres it again.
    pressRow: (index: number) => {
      clearTimeout(settleTimer.current);
      turnedByUser.current = false;
      scrollTo(index, true);
      if (index !== currentIndex) report(index);
    },
    scrollEvents: {
      onScrollBeginDrag: startTurning,
      onMomentumScrollBegin: startTurning,
      onScrollEndDrag: (event: NativeSyntheticEvent<NativeScrollEvent>) => {
        // The offset is read now and not in the timer, so what settles is the place where the drag
        // ended.
        const offset = event.nativeEvent.contentOffset.y;
        settleTimer.current = setTimeout(() => settle(offset), SETTLE_DELAY_MS);
      },
      onMomentumScrollEnd: (event: NativeSyntheticEvent<NativeScrollEvent>) =>
        settle(event.nativeEvent.contentOffset.y),
      // Once the rows are laid out anew, the old offset may belong to another row, so the wheel
      // jumps to the selected one without animation.
      onContentSizeChange: () => scrollTo(selectedIndex, false),
    },
  };
}

/**
 * A value that is not in the list, null and undefined included, gives -1 from findIndex and so the
 * first row.
 */
function indexOfValue(options: readonly PickerOption[], value: unknown): number {
  return Math.max(
    0,
    options.findIndex((option) => option.value === value),
  );
}

/**
 * One row of padding above and below lets the first and last rows reach the middle. The band lies
 * over the rows and must let touches through to them.
 */
const styles = StyleSheet.create({
  window: { height: VISIBLE_ROWS * ROW_HEIGHT, alignSelf: 'center', overflow: 'hidden' },
  rows: { paddingVertical: ROW_HEIGHT },
  row: { height: ROW_HEIGHT, paddingHorizontal: 16, alignItems: 'center', justifyContent: 'center' },
  label: { fontSize: 17 },
  currentLabel: { fontSize: 20, fontWeight: '600' },
  band: {
    position: 'absolute',
    top: ROW_HEIGHT,
    left: 8,
    right: 8,
    height: ROW_HEIGHT,
    borderRadius: 8,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: StyleSheet.hairlineWidth,
    pointerEvents: 'none',
  },
});
