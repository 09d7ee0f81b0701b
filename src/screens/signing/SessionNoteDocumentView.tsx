// A session's note as the server renders it, in a box as high as the document: the page around it scrolls, not the document.
// Until there is one, the box shows what it waits for, or why there is none.
import { useState } from 'react';
import { StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { SmallButton } from '../../components/buttons/SmallButton';
import { WebViewFrame } from '../../components/display/WebViewFrame';
import { usePalette } from '../../components/hooks/usePalette';
import { borderRadius, lightTheme, spacing, typography } from '../../ground/theme/themeTokens';
import { DOCUMENT_HEIGHT_SCRIPT, reportedHeight } from './documentHeight';
import type { DocumentText } from './documentMessages';
import { NoteDocumentShimmer } from './NoteDocumentShimmer';

/**
 * Shows one of three things in a box: the document in a web view, a message with an optional
 * retry, or a shimmer while neither is there. The web view reports the document's height through
 * an injected script; that height is kept here, passed to the parent, and sets the height of the
 * box. Until the first report a second shimmer covers the web view.
 */
export interface SessionNoteDocumentViewProps {
  /** Prepared by `prepareNoteDocumentHtml`. */
  readonly html: string | null;
  /**
   * Shown only while `html` is null: a document that is there wins over a message.
   */
  readonly message: DocumentText | null;
  readonly loadingTitle: string;
  readonly documentTestID: string;
  /**
   * Without it the message has no button.
   */
  readonly onRetry?: () => void;
  /** A screen that shows the document again remembers its height. */
  readonly measuredHeight?: number | null;
  /**
   * Told of every readable height; a parent that stores it can hand it back as `measuredHeight` at
   * the next mount and so avoid a jump in size.
   */
  readonly onMeasured?: (height: number) => void;
}

const MIN_HEIGHT = 220;
const WINDOW_SHARE = 0.6;

export function SessionNoteDocumentView(props: SessionNoteDocumentViewProps) {
  const { html, message, documentTestID, loadingTitle } = props;
  const { surface } = usePalette();
  const { height: windowHeight } = useWindowDimensions();
  const [ownHeight, setOwnHeight] = useState<number | null>(null);
  // A window 800 high gives 480. One 300 high would give 180, so the minimum of 220 applies.
  const defaultHeight = Math.max(MIN_HEIGHT, Math.round(WINDOW_SHARE * windowHeight));
  // The parent's remembered height comes first, then the one measured here, then the default. A
  // parent that passes `measuredHeight` must therefore update it in `onMeasured`, or later reports
  // change nothing.
  const documentHeight = props.measuredHeight ?? ownHeight ?? defaultHeight;
  // The shimmer gets the same height as a document not yet measured, so the box doesn't jump when
  // the document arrives.
  const messageHeight = message ? MIN_HEIGHT : defaultHeight;

  // Kept here as well as reported, so the box also fits its document under a parent that remembers
  // nothing.
  const remember = (height: number) => {
    setOwnHeight(height);
    props.onMeasured?.(height);
  };
  return (
    <View
      testID={`${documentTestID}-box`}
      role="group"
      accessibilityLabel="Session note"
      aria-busy={!html && !message}
      style={[
        styles.box,
        {
          height: html ? documentHeight : messageHeight,
          backgroundColor: html ? lightTheme.surface : surface,
        },
      ]}
    >
      {html ? (
        <NoteDocument {...props} html={html} onHeight={remember} />
      ) : message ? (
        <DocumentMessageText message={message} onRetry={props.onRetry} />
      ) : (
        <NoteDocumentShimmer title={loadingTitle} testID={`${documentTestID}-loading`} />
      )}
    </View>
  );
}

/**
 * `html` is narrowed to a string here: the box mounts this component only when there is a
 * document.
 */
interface NoteDocumentProps extends Pick<SessionNoteDocumentViewProps, 'documentTestID' | 'loadingTitle'> {
  readonly html: string;
  readonly onHeight: (height: number) => void;
}

function NoteDocument({ html, documentTestID, loadingTitle, onHeight }: NoteDocumentProps) {
  const { surface } = usePalette();
  // Belongs to this mount, so a document that went away and came back is covered again until it
  // reports.
  const [isPainted, setIsPainted] = useState(false);
  return (
    <>
      <WebViewFrame
        source={{ html }}
        scrollEnabled={false}
        injectedJavaScript={DOCUMENT_HEIGHT_SCRIPT}
        accessibilityLabel="Session note document"
        testID={documentTestID}
        onMessage={({ nativeEvent }) => {
          // Any message lifts the cover, even one without a readable height. Otherwise such a
          // document would stay hidden; this way it shows at the height the box already has.
          setIsPainted(true);
          const height = reportedHeight(nativeEvent.data);
          if (height !== null) onHeight(height);
        }}
        style={styles.filling}
      />
      {isPainted ? null : (
        <View style={[StyleSheet.absoluteFill, { backgroundColor: surface }]}>
          <NoteDocumentShimmer title={loadingTitle} testID={`${documentTestID}-painting`} />
        </View>
      )}
    </>
  );
}

/**
 * The body and the retry are both optional; the title is what gets announced to screen readers.
 */
interface DocumentMessageTextProps {
  readonly message: DocumentText;
  readonly onRetry?: () => void;
}

function DocumentMessageText({ message, onRetry }: DocumentMessageTextProps) {
  const { text, textSecondary } = usePalette();
  return (
    <View style={styles.message}>
      <Text accessibilityLiveRegion="polite" style={[styles.title, { color: text }]}>
        {message.title}
      </Text>
      {message.body ? <Text style={[styles.body, { color: textSecondary }]}>{message.body}</Text> : null}
      {onRetry ? (
        <SmallButton
          label="Try again"
          accessibilityHint="Loads the session note from the server"
          onPress={onRetry}
          style={styles.retry}
        />
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    borderRadius: borderRadius.sm,
    overflow: 'hidden',
  },
  filling: { flex: 1 },
  message: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.sm, padding: spacing.lg },
  title: { ...typography.headline, textAlign: 'center' },
  body: { ...typography.subhead, textAlign: 'center' },
  retry: { marginTop: spacing.sm },
});
