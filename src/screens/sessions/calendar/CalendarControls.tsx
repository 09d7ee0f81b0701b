// The bar above the calendar: which view, and the steps from one period to the next.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Icon } from '../../../components/icons/Icon';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { colors, spacing, typography } from '../../../ground/theme/themeTokens';
import type { ColorScheme } from '../../../stores/useAppearanceStore';
import { MonthBodySwitch, ViewModeSwitch } from './calendarSwitches';
import type { SessionListViewProps } from './SessionListViewProps';
import { calendarTitle } from './sessionCalendar';

export interface CalendarControlsProps
  extends Pick<
    SessionListViewProps,
    | 'viewMode'
    | 'date'
    | 'weekStartsOn'
    | 'monthBody'
    | 'onViewModeChange'
    | 'onMonthBodyChange'
    | 'onGoToPrevious'
    | 'onGoToNext'
    | 'onGoToToday'
    | 'showTodayShortcut'
  > {
  readonly scheme: ColorScheme;
  /**
   * Hides the Today shortcut even where `showTodayShortcut` asks for it, since the button would
   * lead to the period already shown.
   */
  readonly holdsToday: boolean;
}

/**
 * Widens the touch area around the arrows: an icon of 22 with 14 on either side can be hit over a
 * width of 50.
 */
const STEP_HIT_SLOP = 14;

/**
 * Stacks up to three rows: the switches, the steps and the Today shortcut. The switch between grid
 * and list needs both a desktop layout and a handler; without the handler it is left out, as it
 * could change nothing. The hairline is a sibling of the bar, so the bar's padding doesn't shorten
 * it.
 */
export function CalendarControls(props: CalendarControlsProps) {
  // The fallback only tells the switch what to mark as chosen; the caller decides which body is
  // really shown.
  const { viewMode, scheme, onMonthBodyChange, monthBody = 'grid' } = props;
  const isDesktop = useIsDesktop();
  const { surface, separator } = colors[scheme];
  return (
    <>
      <View
        testID="sessions-controls-bar"
        style={[styles.bar, { backgroundColor: surface, borderBottomColor: separator }]}
      >
        <View style={styles.row}>
          <View style={[styles.viewModes, isDesktop && styles.desktopViewModes]}>
            <ViewModeSwitch value={viewMode} onChange={props.onViewModeChange} scheme={scheme} />
          </View>
          {isDesktop && onMonthBodyChange ? (
            <MonthBodySwitch value={monthBody} onChange={onMonthBodyChange} scheme={scheme} />
          ) : null}
        </View>
        {viewMode === 'agenda' ? null : <PeriodSteps {...props} />}
        {props.showTodayShortcut && !props.holdsToday ? (
          <TodayShortcut scheme={scheme} onPress={props.onGoToToday} />
        ) : null}
      </View>
      <View testID="sessions-controls-separator" style={[styles.separator, { backgroundColor: separator }]} />
    </>
  );
}

/**
 * Left out in the agenda, where a day is chosen from its own strip. The arrows only call the
 * caller's handlers: how far a step goes, a day, a week or a month, isn't decided here.
 */
function PeriodSteps(props: CalendarControlsProps) {
  const { date, viewMode, weekStartsOn, scheme } = props;
  const accent = colors[scheme].primaryTextStrong;
  // Worked out once, so that the visible title and the name read by screen readers can't differ.
  // The title is itself a button to today, which its text doesn't show, hence the accessibility
  // hint.
  const label = calendarTitle(date, viewMode, weekStartsOn);
  return (
    <View style={styles.steps}>
      <Touchable
        testID="date-nav-previous"
        accessibilityRole="button"
        accessibilityLabel="Previous period"
        hitSlop={STEP_HIT_SLOP}
        onPress={props.onGoToPrevious}
      >
        <Icon name="chevron-back" size={22} color={accent} />
      </Touchable>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={label}
        accessibilityHint="Go to today"
        onPress={props.onGoToToday}
      >
        <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={[typography.callout, { color: accent }]}>
          {label}
        </Text>
      </Touchable>
      <Touchable
        testID="date-nav-next"
        accessibilityRole="button"
        accessibilityLabel="Next period"
        hitSlop={STEP_HIT_SLOP}
        onPress={props.onGoToNext}
      >
        <Icon name="chevron-forward" size={22} color={accent} />
      </Touchable>
    </View>
  );
}

/**
 * Does the same as a press on the title, for screens that want the way to today spelled out. The
 * font scale is capped as in the title, so large system fonts can't make the bar grow without
 * bound.
 */
function TodayShortcut({ scheme, onPress }: { readonly scheme: ColorScheme; readonly onPress: () => void }) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel="Go to today"
      hitSlop={8}
      onPress={onPress}
      style={styles.today}
    >
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.callout, { color: colors[scheme].primaryTextStrong }]}
      >
        Today
      </Text>
    </Touchable>
  );
}

/**
 * On a phone `viewModes` fills the whole row. On a desktop `desktopViewModes` stops it at 400, and
 * the row centres it together with the switch beside it.
 */
const styles = StyleSheet.create({
  bar: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  row: { flexDirection: 'row', justifyContent: 'center', gap: spacing.smd },
  viewModes: { flex: 1 },
  desktopViewModes: { maxWidth: 400 },
  steps: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', minHeight: 32 },
  today: { alignSelf: 'center' },
  separator: { height: StyleSheet.hairlineWidth },
});
