// The session note tab of the session details screen: shows the note of one session, and lets it be written, reviewed and
// saved. Every session has a note model of its own, which all tabs that show the session share.
import { type RefObject, useEffect, useId, useLayoutEffect, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../components/display/Spinner';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import { useFeatureFlagRevision } from '../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../components/hooks/usePalette';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { NoteForm } from './form/NoteForm';
import { NoteContext, useShownNote } from './model/NoteContext';
import { useNoteModel } from './model/useNoteModel';
import { useShownNoteValue } from './model/useShownNoteValue';
import { NarrativeModal } from './review/NarrativeModal';
import { openEdit, openReview } from './review/openSheet';
import type { SessionNoteTabProps } from './SessionNoteTabProps';
import { NoteMessage } from './saved/NoteMessage';
import { SavedNote } from './saved/SavedNote';

/**
 * The assignment id is the key, so moving to another session unmounts SessionNote and mounts a new
 * one, with fresh hook state and a fresh tab id. The ref sits above the key and survives the
 * switch: work begun for session A can read from it that B is shown by now.
 */
export function SessionNoteTab(props: SessionNoteTabProps) {
  const { encounterAssignmentId } = props;
  const shownId = useRef(encounterAssignmentId);
  // A layout effect puts the new id in place before the passive effects of the new SessionNote and
  // the passive cleanups of the old one run. A plain effect here would run after those of its
  // children.
  useLayoutEffect(() => {
    shownId.current = encounterAssignmentId;
  }, [encounterAssignmentId]);
  return <SessionNote key={encounterAssignmentId} {...props} shownId={shownId} />;
}

function SessionNote({ shownId, ...props }: SessionNoteTabProps & { readonly shownId: RefObject<string> }) {
  useFeatureFlagRevision();
  const tabId = useId();
  const note = useNoteModel(props, { tabId, shownId });
  const shown = useShownNoteValue(note, props.session, tabId);
  const { isLoading, mode } = shown.state;
  const review = useEventCallback(() => void openReview(shown));
  const edit = useEventCallback(() => void openEdit(shown));
  // Loading counts as the form whatever the mode is, so isForm can turn from true to false once a
  // saved note has been read.
  useNoteReports(props, {
    isForm: isLoading || mode === 'noteForm',
    isNarrative: mode === 'narrativeView',
    edit,
  });
  return (
    <NoteContext.Provider value={shown}>
      <NoteView {...props} onReview={review} />
      <NarrativeModal onSaved={() => props.onNarrativeSaved?.()} />
    </NoteContext.Provider>
  );
}

function NoteView(props: SessionNoteTabProps & { readonly onReview: () => void }) {
  const { isOwner = true, tabBarHeight = 0, onReview, onReviewActionChange } = props;
  const { isLoading, mode } = useShownNote().state;
  // Loading is checked first, so the mode has no say until it has ended.
  if (isLoading) return <LoadingNote />;
  if (mode === 'canceled')
    return <NoteMessage icon="close-circle-outline" text="This session was canceled" />;
  // Takes in whatever mode is left, 'narrativeView' among them.
  if (mode !== 'noteForm') return <SavedNote isOwner={isOwner} tabBarHeight={tabBarHeight} />;
  return (
    <NoteForm tabBarHeight={tabBarHeight} onReview={onReview} onReviewActionChange={onReviewActionChange} />
  );
}

function LoadingNote() {
  const palette = usePalette();
  return (
    <View style={styles.loading}>
      <Spinner size="large" color={palette.primary} />
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>Loading session note…</Text>
    </View>
  );
}

interface NoteReport {
  readonly isForm: boolean;
  readonly isNarrative: boolean;
  readonly edit: () => void;
}

/** Tells the screen around the tab what it shows. */
function useNoteReports(props: SessionNoteTabProps, { isForm, isNarrative, edit }: NoteReport): void {
  // The effects below depend on these wrappers and not on the props, which the screen may leave
  // out.
  const reportForm = useEventCallback((isActive: boolean) => props.onNoteFormActiveChange?.(isActive));
  const reportNarrative = useEventCallback((isShown: boolean) => props.onNarrativeViewChange?.(isShown));
  const { editNarrativeRef } = props;

  useEffect(() => reportForm(isForm), [reportForm, isForm]);
  // Runs on unmount and puts the screen back to the form state. On a switch from A to B, React
  // runs this cleanup of A before the effects of B, so what B reports is what stays.
  useEffect(() => () => reportForm(true), [reportForm]);
  useEffect(() => reportNarrative(isNarrative), [reportNarrative, isNarrative]);
  // The screen finds an action in its ref just while the narrative is shown. When `edit` changes,
  // the cleanup empties the ref and the effect fills it again.
  useEffect(() => {
    if (!editNarrativeRef || !isNarrative) return undefined;
    editNarrativeRef.current = edit;
    return () => {
      editNarrativeRef.current = null;
    };
  }, [editNarrativeRef, isNarrative, edit]);
}

const styles = StyleSheet.create({
  loading: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md, padding: spacing.xl },
});
