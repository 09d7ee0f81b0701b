// The note where it isn't written: what was saved and signed, the document of a submitted session, or why there is nothing.
import { ScrollView, View } from 'react-native';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { CARD_AREA_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing } from '../../../ground/theme/themeTokens';
import type { SignedSessionNoteSnapshot } from '../../../queries/notes/signedNoteSnapshots';
import { useServerNoteDocument } from '../../sessions/details/noteUpload/useServerNoteDocument';
import { SessionNoteDocumentView } from '../../signing/SessionNoteDocumentView';
import { AVAILABLE_AFTER_DATA_TEXT } from '../insights/SessionInsightsList';
import { SUBMITTED_TEXT } from '../model/decideNoteView';
import { useShownNote } from '../model/NoteContext';
import { NarrativeCard } from './NarrativeCard';
import { NoteMessage } from './NoteMessage';
import { ReplacedNoteCard } from './ReplacedNoteCard';
import { NO_NARRATIVE_TEXT, SnapshotCard } from './SnapshotCard';
import { useReplacedNotes } from './useReplacedNotes';
import { useSignedSnapshot } from './useSignedSnapshot';

const UNFINISHED_TEXT = 'Session note has not been completed yet. Check back soon.';
const BEFORE_DAY_TEXT = 'Session notes cannot be completed until the day of the session.';

export interface SavedNoteProps {
  readonly isOwner: boolean;
  readonly tabBarHeight: number;
}

export function SavedNote({ isOwner, tabBarHeight }: SavedNoteProps) {
  const { note, state } = useShownNote();
  const { sessionId, session } = note;
  const { mode } = state;
  const column = useReadableColumnStyle();
  const snapshot = useSignedSnapshot(sessionId, session.status);
  const replaced = useReplacedNotes(sessionId, state.sheet !== null);
  const text = state.narrativeText || (session.narrativeText ?? '');

  const hasDocument =
    session.status === 'submitted' &&
    (mode === 'readOnly' || (mode === 'empty' && snapshot !== null)) &&
    Boolean(text || snapshot) &&
    featureFlagService.isEnabled('enableSessionNoteSignatures');
  const document = useServerNoteDocument(sessionId, session.narrativeText, hasDocument);
  const isDocumentAlone = !document.message || document.view === 'syncing' || document.view === 'held';

  const own =
    mode === 'empty' ? (
      <EmptyNote isOwner={isOwner} snapshot={snapshot} />
    ) : (
      <NoteCards text={text} snapshot={snapshot} />
    );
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
        {replaced.notes.map((note) => (
          <ReplacedNoteCard key={note.id} replaced={note} onRemoved={replaced.read} />
        ))}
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
  const shownText = text || (state.mode === 'narrativeView' ? NO_NARRATIVE_TEXT : '');
  if (!shownText && !snapshot) {
    const isSubmitted = note.session.status === 'submitted';
    return <NoteMessage icon="document-text-outline" text={isSubmitted ? SUBMITTED_TEXT : UNFINISHED_TEXT} />;
  }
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

interface EmptyNoteProps extends Pick<NoteCardsProps, 'snapshot'>, Pick<SavedNoteProps, 'isOwner'> {}

function EmptyNote({ isOwner, snapshot }: EmptyNoteProps) {
  const { note, state } = useShownNote();
  if (snapshot) return <SnapshotCard snapshot={snapshot} />;
  const { templateType } = state;
  const needsData = templateType === 'directTreatment' || templateType === 'noTemplate';
  const waitingText = isOwner ? AVAILABLE_AFTER_DATA_TEXT : UNFINISHED_TEXT;
  const dataText = note.session.status === 'submitted' ? SUBMITTED_TEXT : waitingText;
  return <NoteMessage icon="document-text-outline" text={needsData ? dataText : BEFORE_DAY_TEXT} />;
}
