// One day of the time grid: its sessions, notes of those that don't fit, and the place to draw a new one.
import { format } from 'date-fns';
import { memo, useMemo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Icon } from '../../../components/icons/Icon';
import { hasFinePointer } from '../../../components/page/platformChecks';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme, typography, withAlpha } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import type { NameMode } from '../calendar/sessionDisplayName';
import { type HourOverflow, layOutDayColumn } from './layOutDayColumn';
import { SessionBlock } from './SessionBlock';
import { clockLabel, MIN_BLOCK_MINUTES, MINUTES_PER_DAY, type MinuteRange } from './timelineMinutes';
import { useDragToCreate } from './useDragToCreate';

export interface TimeGridDayColumnProps {
  readonly day: Date;
  /** Also those of other days. */
  readonly sessions: readonly Session[];
  readonly columnWidth: number;
  readonly compact: boolean;
  readonly nameMode: NameMode;
  readonly onSessionPress: (session: Session) => void;
  /** Without it nothing can be created. */
  readonly onDragCreate?: (day: Date, startMin: number, endMin: number) => void;
  readonly onDragStart: () => void;
  readonly onDragEnd: () => void;
  readonly onSeeMorePress: (day: Date) => void;
}

/**
 * 34 / 255, about 13 percent, so that what lies beneath a new selection can still be read.
 */
const SELECTION_OPACITY = 0x22 / 0xff;

/**
 * Paints from back to front: the layer for drawing, the sessions, then the notes of what didn't
 * fit. All of them are placed by minutes from the top of the column.
 */
export const TimeGridDayColumn = memo(function TimeGridDayColumn(props: TimeGridDayColumnProps) {
  const { day, sessions, columnWidth, compact, nameMode, onSessionPress, onDragCreate } = props;
  // Filtering and placing are repeated only for another array of sessions or another Date object,
  // so the host should keep both while nothing changes.
  const { placed, overflows } = useMemo(() => layOutDayColumn(sessions, day), [sessions, day]);
  return (
    <View testID="agenda-day-column" style={[styles.column, { width: columnWidth }]}>
      {onDragCreate ? <CreationLayer {...props} onDragCreate={onDragCreate} /> : null}
      {placed.map((entry) => (
        <SessionBlock
          key={entry.session.id}
          placed={entry}
          columnWidth={columnWidth}
          compact={compact}
          nameMode={nameMode}
          onPress={onSessionPress}
        />
      ))}
      {overflows.map((overflow) => (
        <SeeMore
          key={overflow.hour}
          overflow={overflow}
          day={day}
          onPress={() => props.onSeeMorePress(day)}
        />
      ))}
    </View>
  );
});

/** Lies below the sessions, so that a press on one of them creates nothing. */
function CreationLayer(
  props: TimeGridDayColumnProps & Required<Pick<TimeGridDayColumnProps, 'onDragCreate'>>,
) {
  // A component of its own, so that the hook is there only when sessions can be created; inside
  // the column it couldn't be called conditionally. What changes during a drag also draws just
  // this layer again and not the sessions.
  const { day, onDragCreate, onDragStart, onDragEnd } = props;
  // The hook knows minutes only; the day is added here when the drag results in a new session.
  const { selection, responder } = useDragToCreate({
    onCreate: (startMin, endMin) => onDragCreate(day, startMin, endMin),
    onDragStart,
    onDragEnd,
  });
  // The label names the gesture that fits the device: with a mouse a drag is enough, while on a
  // touch screen a plain drag has to remain free for scrolling.
  const gesture = hasFinePointer() ? 'Drag' : 'Long press and drag';
  return (
    <>
      <View
        role="button"
        accessibilityLabel={`${gesture} to create session on ${format(day, 'EEEE, MMMM d')}`}
        {...responder}
        style={StyleSheet.absoluteFill}
      />
      {selection ? <Selection range={selection} /> : null}
    </>
  );
}

/**
 * Minutes are units here too: 540 to 600 gives a top of 540 and a height of 60. A shorter range is
 * drawn with the minimum height so that its label has room, but the label tells the actual times.
 */
function Selection({ range: { startMin, endMin } }: { readonly range: MinuteRange }) {
  return (
    <View
      testID="agenda-new-session"
      style={[styles.selection, { top: startMin, height: Math.max(endMin - startMin, MIN_BLOCK_MINUTES) }]}
    >
      <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.accent}>
        {`${clockLabel(startMin)} – ${clockLabel(endMin)}`}
      </Text>
    </View>
  );
}

interface SeeMoreProps {
  /**
   * The hour is a whole number from the start of the day, and top is the position in the column.
   */
  readonly overflow: HourOverflow;
  readonly day: Date;
  readonly onPress: () => void;
}

/**
 * The label needs minutes, so hour 14 is passed on as 14 * 60 = 840. The day is spoken too, as
 * several columns may show a note for the same hour.
 */
function SeeMore({ overflow: { hour, count, top }, day, onPress }: SeeMoreProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={`See ${count} more sessions at ${clockLabel(hour * 60)} on ${format(day, 'MMMM d')}`}
      onPress={onPress}
      style={[styles.more, { top }]}
    >
      <View style={styles.tail} />
      <Text numberOfLines={1} maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.moreText}>
        {`+${count} more`}
      </Text>
      <Icon name="chevron-forward" size={10} color="#FFFFFF" />
    </Touchable>
  );
}

/**
 * The column is one unit high for each minute of the day, and every top and height above rests on
 * that. The selection has a zIndex to lie over the sessions, and lets touches through to the layer
 * that follows the drag. The note reaches 6 beyond the column on both sides; its tail is a square
 * turned by 45 degrees, of which the upper corner sticks out as a pointer.
 */
const styles = StyleSheet.create({
  column: {
    height: MINUTES_PER_DAY,
    borderLeftWidth: StyleSheet.hairlineWidth,
    borderLeftColor: lightTheme.separator,
    userSelect: 'none',
  },
  selection: {
    position: 'absolute',
    left: 1,
    right: 1,
    zIndex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1.5,
    borderColor: lightTheme.primary,
    borderRadius: 6,
    backgroundColor: withAlpha(lightTheme.primary, SELECTION_OPACITY),
    pointerEvents: 'none',
  },
  accent: { ...typography.caption1, fontWeight: '600', color: lightTheme.primaryTextStrong },
  more: {
    position: 'absolute',
    left: -6,
    right: -6,
    zIndex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
    paddingVertical: 3,
    borderRadius: 10,
    backgroundColor: lightTheme.primaryFillStrong,
  },
  tail: {
    position: 'absolute',
    top: -3,
    alignSelf: 'center',
    width: 7,
    height: 7,
    transform: [{ rotate: '45deg' }],
    backgroundColor: lightTheme.primaryFillStrong,
  },
  moreText: { fontSize: 10, lineHeight: 13, fontWeight: '700', color: '#FFFFFF' },
});
