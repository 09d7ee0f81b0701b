// The note where it isn't written: what was saved and signed, the document of a submitted session, or why there is nothing.
import { useCallback } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { readReplacedNotes } from '../../../queries/notes/replacedNotes';
import type { SignedSessionNoteSnapshot } from '../../../queries/notes/signedNoteSnapshots';
import { useServerNoteDocument } from '../../sessions/details/noteUpload/useServerNoteDocument';
import { SessionNoteDocumentView } from '../../signing/SessionNoteDocumentView';
import { AVAILABLE_AFTER_DATA_TEXT } from '../insights/SessionInsightsList';
import { SUBMITTED_TEXT } from '../model/decideNoteView';
import { useShownNote } from '../model/NoteContext';
import { NarrativeCard } from './NarrativeCard';
import { NoteCard } from './NoteCard';
import { NoteMessage } from './NoteMessage';
import { NO_NARRATIVE_TEXT, SnapshotCard } from './SnapshotCard';
import { useSignedSnapshot } from './useSignedSnapshot';

const UNFINISHED_TEXT = 'Session note has not been completed yet. Check back soon.';
const BEFORE_DAY_TEXT = 'Session notes cannot be completed until the day of the session.';

export interface SavedNoteProps {
  /**
   * Changes only the wording of an empty note that still waits for data.
   */
  readonly isOwner: boolean;
  /**
   * Added to the bottom padding, so the end of the note can be scrolled clear of the tab bar.
   */
  readonly tabBarHeight: number;
}

/**
 * Chooses between the document of a submitted session and the cards built on the device, or shows
 * both, and puts the replaced texts last in either case.
 */
export function SavedNote({ isOwner, tabBarHeight }: SavedNoteProps) {
  const { note, state } = useShownNote();
  const { sessionId, session } = note;
  const { mode } = state;
  const column = useReadableColumnStyle();
  const snapshot = useSignedSnapshot(sessionId, session.status);
  // An empty narrative in the state falls through to the session's as well, which is why this is
  // || and not ??.
  const text = state.narrativeText || (session.narrativeText ?? '');

  // A document is asked for only if the session is submitted, signatures are switched on and there
  // is a text or snapshot behind it. An empty mode qualifies through its snapshot alone: with text
  // but no snapshot it stays without a document.
  const hasDocument =
    session.status === 'submitted' &&
    (mode === 'readOnly' || (mode === 'empty' && snapshot !== null)) &&
    Boolean(text || snapshot) &&
    featureFlagService.isEnabled('enableSessionNoteSignatures');
  // Hooks must run on each render, so the condition goes in as an argument instead of standing
  // around the call.
  const document = useServerNoteDocument(sessionId, session.narrativeText, hasDocument);
  // The document stands alone when it has no message to show, or while it is syncing or held. With
  // any other message the device's own cards follow below it, so the note can still be read.
  const isDocumentAlone = !document.message || document.view === 'syncing' || document.view === 'held';

  const own =
    mode === 'empty' ? (
      <EmptyNote isOwner={isOwner} snapshot={snapshot} />
    ) : (
      <NoteCards text={text} snapshot={snapshot} />
    );
  // Both levels grow to the height of the scroll view, which lets a NoteMessage inside centre
  // itself. A short note therefore still fills the page.
  return (
    <ScrollView
      testID={hasDocument ? 'session-note-server-document' : undefined}
      style={CARD_AREA_STYLE}
      contentContainerStyle={{
        flexGrow: 1,
        paddingTop: spacing.sm,
        paddingBottom: tabBarHeight + spacing.lg,
      }}
    >
      <View style={[{ flexGrow: 1 }, column]}>
        {hasDocument ? (
          <SessionNoteDocumentView
            html={document.html}
            message={document.message}
            loadingTitle="Loading the session note…"
            onRetry={document.onRetry}
            documentTestID="session-note-tab-document"
          />
        ) : null}
        {hasDocument && isDocumentAlone ? null : own}
        <ReplacedNotes />
      </View>
    </ScrollView>
  );
}

interface NoteCardsProps {
  readonly text: string;
  readonly snapshot: SignedSessionNoteSnapshot | null;
}

function NoteCards({ text, snapshot }: NoteCardsProps) {
  const { note, state } = useShownNote();
  // In narrativeView a missing narrative gets a placeholder in its card; in other modes the text
  // stays empty and may lead to the message below.
  const shownText = text || (state.mode === 'narrativeView' ? NO_NARRATIVE_TEXT : '');
  // A message appears only if there is neither text nor snapshot; one of them is enough for a
  // card.
  if (!shownText && !snapshot) {
    const isSubmitted = note.session.status === 'submitted';
    return <NoteMessage icon="document-text-outline" text={isSubmitted ? SUBMITTED_TEXT : UNFINISHED_TEXT} />;
  }
  // A narrative equal to the signed text is left out, as the snapshot card stands for it. If they
  // differ by even a character both are shown, and the second is titled as the current one.
  // Without a snapshot the text is always compared with undefined and so is shown.
  return (
    <>
      {snapshot ? <SnapshotCard snapshot={snapshot} /> : null}
      {shownText && shownText !== snapshot?.narrativeText ? (
        <NarrativeCard
          title={snapshot ? 'Current Session Narrative' : 'Session Narrative'}
          text={shownText}
        />
      ) : null}
    </>
  );
}

/** What was written here for the session before another device's note took its place. */
function ReplacedNotes() {
  const { sessionId } = useShownNote().note;
  const palette = usePalette();
  // Keeps the same function until the session changes, so useLoaded isn't handed a new reader on
  // each render.
  const read = useCallback(() => readReplacedNotes(sessionId), [sessionId]);
  const { value } = useLoaded('SessionNoteTab', read);
  // Nothing is drawn until the texts are loaded. These cards only let the text be read and copied.
  return value?.map((text) => (
    <NoteCard key={text} title="What You Wrote on This Device">
      <Text selectable style={[typography.subhead, { color: palette.text }]}>
        {text}
      </Text>
    </NoteCard>
  ));
}

interface EmptyNoteProps extends Pick<NoteCardsProps, 'snapshot'>, Pick<SavedNoteProps, 'isOwner'> {}

/**
 * A signed snapshot goes before any message. Otherwise the template type decides whether the note
 * waits for data or for the day of the session.
 */
function EmptyNote({ isOwner, snapshot }: EmptyNoteProps) {
  const { note, state } = useShownNote();
  if (snapshot) return <SnapshotCard snapshot={snapshot} />;
  const { templateType } = state;
  const needsData = templateType === 'directTreatment' || templateType === 'noTemplate';
  const waitingText = isOwner ? AVAILABLE_AFTER_DATA_TEXT : UNFINISHED_TEXT;
  // Submitted outranks ownership. For a noTemplate session that isn't submitted, the owner reads
  // AVAILABLE_AFTER_DATA_TEXT and anyone else UNFINISHED_TEXT; once it is submitted both read
  // SUBMITTED_TEXT.
  const dataText = note.session.status === 'submitted' ? SUBMITTED_TEXT : waitingText;
  return <NoteMessage icon="document-text-outline" text={needsData ? dataText : BEFORE_DAY_TEXT} />;
}
