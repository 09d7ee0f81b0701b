// One choice out of a few segments. Each style given by the caller takes the place of the default of the same part.
import type { ReactNode } from 'react';
import {
  type AccessibilityRole,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  View,
  type ViewStyle,
} from 'react-native';
import { borderRadius, colors, lightTheme, spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { UnreadCommentsDot, withUnreadCommentsLabel } from '../headers/unreadComments';

export interface Segment<Key extends string | number = string> {
  /**
   * Compared with the control's `value` and used as the React key, so it has to be unique among
   * the segments.
   */
  readonly key: Key;
  readonly label: string;
  /**
   * Read out in place of the visible label; the unread mark is worked into whichever of the two is
   * used.
   */
  readonly accessibilityLabel?: string;
  /** Marks unread comments. */
  readonly badge?: boolean;
  readonly icon?: ReactNode;
  readonly numberOfLines?: number;
  /** Pinned over the top right corner of the segment. */
  readonly corner?: ReactNode;
}

export interface SegmentedControlProps<Key extends string | number = string> {
  readonly segments: readonly Segment<Key>[];
  /**
   * If no segment has this key, none is shown as selected.
   */
  readonly value: Key;
  readonly onChange: (key: Key) => void;
  /**
   * Role of the single segment, a button by default. With "tab" the group around the segments
   * becomes a tablist, with "radio" a radiogroup; other roles leave the group without one.
   */
  readonly accessibilityRole?: AccessibilityRole;
  readonly activeOpacity?: number;
  /**
   * Replaces the default track as a whole, the dark variant included, so margins, padding and the
   * row direction have to be given again.
   */
  readonly trackStyle?: StyleProp<ViewStyle>;
  readonly segmentStyle?: StyleProp<ViewStyle>;
  /**
   * Laid over the segment's own style while it is selected, in place of the default highlight.
   */
  readonly activeSegmentStyle?: StyleProp<ViewStyle>;
  readonly labelStyle?: StyleProp<TextStyle>;
  readonly activeLabelStyle?: StyleProp<TextStyle>;
  /**
   * Applied last, so it wins over the other label styles, for selected and unselected segments
   * alike.
   */
  readonly segmentLabelStyle?: (selected: boolean) => StyleProp<TextStyle>;
  readonly maxFontSizeMultiplier?: number;
  readonly dark?: boolean;
}

/**
 * How far a corner element reaches beyond the segment, both upwards and to the right.
 */
const CORNER_OVERHANG = 9;
/** Roles whose elements belong inside a group of their own kind. */
const GROUP_ROLES: Partial<Record<AccessibilityRole, 'tablist' | 'radiogroup'>> = {
  tab: 'tablist',
  radio: 'radiogroup',
};

/**
 * The corner elements are drawn beside the group, not in it, and so have to find their segment by
 * position. The group itself makes no box, which leaves the segments to be laid out directly in
 * the track's row.
 */
export function SegmentedControl<Key extends string | number>(props: SegmentedControlProps<Key>) {
  const { segments, trackStyle, dark = false, accessibilityRole } = props;
  return (
    <View style={trackStyle ?? [styles.track, dark && styles.darkTrack]}>
      {/* A group may hold nothing but its segments. */}
      <View role={accessibilityRole && GROUP_ROLES[accessibilityRole]} style={styles.group}>
        {segments.map((segment) => (
          <SegmentButton key={segment.key} {...props} segment={segment} />
        ))}
      </View>
      {segments.map(({ key, corner }, index) =>
        corner ? (
          <View key={`corner-${key}`} style={[styles.corner, cornerPosition(index, segments.length)]}>
            {corner}
          </View>
        ) : null,
      )}
    </View>
  );
}

/**
 * Gets all props of the control along with its one segment, and works out for itself whether it is
 * selected.
 */
function SegmentButton<Key extends string | number>(
  props: SegmentedControlProps<Key> & { readonly segment: Segment<Key> },
) {
  const { segment, value, onChange, dark = false } = props;
  const selected = segment.key === value;
  // Pressing the selected segment reports its key again, so `onChange` has to bear a repeated
  // value. A badge or an icon turns the content into a row.
  return (
    <Touchable
      activeOpacity={props.activeOpacity}
      accessibilityRole={props.accessibilityRole ?? 'button'}
      accessibilityState={{ selected }}
      accessibilityLabel={withUnreadCommentsLabel(segment.accessibilityLabel ?? segment.label, segment.badge)}
      onPress={() => onChange(segment.key)}
      style={[
        props.segmentStyle ?? styles.segment,
        Boolean(segment.badge || segment.icon) && styles.segmentRow,
        selected && (props.activeSegmentStyle ?? [styles.activeSegment, dark && styles.darkActiveSegment]),
      ]}
    >
      {segment.icon}
      <Text
        numberOfLines={segment.numberOfLines}
        maxFontSizeMultiplier={props.maxFontSizeMultiplier}
        style={[
          props.labelStyle ?? [styles.label, dark && styles.darkLabel],
          selected && props.activeLabelStyle,
          props.segmentLabelStyle?.(selected),
        ]}
      >
        {segment.label}
      </Text>
      {segment.badge ? <UnreadCommentsDot /> : null}
    </Touchable>
  );
}

/**
 * Measures from the right edge of the track to that of the segment. With three segments, index 0
 * gives 66.7%, index 1 gives 33.3% and index 2 gives 0%; the negative margin then adds the
 * overhang. This holds only while the segments are equally wide.
 */
function cornerPosition(index: number, count: number): ViewStyle {
  const fromRight = (100 * (count - 1 - index)) / count;
  return { top: -CORNER_OVERHANG, right: `${fromRight}%`, marginRight: -CORNER_OVERHANG };
}

/**
 * `flex: 1` gives the segments the equal widths that `cornerPosition` counts on, so a
 * `segmentStyle` used with corners should keep it. A corner lets presses beside its content
 * through to the segment.
 */
const styles = StyleSheet.create({
  track: {
    flexDirection: 'row',
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: 2,
    borderRadius: borderRadius.sm,
    backgroundColor: lightTheme.controlFill,
  },
  darkTrack: { backgroundColor: colors.dark.controlFill },
  group: { display: 'contents' },
  segment: { flex: 1, height: 32, borderRadius: 6, alignItems: 'center', justifyContent: 'center' },
  segmentRow: { flexDirection: 'row', gap: 4 },
  activeSegment: { backgroundColor: '#FFFFFF', boxShadow: '0px 1px 2px rgba(0, 0, 0, 0.1)' },
  darkActiveSegment: { backgroundColor: '#636366' },
  label: { ...typography.footnote, fontWeight: '600', color: lightTheme.text },
  darkLabel: { color: colors.dark.text },
  corner: { position: 'absolute', zIndex: 1, pointerEvents: 'box-none' },
});
