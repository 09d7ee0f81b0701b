// "Share Feedback": what kind of feedback, the user's words, a picture of the screen taken as the sheet opens, and files.
import { useEffect, useRef, useState } from 'react';
import { Alert, StyleSheet, Text, type TextInput, View } from 'react-native';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { CaretTrackedTextInput } from '../../../components/fields/CaretTrackedTextInput';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { RequiredMark } from '../../../components/fields/RequiredMark';
import { usePalette } from '../../../components/hooks/usePalette';
import {
  forgetFocusForSheet,
  noteSheetFocus,
  rememberFocusForSheet,
} from '../../../components/page/focusHandoff';
import { useModalPanelLayout } from '../../../components/page/layoutHooks';
import { logger } from '../../../ground/logger/logger';
import { SHEET_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { supportSessionId } from '../../../services/accounts/records/supportSession';
import { useDownloadedUpdateVersion } from '../../../services/desktopUpdate/useDesktopUpdate';
import { FeedbackAttachments } from './FeedbackAttachments';
import { FeedbackNotice } from './FeedbackNotice';
import { ScreenshotPreview } from './FeedbackScreenshot';
import { FeedbackSheetHeader } from './FeedbackSheetHeader';
import { type FeedbackDraftApi, useFeedbackDraft } from './feedbackDraft';
import { canSendFeedback, feedbackReporter, sendFeedbackReport } from './feedbackReport';
import { FEEDBACK_TYPES } from './feedbackTypes';
import { type FeedbackUpdateNotice, feedbackUpdateNotice, useAvailableUpdate } from './feedbackUpdateNotice';
import { useScreenshotCapture } from './useScreenshotCapture';

export interface FeedbackSheetProps {
  readonly onClose: () => void;
  /** The modal around the sheet has finished opening. */
  readonly hostPresented?: boolean;
}

/**
 * Shares its name with the logger of feedbackReport, so the entries about one submission stand
 * together.
 */
const log = logger.child('FeedbackSheetPanel');

/**
 * Lays out the sheet around a draft that it does not own: the header, the text field and the
 * attachments change the draft through its context, and a change comes back as a new render.
 * Leaving out hostPresented counts as opened, so the field is then focused as soon as the capture
 * is over.
 */
export function FeedbackSheet({ onClose, hostPresented = true }: FeedbackSheetProps) {
  const draft = useFeedbackDraft();
  const palette = usePalette();
  const layout = useModalPanelLayout();
  // While this is true the overlay has opacity 0, which keeps the sheet out of its own picture but
  // leaves it mounted and laid out. Sending is disabled for as long, so that a report can't leave
  // before the capture has ended.
  const isCapturing = useScreenshotCapture(draft);
  // One notice serves twice: it is shown in the sheet and handed to the report, so both speak of
  // the same update.
  const notice = feedbackUpdateNotice(useAvailableUpdate(), useDownloadedUpdateVersion());
  const { isSending, send } = useSending(draft, notice, onClose);
  // Focus waits for both the modal and the capture, so the description does not take it while the
  // sheet is still invisible.
  const field = useSheetFocus(hostPresented && !isCapturing);
  // Undefined until a type is chosen; the field then falls back to the general placeholder.
  const type = FEEDBACK_TYPES.find(({ value }) => value === draft.feedbackType);
  return (
    <KeyboardAvoidingContainer style={styles.fill}>
      <View
        testID="feedback-sheet-overlay"
        style={[styles.overlay, layout.backdrop, isCapturing && styles.transparent]}
      >
        <View
          testID="feedback-sheet"
          style={[styles.sheet, { backgroundColor: palette.surface }, layout.panel]}
        >
          <FeedbackSheetHeader
            selected={draft.feedbackType}
            onSelect={(feedbackType) => draft.change({ feedbackType })}
            onClose={onClose}
          />
          <CaretFollowingScrollView
            ancestorAvoidsKeyboard
            style={SHEET_AREA_STYLE}
            contentContainerStyle={styles.body}
          >
            <ScreenshotPreview screenshot={draft.screenshot} isSupportSession={supportSessionId() !== null} />
            {notice ? (
              <FeedbackNotice
                testID="feedback-update-notice"
                icon="arrow-up-circle-outline"
                iconColor={palette.primary}
                label={notice.label}
                hint={notice.hint}
              />
            ) : null}
            <Reporter />
            <FeedbackAttachments draft={draft} />
            <View accessible accessibilityLabel="Your feedback, required" style={styles.label}>
              <Text style={[typography.callout, { color: palette.text }]}>Your feedback </Text>
              <RequiredMark />
            </View>
            <CaretTrackedTextInput
              ref={field}
              multiline
              numberOfLines={5}
              value={draft.description}
              onChangeText={(description) => draft.change({ description })}
              onFocus={noteSheetFocus}
              accessibilityLabel="Feedback description"
              placeholder={
                type?.placeholder ?? 'Describe the problem or suggestion. The dev team will review it.'
              }
              placeholderTextColor={palette.textTertiaryStrong}
              style={[
                styles.description,
                { color: palette.text, borderColor: palette.border, backgroundColor: palette.surface },
              ]}
            />
          </CaretFollowingScrollView>
          <View style={styles.footer}>
            <PrimaryActionButton
              label="Send Feedback"
              accessibilityLabel="Send feedback"
              loading={isSending}
              disabled={isCapturing}
              onPress={send}
            />
          </View>
        </View>
      </View>
    </KeyboardAvoidingContainer>
  );
}

/**
 * Asks the same function that the report asks, so the name shown here is worked out just as the
 * one that is sent. Without an email the name stands alone, with no empty brackets.
 */
function Reporter() {
  const palette = usePalette();
  const { name, email } = feedbackReporter();
  return (
    <View>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>Submitting as</Text>
      <Text style={[typography.subhead, { color: palette.text }]}>{email ? `${name} (${email})` : name}</Text>
    </View>
  );
}

/**
 * Checks the draft, sends it and tells the user how it went. The checks run in a fixed order and
 * stop at the first that fails, before anything is marked as sending, so the sheet stays open with
 * its draft untouched.
 */
function useSending(draft: FeedbackDraftApi, notice: FeedbackUpdateNotice | null, onClose: () => void) {
  const [isSending, setIsSending] = useState(false);
  const send = async () => {
    // Looked up at the moment of the press, in the draft of the latest render, because the report
    // needs the whole type with its title and not just the value.
    const type = FEEDBACK_TYPES.find(({ value }) => value === draft.feedbackType);
    if (!type) {
      Alert.alert('Choose a feedback type', "Tell us whether something isn't working or you have an idea.");
      return;
    }
    // Trimming is for this check alone: three spaces count as empty, but a text that passes is
    // sent with its spaces as typed.
    if (draft.description.trim() === '') {
      Alert.alert('Feedback required', 'Please enter your feedback before submitting.');
      return;
    }
    if (!canSendFeedback()) {
      Alert.alert(
        'Feedback not sent',
        'This installation has no address for feedback. Please tell your administrator instead: your text is still here.',
      );
      return;
    }
    setIsSending(true);
    try {
      // A file that could not go along does not make this fail. Its name comes back in the list
      // and is added to the thanks, while a rejection means that the report as a whole went wrong.
      const missing = await sendFeedbackReport(draft, type, notice);
      // The sheet closes before the thanks appear, and on this path alone. After an error it stays
      // open, so the user can press the button again without retyping.
      onClose();
      Alert.alert(
        'Thanks!',
        missing.length > 0
          ? `Your feedback has been submitted, but these files could not be attached: ${missing.join(', ')}.`
          : 'Your feedback has been submitted.',
      );
    } catch (error) {
      log.warn('Feedback report submission failed', error);
      Alert.alert('Error', 'Failed to send feedback. Please try again.');
    } finally {
      // Runs after success and failure alike; without it the button would go on showing its
      // loading state after a failed attempt.
      setIsSending(false);
    }
  };
  // Gives the button a handler that returns nothing. The promise can be dropped because a failure
  // to send is caught and reported inside.
  return { isSending, send: () => void send() };
}

/** The field under the sheet gives its focus up for the description, and gets it back afterwards. */
function useSheetFocus(isReady: boolean) {
  const field = useRef<TextInput>(null);
  // Must stay above the effect that focuses the field. Effects of one component run in the order
  // they are written, so the earlier focus is noted before the description takes it, even when the
  // sheet is ready on its first render. The empty list ties the pair to mounting and unmounting.
  useEffect(() => {
    rememberFocusForSheet();
    return forgetFocusForSheet;
  }, []);
  // Runs again when readiness changes, so a sheet that mounts during the capture gets its focus
  // once the capture ends.
  useEffect(() => {
    if (isReady) field.current?.focus();
  }, [isReady]);
  return field;
}

/**
 * The sheet rests on the bottom edge and takes at most 90% of the overlay, 720 of 800 for example,
 * unless layout.panel, which comes later in the style list, says otherwise. Hidden overflow lets
 * the rounded corners clip the content.
 */
const styles = StyleSheet.create({
  fill: { flex: 1 },
  overlay: { flex: 1, justifyContent: 'flex-end', backgroundColor: 'rgba(0,0,0,0.5)' },
  transparent: { opacity: 0 },
  sheet: {
    width: '100%',
    maxHeight: '90%',
    overflow: 'hidden',
    borderTopLeftRadius: borderRadius.md,
    borderTopRightRadius: borderRadius.md,
  },
  body: { gap: spacing.md, paddingHorizontal: spacing.md, paddingBottom: spacing.md },
  label: { flexDirection: 'row' },
  description: {
    ...typography.body,
    minHeight: 120,
    padding: spacing.smd,
    borderWidth: 1,
    borderRadius: borderRadius.smd,
    textAlignVertical: 'top',
  },
  footer: { padding: spacing.md },
});
