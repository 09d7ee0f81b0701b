// The modal in which a time (or a date) is chosen and confirmed. Every opening starts from the caller's value; nothing
// is written anywhere until `onConfirm`.
import { type KeyboardEvent, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { type DateTimeMode, WebDateTimeInput } from '../fields/WebDateTimeInput';
import { usePalette } from '../hooks/usePalette';
import { usePopoverAnchor } from '../hooks/usePopoverAnchor';
import { useIsDesktop, useModalPanelLayout } from '../page/layoutHooks';
import { QuarterHourList } from '../pickers/QuarterHourList';
import { AppModal } from './AppModal';
import { BottomSafeArea } from './BottomSafeArea';
import { ModalFooter } from './ModalFooter';
import { Scrim } from './Scrim';
import { SheetFeedbackButton } from './SheetFeedbackButton';
import { SheetLayer } from './SheetLayer';

/**
 * Shows one picker in either of two containers: a popover at the anchor when `usePopoverAnchor`
 * gives one, otherwise a sheet placed by `SheetLayer`. In both, `PickerContent` keeps a working
 * date that the input changes and that Done or Enter hands to `onConfirm`. The quarter-hour list
 * skips the working date and confirms its pick at once. Confirming and cancelling only call the
 * caller back; the modal goes when the caller sets `visible` to false.
 */
export interface TimePickerSheetProps {
  readonly visible: boolean;
  readonly value: Date;
  readonly mode: DateTimeMode;
  readonly onConfirm: (date: Date) => void;
  readonly onCancel: () => void;
  readonly maximumDate?: Date;
}

/**
 * The width is used for placing the popover, for its style and as the widest form of the sheet in
 * time mode, so these change together. The height goes only to the placement hook.
 */
const POPOVER_WIDTH = 300;
const POPOVER_HEIGHT = 440;
/** The feedback button with its margin. */
const FEEDBACK_ROOM = 44;
const DIMMED = 'rgba(0, 0, 0, 0.3)';
/**
 * Read out as the modal's label and not drawn. The `Record` type makes a new mode without a title
 * a compile error.
 */
const MODE_TITLES: Readonly<Record<DateTimeMode, string>> = {
  date: 'Select date',
  time: 'Select time',
  datetime: 'Select date and time',
};

export function TimePickerSheet(props: TimePickerSheetProps) {
  const { visible, mode, onCancel } = props;
  const isDesktop = useIsDesktop();
  const palette = usePalette();
  // Only the plain time picker is narrowed; with a date in it, the layout hook's own width
  // applies.
  const maxWidth = mode === 'time' ? POPOVER_WIDTH : undefined;
  const { panel } = useModalPanelLayout(maxWidth);
  // Called even while the sheet is hidden, because hooks must run in the same order at each
  // render; `visible` tells the hook which state it is in.
  const anchor = usePopoverAnchor(visible, POPOVER_WIDTH, POPOVER_HEIGHT);
  const surface = { backgroundColor: palette.surface };
  // Mounted at each opening, so that the working value starts from the caller's again.
  const content = visible ? <PickerContent {...props} isDesktop={isDesktop} /> : null;
  // The feedback button sits 44 above the popover but not beyond the window's top: an anchor at
  // 200 puts it at 156, one at 30 puts it at 0 and not at -14.
  return (
    <AppModal
      visible={visible}
      transparent
      animationType={isDesktop ? 'fade' : 'slide'}
      onRequestClose={onCancel}
      aria-label={MODE_TITLES[mode]}
    >
      {anchor ? (
        <>
          <Scrim color={DIMMED} onPress={onCancel} />
          <View
            style={[styles.aboveSheet, { left: anchor.left, top: Math.max(0, anchor.top - FEEDBACK_ROOM) }]}
          >
            <SheetFeedbackButton placement="above" />
          </View>
          <View style={[styles.popover, surface, anchor]}>{content}</View>
        </>
      ) : (
        <SheetLayer overlayColor={DIMMED} maxWidth={maxWidth} onDismiss={onCancel}>
          <View style={[styles.sheet, surface, panel]}>{content}</View>
        </SheetLayer>
      )}
    </AppModal>
  );
}

function PickerContent(props: TimePickerSheetProps & { readonly isDesktop: boolean }) {
  const { value, mode, maximumDate, onConfirm, onCancel, isDesktop } = props;
  // `useState` reads `value` only on mounting, so a new value from the caller while the sheet is
  // open doesn't overwrite what the person has chosen so far.
  const [working, setWorking] = useState(value);
  const confirm = () => onConfirm(working);
  // Hears keys that bubble up from the input. Keys other than Enter pass untouched, so typing and
  // moving between the input's parts still work.
  const confirmWithEnter = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'Enter') return;
    // Else the same key would go on to press what has the focus once the sheet has closed.
    event.preventDefault();
    confirm();
  };
  // The phone has its buttons above the input, the desktop below it. The key handler wraps the
  // input alone, so Enter on Cancel presses Cancel and doesn't confirm.
  return (
    <>
      {isDesktop ? null : <PhoneToolbar onCancel={onCancel} onDone={confirm} />}
      <View style={styles.input} onKeyDown={confirmWithEnter}>
        <WebDateTimeInput
          value={working}
          mode={mode}
          maximumDate={maximumDate}
          onChange={(_event, date) => setWorking(date)}
        />
      </View>
      {isDesktop && mode === 'time' ? <QuarterHourList value={working} onPick={onConfirm} /> : null}
      {isDesktop ? <ModalFooter onCancel={onCancel} onConfirm={confirm} confirmLabel="Done" /> : null}
      <BottomSafeArea />
    </>
  );
}

/**
 * Cancel needs no reset: the working date is dropped when the content unmounts.
 */
function PhoneToolbar({ onCancel, onDone }: { readonly onCancel: () => void; readonly onDone: () => void }) {
  const color = { color: usePalette().primaryTextStrong };
  return (
    <View style={styles.toolbar}>
      <Touchable accessibilityRole="button" accessibilityLabel="Cancel" onPress={onCancel}>
        <Text style={[typography.body, color]}>Cancel</Text>
      </Touchable>
      <Touchable accessibilityRole="button" accessibilityLabel="Done" onPress={onDone}>
        <Text style={[typography.body, styles.done, color]}>Done</Text>
      </Touchable>
    </View>
  );
}

/**
 * `aboveSheet` has the popover's width so that the feedback button, aligned to its end, lines up
 * with the popover's right edge.
 */
const styles = StyleSheet.create({
  aboveSheet: { position: 'absolute', width: POPOVER_WIDTH },
  popover: {
    position: 'absolute',
    width: POPOVER_WIDTH,
    borderRadius: 14,
    overflow: 'hidden',
    boxShadow: '0px 10px 20px rgba(0, 0, 0, 0.28)',
  },
  sheet: { borderTopLeftRadius: borderRadius.lg, borderTopRightRadius: borderRadius.lg, overflow: 'hidden' },
  toolbar: {
    flexDirection: 'row',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.md,
    paddingTop: spacing.md,
  },
  done: { fontWeight: '700' },
  input: { padding: spacing.md },
});
