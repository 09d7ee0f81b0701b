// The header of the calendar on the desktop. A wide window has room in it for the views and the steps between periods.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { DesktopPageToolbar } from '../../components/headers/DesktopPageToolbar';
import { Icon } from '../../components/icons/Icon';
import { HEADER_MAX_FONT_SCALE } from '../../ground/theme/layoutConstants';
import { colors, spacing, typography } from '../../ground/theme/themeTokens';
import type { SessionsMonthBody, SessionsViewMode } from '../../stores/sessions/SessionsState';
import type { ColorScheme } from '../../stores/useAppearanceStore';
import { MonthBodySwitch, ViewModeSwitch } from './calendar/calendarSwitches';

/**
 * What both headers need; the narrow one takes just these props.
 */
export interface SessionsHeaderProps {
  readonly viewMode: SessionsViewMode;
  /**
   * Set in each view, so it alone doesn't tell that a month is shown.
   */
  readonly monthBody: SessionsMonthBody;
  /** Absent while the month has only one form. */
  readonly onMonthBodyChange?: (body: SessionsMonthBody) => void;
  /**
   * True when today is among the days shown, which makes a button to it needless.
   */
  readonly isTodayShown: boolean;
  /**
   * At 0 the filter button has no badge, and its label gives no number.
   */
  readonly filtersCount: number;
  readonly onGoToToday: () => void;
  readonly onOpenCalendar: () => void;
  readonly onOpenFilters: () => void;
}

export interface SessionsToolbarProps extends SessionsHeaderProps {
  /**
   * Handed down instead of read from the app, because the calendar may have a scheme of its own.
   */
  readonly scheme: ColorScheme;
  readonly isWide: boolean;
  readonly periodLabel: string;
  readonly onViewModeChange: (mode: SessionsViewMode) => void;
  readonly onGoToPrevious: () => void;
  readonly onGoToNext: () => void;
  /** Absent while no session may be added. */
  readonly onAddSession?: () => void;
}

/**
 * Without a wide window only the actions remain, and the list's own bar offers the rest. The
 * agenda has no period steps at any width.
 */
export function SessionsToolbar(props: SessionsToolbarProps) {
  const { scheme, isWide, viewMode } = props;
  return (
    <DesktopPageToolbar
      title="Sessions"
      scheme={scheme}
      maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
      center={isWide ? <Switches {...props} /> : undefined}
      actions={
        <>
          {isWide && viewMode !== 'agenda' ? <PeriodSteps {...props} /> : null}
          <Actions {...props} />
        </>
      }
    />
  );
}

/**
 * The month switch appears only with its callback, beside the view switch.
 */
function Switches({
  viewMode,
  monthBody,
  scheme,
  onViewModeChange,
  onMonthBodyChange,
}: SessionsToolbarProps) {
  return (
    <View style={styles.row}>
      <View style={styles.viewModes}>
        <ViewModeSwitch value={viewMode} onChange={onViewModeChange} scheme={scheme} />
      </View>
      {onMonthBodyChange ? (
        <MonthBodySwitch value={monthBody} onChange={onMonthBodyChange} scheme={scheme} />
      ) : null}
    </View>
  );
}

/**
 * The label between the two arrows is a button too: it shows the period and leads back to today,
 * which its hint tells to assistive technology.
 */
function PeriodSteps(props: SessionsToolbarProps) {
  const { periodLabel, scheme } = props;
  const { text } = colors[scheme];
  return (
    <View style={styles.row}>
      <StepButton label="Previous period" icon="chevron-back" color={text} onPress={props.onGoToPrevious} />
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={periodLabel}
        accessibilityHint="Go to today"
        onPress={props.onGoToToday}
      >
        <Text
          numberOfLines={1}
          maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
          style={[styles.period, { color: text }]}
        >
          {periodLabel}
        </Text>
      </Touchable>
      <StepButton label="Next period" icon="chevron-forward" color={text} onPress={props.onGoToNext} />
    </View>
  );
}

interface ButtonProps {
  readonly label: string;
  readonly icon: string;
  readonly color: string;
  readonly onPress: () => void;
}

/**
 * The slop widens the 26 by 26 button to a touch area of 34 by 42. It is kept smaller at the
 * sides, where the period label is the neighbour.
 */
const StepButton = ({ label, icon, color, onPress }: ButtonProps) => (
  <Touchable
    accessibilityRole="button"
    accessibilityLabel={label}
    hitSlop={{ top: 8, bottom: 8, left: 4, right: 4 }}
    onPress={onPress}
    style={styles.step}
  >
    <Icon name={icon} size={16} color={color} />
  </Touchable>
);

/**
 * Keeps the same width whether or not a session may be added and today is shown. A button that
 * isn't available leaves an invisible copy behind, so the period steps next to the actions don't
 * shift.
 */
function Actions(props: SessionsToolbarProps) {
  const { scheme, isTodayShown, filtersCount, onAddSession } = props;
  const palette = colors[scheme];
  const border = { borderColor: palette.border };
  const today = (
    <Touchable accessibilityRole="button" onPress={props.onGoToToday} style={[styles.button, border]}>
      <Text
        maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
        style={[typography.footnote, { color: palette.text }]}
      >
        Today
      </Text>
    </Touchable>
  );
  // Built even without a handler, since its invisible copy needs the same size as the real button.
  const newSession = (
    <Touchable
      accessibilityRole="button"
      onPress={onAddSession}
      style={[styles.button, styles.primary, { backgroundColor: palette.primaryFillStrong }]}
    >
      <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.primaryText}>
        New Session
      </Text>
    </Touchable>
  );
  // The copy of New Session goes first but the real button last, so that the gap lies beside the
  // steps and not at the outer edge. Today keeps its place and is only hidden.
  return (
    <>
      {onAddSession ? null : <Room>{newSession}</Room>}
      {isTodayShown ? <Room>{today}</Room> : today}
      <Touchable
        accessibilityRole="button"
        accessibilityLabel="Calendar"
        onPress={props.onOpenCalendar}
        style={[styles.iconButton, border]}
      >
        <Icon name="today-outline" size={18} color={palette.text} />
      </Touchable>
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={filtersCount > 0 ? `Filters, ${filtersCount} active` : 'Filters'}
        onPress={props.onOpenFilters}
        style={[styles.iconButton, border]}
      >
        <Icon name="options-outline" size={18} color={palette.text} />
        {filtersCount > 0 ? (
          <View style={[styles.badge, { backgroundColor: palette.errorTextStrong }]}>
            <Text maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE} style={styles.badgeText}>
              {filtersCount}
            </Text>
          </View>
        ) : null}
      </Touchable>
      {onAddSession ? newSession : null}
    </>
  );
}

/** For a button that isn't shown now: the steps beside it are pressed again and again, and stand still. */
const Room = ({ children }: { readonly children: ReactNode }) => (
  <View inert style={styles.room}>
    {children}
  </View>
);

/**
 * `period` has a minimum width and digits of equal width, so that the arrows stay put as the dates
 * change. `primary` must follow `button` in a style list to remove its border; the fixed height of
 * 32 stays. The badge is round at 16 by 16 and grows sideways for longer counts.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  viewModes: { width: 400, flexShrink: 1 },
  step: { width: 26, height: 26, alignItems: 'center', justifyContent: 'center' },
  period: {
    ...typography.footnote,
    // The longest date fits in.
    minWidth: 230,
    textAlign: 'center',
    fontWeight: '600',
    fontVariant: ['tabular-nums'],
  },
  button: {
    justifyContent: 'center',
    height: 32,
    paddingHorizontal: spacing.smd,
    borderWidth: 1,
    borderRadius: 8,
  },
  iconButton: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 8,
  },
  room: { opacity: 0 },
  primary: { borderWidth: 0 },
  primaryText: { ...typography.footnote, fontWeight: '600', color: '#FFFFFF' },
  badge: {
    position: 'absolute',
    top: -6,
    right: -6,
    minWidth: 16,
    height: 16,
    alignItems: 'center',
    paddingHorizontal: 4,
    borderRadius: 8,
  },
  badgeText: { fontSize: 10, lineHeight: 16, fontWeight: '700', color: '#FFFFFF' },
});
