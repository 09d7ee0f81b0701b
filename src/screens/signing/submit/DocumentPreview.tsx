// The server's document of the note that is about to be submitted, or why it isn't there.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { Spinner } from '../../../components/display/Spinner';
import { WebViewFrame } from '../../../components/display/WebViewFrame';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';
import { DOCUMENT_HEIGHT_SCRIPT, reportedHeight } from '../documentHeight';
import type { DocumentMessage } from '../documentMessages';
import type { SigningDocumentState } from './signingDocumentState';
import type { SigningDocument } from './useSigningDocument';

/**
 * Shows one of several views in the same box: the document if there is html, a skeleton while it
 * loads, otherwise a status with an icon or spinner and perhaps a retry, or nothing without a
 * message. The state picks the view, icon and hint, while the message brings the words and decides
 * on the warning colours and the retry button. The document's own height comes back from a script
 * inside the web view and sets the height of the frame.
 */
export interface DocumentPreviewProps extends Omit<SigningDocument, 'hasChanged' | 'bringChanges'> {
  /** Null while the document is ready. */
  readonly message: DocumentMessage | null;
}

/**
 * In these states the box is announced as busy. The first two show a spinner, the last one the
 * skeleton.
 */
const BUSY_STATES: readonly SigningDocumentState[] = ['syncing', 'waitingOnEarlierUpload', 'loadingDocument'];
/**
 * Shared by the web view before its first report, the skeleton and the status, so that the box
 * keeps its height when one takes the place of another.
 */
const DEFAULT_HEIGHT = 220;
/**
 * The widths are also the React keys of the lines, so no value may occur twice.
 */
const SKELETON_LINES = ['62%', '94%', '88%', '91%', '70%', '85%', '48%'] as const;

/**
 * The order of the cases matters: html wins over a message, and empty html counts as none.
 */
export function DocumentPreview({ state, html, message, retry }: DocumentPreviewProps) {
  const { surface } = usePalette();
  return (
    <View
      role="group"
      accessibilityLabel="Session note export preview"
      aria-busy={BUSY_STATES.includes(state)}
      style={[styles.box, { backgroundColor: surface }]}
    >
      {html ? (
        <PreparedDocument html={html} />
      ) : message && state === 'loadingDocument' ? (
        <DocumentSkeleton title={message.title} />
      ) : message ? (
        <DocumentStatus state={state} message={message} retry={retry} />
      ) : null}
    </View>
  );
}

function PreparedDocument({ html }: { readonly html: string }) {
  // The frame doesn't scroll, so it has to be as high as its content or the end would be cut off.
  // A message that gives no height leaves the latest one in place. The height also outlives a
  // change of html, until the new document reports its own.
  const [height, setHeight] = useState(DEFAULT_HEIGHT);
  return (
    <WebViewFrame
      source={{ html }}
      scrollEnabled={false}
      injectedJavaScript={DOCUMENT_HEIGHT_SCRIPT}
      accessibilityLabel="Session note export preview document"
      testID="session-note-export-preview"
      onMessage={({ nativeEvent }) => setHeight((latest) => reportedHeight(nativeEvent.data) ?? latest)}
      style={{ height, backgroundColor: lightTheme.surface }}
    />
  );
}

function DocumentSkeleton({ title }: { readonly title: string }) {
  const { textSecondary, controlFill } = usePalette();
  return (
    <View testID="sign-and-submit-document-skeleton" style={styles.skeleton}>
      <Text accessibilityLiveRegion="polite" style={[typography.callout, { color: textSecondary }]}>
        {title}
      </Text>
      {SKELETON_LINES.map((width) => (
        <View key={width} aria-hidden style={[styles.line, { width, backgroundColor: controlFill }]} />
      ))}
    </View>
  );
}

interface DocumentStatusProps extends Pick<DocumentPreviewProps, 'state' | 'retry'> {
  readonly message: DocumentMessage;
}

function DocumentStatus({ state, message, retry }: DocumentStatusProps) {
  const palette = usePalette();
  // The state loadingDocument doesn't get here, since the skeleton takes it whenever there is a
  // message.
  const isSyncing = state === 'syncing' || state === 'waitingOnEarlierUpload';
  // For the icon alone: the spinner has its own colour, and title and body keep the normal text
  // colour even on the warning background.
  const color = message.warning ? palette.warningTextOnTint : palette.textSecondary;
  return (
    <View
      testID="sign-and-submit-document-status"
      style={[styles.status, message.warning && { backgroundColor: palette.warningBackgroundSoft }]}
    >
      {isSyncing ? (
        <Spinner size="small" color={palette.primary} />
      ) : (
        <Icon
          name={state === 'offline' ? 'cloud-offline-outline' : 'alert-circle-outline'}
          size={24}
          color={color}
        />
      )}
      <Text accessibilityLiveRegion="polite" style={[styles.title, { color: palette.text }]}>
        {message.title}
      </Text>
      {message.body ? <Text style={[styles.body, { color: palette.text }]}>{message.body}</Text> : null}
      {message.canRetry ? (
        <SmallButton
          label="Try again"
          accessibilityHint={
            state === 'syncFailed'
              ? 'Syncs your note and loads it from the server'
              : 'Loads the session note from the server'
          }
          onPress={retry}
        />
      ) : null}
    </View>
  );
}

/**
 * The skeleton has a fixed height and cuts off what doesn't fit, whereas the status may grow with
 * its text. A line's radius is half its height, 5 of 10, which rounds its ends fully.
 */
const styles = StyleSheet.create({
  box: { borderRadius: borderRadius.sm, overflow: 'hidden' },
  skeleton: { height: DEFAULT_HEIGHT, gap: spacing.smd, padding: spacing.md, overflow: 'hidden' },
  line: { height: 10, borderRadius: 5 },
  status: {
    // Larger text needs more.
    minHeight: DEFAULT_HEIGHT,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    padding: spacing.md,
  },
  title: { ...typography.headline, textAlign: 'center' },
  body: { ...typography.subhead, textAlign: 'center' },
});
