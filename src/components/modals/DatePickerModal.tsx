// The date picker of every date field. A pressed day is chosen at once: a popover at the click that opened it, else a
// centred dialog, and a bottom sheet on narrow windows.
import { startOfDay } from 'date-fns';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import {
  borderRadius,
  spacing,
  type ThemePalette,
  tapTarget,
  typography,
} from '../../ground/theme/themeTokens';
import { formatDateKey } from '../../shared/time/calendarDates';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { usePopoverAnchor } from '../hooks/usePopoverAnchor';
import { Icon } from '../icons/Icon';
import { WarningInfoIcon } from '../icons/WarningInfoIcon';
import { useIsDesktop, useModalPanelLayout } from '../page/layoutHooks';
import { isDayWithin, MonthCalendar, type WeekDay } from '../pickers/MonthCalendar';
import { AppModal } from './AppModal';
import { BottomSafeArea } from './BottomSafeArea';
import { Scrim } from './Scrim';
import { SheetLayer } from './SheetLayer';

/**
 * Builds one picker body, a toolbar above a month calendar, and puts it in one of two frames
 * inside the same modal: an anchored popover when an anchor is available, else a sheet layer. A
 * day press goes straight from the calendar to `onConfirm`, with no separate confirming step.
 * Neither callback hides the picker here, so the owner has to set `visible` to false after both.
 * Colours and the desktop choice are worked out once at the top and passed down.
 */
export interface DatePickerModalProps {
  readonly visible: boolean;
  /**
   * Null means nothing is selected yet; the calendar then still needs a day to show, which comes
   * from `defaultDisplayDate` or today.
   */
  readonly value: Date | null;
  readonly defaultDisplayDate?: Date;
  readonly title?: string;
  readonly minimumDate?: Date;
  readonly maximumDate?: Date;
  /** Sunday, unless given. */
  readonly weekStartsOn?: WeekDay;
  /**
   * Shown with a warning icon between the toolbar and the calendar. An empty string shows nothing,
   * like a missing one.
   */
  readonly notification?: string;
  /** Receives the local midnight of the chosen day. */
  readonly onConfirm: (day: Date) => void;
  readonly onCancel: () => void;
}

const PANEL_WIDTH = 380;
/**
 * Used for placing the popover only. The popover's style fixes its width but no height, so keep
 * this in step with the real height of the content when that changes.
 */
const PANEL_HEIGHT = 470;
const DISMISS_LABEL = 'Dismiss date picker';

export function DatePickerModal(props: DatePickerModalProps) {
  const { visible, title = 'Select Date', onCancel } = props;
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  const { panel } = useModalPanelLayout(PANEL_WIDTH);
  // The anchor is a style that is merged into the absolutely positioned popover. When it is falsy
  // the sheet layer is used instead, also on the desktop.
  const anchor = usePopoverAnchor(visible, PANEL_WIDTH, PANEL_HEIGHT);
  const surface = { backgroundColor: palette.surface };
  // Made once for both frames. `title` is set after the spread, so the default "Select Date"
  // replaces an undefined title from the props.
  const content = <PickerContent {...props} title={title} isDesktop={isDesktop} palette={palette} />;
  return (
    <AppModal
      visible={visible}
      transparent
      animationType={isDesktop ? 'fade' : 'slide'}
      onRequestClose={onCancel}
      aria-label={title}
    >
      {anchor ? (
        <>
          <Scrim label={DISMISS_LABEL} color={palette.modalOverlay} onPress={onCancel} />
          <View style={[styles.popover, surface, anchor]}>{content}</View>
        </>
      ) : (
        <SheetLayer
          dismissLabel={DISMISS_LABEL}
          overlayColor={palette.modalOverlay}
          maxWidth={PANEL_WIDTH}
          onDismiss={onCancel}
        >
          <BottomSafeArea style={[styles.sheet, surface, panel]}>{content}</BottomSafeArea>
        </SheetLayer>
      )}
    </AppModal>
  );
}

/**
 * Narrows `title` to required: the default has been applied by the time the body is rendered, so
 * the toolbar needs none of its own.
 */
interface PickerContentProps extends DatePickerModalProps {
  readonly title: string;
  readonly isDesktop: boolean;
  readonly palette: ThemePalette;
}

function PickerContent(props: PickerContentProps) {
  const { value, defaultDisplayDate, notification, palette, onConfirm } = props;
  // The selected day wins over the default, and the default over today. This decides which day the
  // calendar displays, while `selectedDate` still gets the raw `value`, so a fallback day is not
  // marked as chosen. The day's key is also the React key of the calendar: moving from 3 May to 9
  // June mounts a new one, whereas a new Date object for the same day keeps the current one and
  // its state.
  const displayedDate = value ?? defaultDisplayDate ?? new Date();
  return (
    <>
      <PickerToolbar {...props} />
      {notification ? (
        <View style={[styles.notification, { backgroundColor: palette.background }]}>
          <WarningInfoIcon />
          <Text style={[styles.notificationText, { color: palette.textSecondary }]}>{notification}</Text>
        </View>
      ) : null}
      <ScrollView style={styles.calendar}>
        <MonthCalendar
          key={formatDateKey(displayedDate)}
          displayedDate={displayedDate}
          selectedDate={value}
          minimumDate={props.minimumDate}
          maximumDate={props.maximumDate}
          weekStartsOn={props.weekStartsOn}
          theme={palette}
          onDayPress={onConfirm}
        />
      </ScrollView>
    </>
  );
}

/**
 * The way out depends on the layout: a "Cancel" text before the title on phones, a close icon at
 * the far end on the desktop. Both call `onCancel`.
 */
function PickerToolbar({
  title,
  isDesktop,
  palette,
  minimumDate,
  maximumDate,
  onConfirm,
  onCancel,
}: PickerContentProps) {
  // Today is offered only if it lies within the limits. With a `maximumDate` of last week the
  // button is greyed, disabled and announced as disabled. An enabled press does more than scroll
  // to today: it chooses it, so at 15:42 `onConfirm` receives 00:00 of the same day, as it would
  // for a day from the calendar.
  const todayDisabled = !isDayWithin(new Date(), minimumDate, maximumDate);
  const strong = { color: palette.primaryTextStrong };
  return (
    // The first focus goes to a day of the calendar.
    <View
      dataSet={{ skipsFirstFocus: 'true' }}
      style={[styles.toolbar, { borderBottomColor: palette.separator }]}
    >
      {isDesktop ? null : (
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Cancel"
          onPress={onCancel}
          style={tapTarget}
        >
          <Text style={[typography.callout, strong]}>Cancel</Text>
        </Touchable>
      )}
      <Text accessibilityRole="header" numberOfLines={1} style={[styles.title, { color: palette.text }]}>
        {title}
      </Text>
      <View style={styles.toolbarEnd}>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Go to today"
          accessibilityState={{ disabled: todayDisabled }}
          disabled={todayDisabled}
          onPress={() => onConfirm(startOfDay(new Date()))}
          style={tapTarget}
        >
          <Text style={[typography.callout, todayDisabled ? { color: palette.textTertiary } : strong]}>
            Today
          </Text>
        </Touchable>
        {isDesktop ? (
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Close"
            onPress={onCancel}
            style={tapTarget}
          >
            <Icon name="close" size={22} color={palette.textSecondary} />
          </Touchable>
        ) : null}
      </View>
    </View>
  );
}

/**
 * The sheet and the calendar both need `flexShrink: 1`: the sheet gives way to the window, then
 * the calendar gives way to the sheet, while the toolbar keeps its height. `flexGrow: 0` stops the
 * calendar from stretching beyond its month. Both frames clip their content to the rounded
 * corners.
 */
const styles = StyleSheet.create({
  popover: {
    position: 'absolute',
    width: PANEL_WIDTH,
    borderRadius: 14,
    overflow: 'hidden',
    boxShadow: '0px 10px 20px rgba(0, 0, 0, 0.28)',
  },
  sheet: {
    // In a low window the calendar scrolls below its toolbar.
    flexShrink: 1,
    borderTopLeftRadius: borderRadius.lg,
    borderTopRightRadius: borderRadius.lg,
    overflow: 'hidden',
  },
  calendar: { flexGrow: 0, flexShrink: 1 },
  toolbar: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  toolbarEnd: { flexDirection: 'row', alignItems: 'center', gap: spacing.lg },
  title: { ...typography.headline, flexShrink: 1 },
  notification: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: 4,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
  },
  notificationText: { ...typography.footnote, flex: 1 },
});
