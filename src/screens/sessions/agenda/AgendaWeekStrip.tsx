// The days above the agenda's time grid, seven at a time. It scrolls freely and comes to rest on whole days; only the days
// around the visible ones are drawn.
import { addDays, format } from 'date-fns';
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { Icon } from '../../../components/icons/Icon';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme } from '../../../ground/theme/themeTokens';
import { AgendaDayCell } from './AgendaDayCell';
import {
  DAYS_BEFORE_CENTER,
  dayNumber,
  dayOfNumber,
  stripDaysAround,
  VISIBLE_DAYS,
  withDaysAround,
  withRoomToScroll,
} from './stripDays';

export interface AgendaWeekStripProps {
  readonly selectedDate: Date;
  readonly onSelectDate: (date: Date) => void;
  readonly windowCenter: Date;
  readonly onWindowCenterChange: (date: Date) => void;
  readonly stripWidth: number;
}

const SCROLL_EVENT_INTERVAL_MS = 64;
/**
 * Longer than the interval between scroll events, so that the timer keeps being restarted while
 * the strip moves.
 */
const REST_MS = 150;
const CELL_HEIGHT = 56;
const TITLE_HEIGHT = 16;
/** Days drawn on each side of the visible ones. */
const DRAWN_BESIDE = VISIBLE_DAYS;

export function AgendaWeekStrip(props: AgendaWeekStripProps) {
  const { selectedDate, onSelectDate, windowCenter, onWindowCenterChange, stripWidth } = props;
  const cellWidth = stripWidth / VISIBLE_DAYS;
  const { strip, days, center, noteScroll } = useStripScroll(windowCenter, cellWidth, onWindowCenterChange);
  const selected = dayNumber(selectedDate);
  // Keeps one identity, which the memo of the cells needs. Choosing a cell selects the day but
  // doesn't itself ask for a new centre.
  const select = useEventCallback(onSelectDate);
  // Counts from the centre and not from the selected day: after free scrolling, an arrow selects
  // the neighbour of the day now in the middle.
  const step = (count: 1 | -1) => {
    const day = addDays(windowCenter, count);
    onSelectDate(day);
    onWindowCenterChange(day);
  };

  // With 3 days before the centre and 7 more beside them, this reaches 10 days to each side, 21
  // cells at most; near an end of the strip it is cut to the days that exist.
  const firstDrawn = Math.max(days.first, center - DAYS_BEFORE_CENTER - DRAWN_BESIDE);
  const lastDrawn = Math.min(days.last, center + DAYS_BEFORE_CENTER + DRAWN_BESIDE);
  const drawn = Array.from({ length: lastDrawn - firstDrawn + 1 }, (_, index) => firstDrawn + index);
  return (
    <View style={styles.strip}>
      <ScrollView
        ref={strip}
        testID="agenda-week-strip"
        horizontal
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={SCROLL_EVENT_INTERVAL_MS}
        onScroll={({ nativeEvent }) => noteScroll(nativeEvent.contentOffset.x)}
        contentContainerStyle={{ height: CELL_HEIGHT, width: (days.last - days.first + 1) * cellWidth }}
      >
        {drawn.map((index) => (
          <AgendaDayCell
            key={index}
            index={index}
            left={(index - days.first) * cellWidth}
            width={cellWidth}
            isSelected={index === selected}
            distance={Math.abs(index - center)}
            onPress={select}
          />
        ))}
      </ScrollView>
      <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.month}>
        {format(windowCenter, 'MMMM yyyy').toUpperCase()}
      </Text>
      <EdgeButton label="Previous day" icon="chevron-back" style={styles.left} onPress={() => step(-1)} />
      <EdgeButton label="Next day" icon="chevron-forward" style={styles.right} onPress={() => step(1)} />
    </View>
  );
}

/** Keeps the strip on the centre that it is given, and tells the one on which the user leaves it. */
function useStripScroll(windowCenter: Date, cellWidth: number, onCenterChange: (date: Date) => void) {
  const strip = useRef<ScrollView>(null);
  const wanted = dayNumber(windowCenter);
  // The day in the middle right now. During a scroll it runs ahead of the wanted one, which the
  // host learns of when the strip rests.
  const [center, setCenter] = useState(wanted);
  const [storedDays, setDays] = useState(() => stripDaysAround(wanted));
  // Must give back the stored object itself when it already suffices: the next line sets state
  // during the render, and a new object each time would never let that end.
  const days = withDaysAround(storedDays, wanted);
  if (days !== storedDays) setDays(days);

  // Where the strip was last put or seen. The cell width starts at 0, so the first real width
  // counts as a new place and brings the strip to its centre.
  const shown = useRef({ first: days.first, cellWidth: 0, center: wanted, x: 0 });
  const rest = useRef<ReturnType<typeof setTimeout> | undefined>(undefined);
  useEffect(() => () => clearTimeout(rest.current), []);

  // Runs before the screen is painted, so that days added in front and the corrected position
  // appear together. With cells 50 wide and 14 new days in front, x goes from 200 to 200 + 14 * 50
  // = 900, and the same days stay in view.
  useLayoutEffect(() => {
    const last = shown.current;
    const isNewPlace = wanted !== last.center || cellWidth !== last.cellWidth;
    const x = isNewPlace
      ? (wanted - DAYS_BEFORE_CENTER - days.first) * cellWidth
      : // Days that came in before those in view moved them.
        last.x + (last.first - days.first) * cellWidth;
    if (isNewPlace) setCenter(wanted);
    // Without this, any other run of the effect would call scrollTo and cut off a movement that is
    // still going on.
    if (!isNewPlace && last.first === days.first) return;
    shown.current = { first: days.first, cellWidth, center: wanted, x };
    strip.current?.scrollTo({ x, animated: false });
  }, [wanted, cellWidth, days.first]);

  /** Under another screen it has no width, and where it stands then says nothing. */
  const isHidden = cellWidth === 0;
  // Runs once scroll events have stopped. With cells 50 wide, x = 130 rounds to cell 3 and the
  // strip glides to 150; the events of that glide start the timer again, and the next run reports
  // the day reached.
  const settle = useEventCallback(() => {
    if (isHidden) return;
    const { x } = shown.current;
    const cell = Math.round(x / cellWidth);
    // A pixel of tolerance, as cell widths are often fractions and the strip may not land on them
    // exactly; asking for equality could make it scroll again and again.
    if (Math.abs(cell * cellWidth - x) > 1) {
      strip.current?.scrollTo({ x: cell * cellWidth, animated: true });
      return;
    }
    const reached = days.first + cell + DAYS_BEFORE_CENTER;
    if (reached === wanted) return;
    // The strip is there already: the answer to this must not move it.
    shown.current.center = reached;
    onCenterChange(dayOfNumber(reached));
  });
  // Follows the strip while it moves: the cells fade by the new centre and days are added before
  // the user comes to an end. It also hears the scrolls made by this hook, for which settle finds
  // nothing new to tell.
  const noteScroll = (x: number) => {
    if (isHidden) return;
    shown.current.x = x;
    const firstVisible = days.first + Math.round(x / cellWidth);
    setCenter(firstVisible + DAYS_BEFORE_CENTER);
    setDays(withRoomToScroll(days, firstVisible));
    clearTimeout(rest.current);
    rest.current = setTimeout(settle, REST_MS);
  };
  return { strip, days, center, noteScroll };
}

interface EdgeButtonProps {
  readonly label: string;
  readonly icon: string;
  readonly style: object;
  readonly onPress: () => void;
}

/**
 * Lies over the edge of the scroll view and is drawn after it, so a press there steps by a day
 * instead of choosing the cell beneath.
 */
function EdgeButton({ label, icon, style, onPress }: EdgeButtonProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={[styles.edge, style]}
    >
      <Icon name={icon} size={18} color={lightTheme.primaryTextStrong} />
    </Touchable>
  );
}

const styles = StyleSheet.create({
  strip: {
    height: TITLE_HEIGHT + CELL_HEIGHT,
    paddingTop: TITLE_HEIGHT,
    backgroundColor: lightTheme.surface,
  },
  month: {
    position: 'absolute',
    top: 3,
    left: 0,
    right: 0,
    textAlign: 'center',
    fontSize: 9,
    lineHeight: 12,
    fontWeight: '600',
    letterSpacing: 0.8,
    color: lightTheme.textTertiaryStronger,
    pointerEvents: 'none',
  },
  edge: {
    position: 'absolute',
    top: 0,
    bottom: 0,
    width: 32,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: lightTheme.surfaceOverlay,
  },
  left: { left: 0 },
  right: { right: 0 },
});
