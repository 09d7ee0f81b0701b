/*
 * Gives a button for each toast, alert and sheet, so that they can be opened one by one. Toasts go
 * through the toast context and alerts through Alert.alert, while each sheet is wrapped in an
 * Opener that holds whether it is open. Opener passes that flag and a close function to its
 * children, and the sheet calls close from its own buttons. SavingOverlay needs no opening and is
 * drawn straight over a small form.
 */
import { type ReactNode, useState } from 'react';
import { Alert, StyleSheet, Text, View } from 'react-native';
import { typography } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { Button } from '../buttons/Button';
import { SavingOverlay } from '../display/SavingOverlay';
import { usePalette } from '../hooks/usePalette';
import { BottomSheet } from '../modals/BottomSheet';
import { DatePickerModal } from '../modals/DatePickerModal';
import { HelpAnswer } from '../modals/HelpAnswer';
import { HelpNowBox } from '../modals/HelpNowBox';
import { ModalFooter } from '../modals/ModalFooter';
import { ModalHeader } from '../modals/ModalHeader';
import { PickerSheet } from '../modals/PickerSheet';
import { type ToastRequest, useToast } from '../toasts/toastContext';
import { GallerySection, Sample } from './GallerySection';
import { nothing } from './samples';

/**
 * The variant is both the key and the label of the button made from a request, so each variant may
 * occur just once.
 */
const TOASTS: readonly ToastRequest[] = [
  { message: 'Observation saved', variant: 'success' },
  { message: 'Creating the report…', variant: 'loading' },
  {
    message: 'Location was not captured at session end',
    variant: 'warning',
    action: { label: 'Retry', onPress: nothing },
  },
  { message: 'The report could not be created', variant: 'error' },
];

/**
 * The parts become one string with an empty line between neighbours, the bullets included, so
 * HelpAnswer has to find paragraphs and list items in plain text.
 */
const HELP_ANSWER = [
  'A target shows here when all of these hold.',
  '• it is active: its phase is baseline or active',
  '• it is configured: a form of measure is set',
  'Ask your BCBA about anything else.',
].join('\n\n');

/**
 * showToast receives the whole request, so a new entry in TOASTS brings its own button with no
 * change here.
 */
export function OverlaySection() {
  const { showToast } = useToast();
  return (
    <GallerySection title="Alerts, toasts, sheets">
      <Sample name="Toasts">
        {TOASTS.map((toast) => (
          <GalleryButton
            key={toast.variant}
            label={`Toast: ${toast.variant}`}
            onPress={() => showToast(toast)}
          />
        ))}
      </Sample>
      <Sample name="Alerts, shown one at a time">
        <GalleryButton
          label="Alert: notice"
          onPress={() => Alert.alert('Saved', 'Your changes are on this device.')}
        />
        <GalleryButton label="Alert: question" onPress={askToDiscard} />
        <GalleryButton label="Alert: choices" onPress={askForChoice} />
      </Sample>
      <Sample name="Sheets and panels">
        <SheetSample />
        <PanelSample />
        <DateSample />
      </Sample>
      <Sample name="SavingOverlay" width={160}>
        <SavingSample />
      </Sample>
    </GallerySection>
  );
}

/**
 * Reads the colour scheme itself and hands it to Button, which spares every caller in the page and
 * in the sheets from passing it.
 */
function GalleryButton({ label, onPress }: { readonly label: string; readonly onPress: () => void }) {
  return <Button label={label} scheme={useAppColorScheme()} onPress={onPress} />;
}

/**
 * Neither choice has a handler, so both just dismiss the alert. It stands at module level because
 * the page and the panel of PanelSample both open it.
 */
function askToDiscard(): void {
  Alert.alert('Discard Changes?', 'Your edits have not been saved.', [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Discard', style: 'destructive' },
  ]);
}

/**
 * Three choices instead of two, with a plain, a destructive and a cancel style, so the dialog has
 * to lay out a longer row of buttons. None of them has a handler.
 */
function askForChoice(): void {
  Alert.alert('End the session now?', 'It was planned until 11:30 AM.', [
    { text: 'Keep planned end' },
    { text: 'Discard the session', style: 'destructive' },
    { text: 'Cancel', style: 'cancel' },
  ]);
}

interface OpenerProps {
  readonly label: string;
  /**
   * Called on every render, also while closed, and then with visible false. The sheet is thus told
   * to hide and is not removed by Opener.
   */
  readonly children: (visible: boolean, close: () => void) => ReactNode;
}

/**
 * Holds the open flag for one sheet. Pressing the button sets it, and the close function given to
 * the children clears it; each Opener has its own flag, so sheets open independently.
 */
function Opener({ label, children }: OpenerProps) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <GalleryButton label={label} onPress={() => setIsOpen(true)} />
      {children(isOpen, () => setIsOpen(false))}
    </>
  );
}

/**
 * The sheet is given the palette as a prop, and so are the two help components inside it. All
 * three therefore follow the same colours when the app's scheme changes.
 */
function SheetSample() {
  const palette = usePalette();
  return (
    <Opener label="BottomSheet">
      {(visible, close) => (
        <BottomSheet
          visible={visible}
          title="Common questions"
          closeLabel="Done"
          onClose={close}
          theme={palette}
        >
          <Text
            accessibilityRole="header"
            aria-level={2}
            style={[typography.headline, { color: palette.text }]}
          >
            Why are some targets missing?
          </Text>
          <HelpNowBox
            testID="now"
            theme={palette}
            now={{
              title: 'Right now',
              rows: [{ count: 3, label: 'targets are on hold' }],
              note: 'Updated just now',
            }}
          />
          <HelpAnswer testID="help" theme={palette} answer={HELP_ANSWER} />
        </BottomSheet>
      )}
    </Opener>
  );
}

/**
 * The button inside the panel raises an alert while the panel is open, which shows whether the
 * dialog lands on top. Cancel, Save and the header's close all do the same thing here: they close
 * the panel.
 */
function PanelSample() {
  const palette = usePalette();
  return (
    <Opener label="PickerSheet">
      {(visible, close) => (
        <PickerSheet visible={visible} onRequestClose={close}>
          <ModalHeader title="Location" onClose={close} />
          <View style={[styles.panelBody, { backgroundColor: palette.background }]}>
            <Text style={[typography.body, { color: palette.text }]}>Content of the panel</Text>
            <GalleryButton label="Alert over the panel" onPress={askToDiscard} />
          </View>
          <ModalFooter onCancel={close} onConfirm={close} confirmLabel="Save" />
        </PickerSheet>
      )}
    </Opener>
  );
}

/**
 * The date lives outside the Opener, so it survives closing, and the modal opens again with the
 * day last confirmed. It starts as null, the case of no date chosen yet.
 */
function DateSample() {
  const [date, setDate] = useState<Date | null>(null);
  return (
    <Opener label="DatePickerModal">
      {(visible, close) => (
        <DatePickerModal
          visible={visible}
          value={date}
          notification="The service and times will be reset if the date is changed."
          onCancel={close}
          onConfirm={(day) => {
            // Only confirming stores the day; onCancel is close alone, so a cancelled change
            // leaves the earlier date.
            setDate(day);
            // The modal does not close itself on confirm as far as its caller is concerned:
            // visible comes from the Opener, so without this call the flag would stay true.
            close();
          }}
        />
      )}
    </Opener>
  );
}

/**
 * The overlay is visible from the start and has no state to end it. The box of fixed height gives
 * it a small form to lie over.
 */
function SavingSample() {
  const palette = usePalette();
  return (
    <View style={[styles.saving, { backgroundColor: palette.surface }]}>
      <Text style={[typography.body, { color: palette.text }]}>A form under its cover</Text>
      <SavingOverlay visible theme={palette} label="Saving" />
    </View>
  );
}

const styles = StyleSheet.create({
  panelBody: { flex: 1, padding: 24, gap: 16, alignItems: 'flex-start' },
  saving: { height: 120, padding: 12 },
});
