// The two choices of the calendar: which view, and whether a month is a list or a grid.
import { type StyleProp, StyleSheet, type ViewStyle } from 'react-native';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { type Segment, SegmentedControl } from '../../../components/fields/SegmentedControl';
import { Icon } from '../../../components/icons/Icon';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { colors } from '../../../ground/theme/themeTokens';
import type { SessionsMonthBody, SessionsViewMode } from '../../../stores/sessions/SessionsState';
import type { ColorScheme } from '../../../stores/useAppearanceStore';

/**
 * Key ties the three together: value and the key handed to onChange must be among the keys the
 * segments are typed with.
 */
interface CalendarSegmentSwitchProps<Key extends string> {
  readonly segments: readonly Segment<Key>[];
  readonly value: Key;
  readonly onChange: (key: Key) => void;
  readonly scheme?: ColorScheme;
  readonly trackStyle?: StyleProp<ViewStyle>;
}

/**
 * The common look of both switches below. It keeps no state of its own: the raised segment follows
 * value, so the caller must store what onChange reports.
 */
export function CalendarSegmentSwitch<Key extends string>({
  segments,
  value,
  onChange,
  scheme = 'light',
  trackStyle,
}: CalendarSegmentSwitchProps<Key>) {
  const { background, border, controlFill, surface } = colors[scheme];
  // The first colour fills the track, the second the chosen segment. Dark mode takes other palette
  // entries for the pair, background and border, not just darker values of controlFill and
  // surface.
  const [track, raised] = scheme === 'dark' ? [background, border] : [controlFill, surface];
  return (
    <SegmentedControl
      segments={segments}
      value={value}
      onChange={onChange}
      accessibilityRole="tab"
      activeOpacity={0.7}
      maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
      dark={scheme === 'dark'}
      trackStyle={[styles.track, { backgroundColor: track }, trackStyle]}
      activeSegmentStyle={[styles.active, { backgroundColor: raised }]}
    />
  );
}

/**
 * The order here is the order of the segments on screen.
 */
const VIEW_MODES: readonly { readonly key: SessionsViewMode; readonly label: string }[] = [
  { key: 'day', label: 'Day' },
  { key: 'week', label: 'Week' },
  { key: 'month', label: 'Month' },
  { key: 'agenda', label: 'Agenda' },
];

/**
 * Built once when the module loads, so the list keeps its identity between renders. The key "day"
 * gives the spoken label "day view", and only the month segment carries a flag marker in its
 * corner.
 */
export const VIEW_MODE_SEGMENTS: readonly Segment<SessionsViewMode>[] = VIEW_MODES.map((mode) => ({
  ...mode,
  accessibilityLabel: `${mode.key} view`,
  corner: mode.key === 'month' ? <LocalFlagMarker flag="enableSessionsMonthGrid" /> : undefined,
}));

interface SwitchProps<Key> {
  readonly value: Key;
  readonly onChange: (key: Key) => void;
  readonly scheme?: ColorScheme;
}

export function ViewModeSwitch(props: SwitchProps<SessionsViewMode>) {
  return <CalendarSegmentSwitch segments={VIEW_MODE_SEGMENTS} {...props} />;
}

/**
 * The icons are kept as names because their colour depends on the scheme, known only at render.
 * Without "as const" the keys and icon names would widen to plain strings and lose their match
 * with the types that use them.
 */
export const MONTH_BODY_SEGMENTS = [
  { key: 'list', label: 'List', accessibilityLabel: 'Month as list', icon: 'list-outline' },
  { key: 'grid', label: 'Grid', accessibilityLabel: 'Month as grid', icon: 'grid-outline' },
] as const;

/**
 * scheme is taken out of the props because the icons need its text colour too; it must then be
 * passed on by hand, as the remaining props no longer hold it.
 */
export function MonthBodySwitch({ scheme = 'light', ...props }: SwitchProps<SessionsMonthBody>) {
  const { text } = colors[scheme];
  // Swaps each icon name for a drawn element and leaves key and labels as they are.
  const segments = MONTH_BODY_SEGMENTS.map((segment) => ({
    ...segment,
    icon: <Icon name={segment.icon} size={14} color={text} />,
  }));
  return (
    <CalendarSegmentSwitch segments={segments} scheme={scheme} trackStyle={styles.monthBody} {...props} />
  );
}

/**
 * monthBody is laid over track through trackStyle, so it adds a fixed width and keeps the padding
 * and corners.
 */
const styles = StyleSheet.create({
  track: { flexDirection: 'row', padding: 2, borderRadius: 10 },
  active: { boxShadow: '0px 1px 2px rgba(0, 0, 0, 0.1)' },
  monthBody: { width: 168 },
});
