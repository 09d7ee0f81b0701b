// Under the observation tab: the comment as it is typed, or as it was saved.
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { useFocusHandoffCommit } from '../../../components/page/focusHandoff';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { CommentInput } from './CommentInput';
import { NarrativeSwitchRow } from './NarrativeSwitchRow';
import { useFocusWithin } from './useFocusWithin';
import type { SavedCommentEditor, TargetComment } from './useTargetComment';

/**
 * Handed on whole to whichever of the two forms is drawn.
 */
export interface TargetCommentFooterProps {
  readonly comment: TargetComment;
  /**
   * Decides whether the switch is drawn at all. Whether it is on is kept in the store.
   */
  readonly canIncludeInNarrative: boolean;
}

export function TargetCommentFooter(props: TargetCommentFooterProps) {
  const { form } = props.comment;
  // The hook must run before the early return below, because React needs the same hooks in each
  // render, also while `form` is null.
  const paddingBottom = spacing.md + useSafeAreaInsets().bottom;
  if (form === null) return null;
  const isComposer = form === 'composer';
  return (
    <View
      testID={isComposer ? 'target-comment-footer' : 'target-comment-footer-readonly'}
      style={[styles.footer, { paddingBottom }]}
    >
      {isComposer ? <Composer {...props} /> : <SavedComment {...props} />}
    </View>
  );
}

/**
 * Holds no text of its own: typing goes straight to the store, and the draft comes back through
 * `comment`. The text therefore outlives this component.
 */
function Composer({ comment, canIncludeInNarrative }: TargetCommentFooterProps) {
  const { isWithin, focusProps } = useFocusWithin();
  // The switch sits inside the observed view, so moving the focus from the field to it keeps
  // `isWithin` true and the row doesn't vanish under the press. A draft of spaces alone counts as
  // empty: once the focus has left, the switch goes.
  const isBeingWritten = isWithin || comment.draft.trim() !== '';
  return (
    <View {...focusProps} style={styles.parts}>
      <CommentInput
        folds
        testID="target-comment-composer"
        value={comment.draft}
        onChangeText={useDataCollectionStore.getState().setCurrentNoteDraft}
        onSave={() => {
          // The field may ask for a save when nothing differs from the stored text; this check
          // spares a needless write and its toast. The promise can be dropped, as `save` catches
          // errors and alerts the user itself.
          if (comment.isUnsaved) void comment.save();
        }}
        isUnsaved={comment.isUnsaved}
        isSaving={comment.isSaving}
        isLoading={comment.isLoading}
      />
      {canIncludeInNarrative && isBeingWritten ? <NarrativeSwitchRow /> : null}
    </View>
  );
}

/**
 * Shows the stored text until the editor is open. The pencil depends on `isOffered`, which is
 * false while an edit exists, so it is gone as long as the field is there.
 */
function SavedComment({ comment, canIncludeInNarrative }: TargetCommentFooterProps) {
  const palette = usePalette();
  const { savedText, editor } = comment;
  return (
    <>
      <View style={styles.header}>
        <Text accessibilityRole="header" style={[typography.callout, { color: palette.text }]}>
          Target comment
        </Text>
        {editor.isOffered ? (
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Edit target comment"
            hitSlop={8}
            onPress={editor.open}
          >
            <Icon name="pencil" size={14} color={palette.primaryTextStrong} />
          </Touchable>
        ) : null}
      </View>
      {editor.isOpen ? (
        <Editor editor={editor} canIncludeInNarrative={canIncludeInNarrative} />
      ) : (
        <Text selectable style={[typography.subhead, { color: palette.textSecondary }]}>
          {savedText}
        </Text>
      )}
    </>
  );
}

interface EditorProps extends Pick<TargetCommentFooterProps, 'canIncludeInNarrative'> {
  readonly editor: SavedCommentEditor;
}

/** Saving closes it: the switch can be used before. */
function Editor({ editor, canIncludeInNarrative }: EditorProps) {
  // Without a change this just closes the editor; with one it saves first, and the editor stays
  // open if the save fails.
  const commit = () => void editor.commit();
  // The commit hangs on the focus leaving the whole view, and the field's own save on blur is
  // turned off. Otherwise going from the field to the switch would commit and close the editor,
  // which takes the switch away before it can be used.
  const { focusProps } = useFocusWithin(useFocusHandoffCommit(commit));
  return (
    <View {...focusProps} style={styles.parts}>
      <CommentInput
        autoFocus
        testID="target-comment-composer-post-session"
        value={editor.draft}
        onChangeText={editor.type}
        onSave={commit}
        savesOnBlur={false}
        isUnsaved={editor.isUnsaved}
        isSaving={editor.isSaving}
      />
      {canIncludeInNarrative ? <NarrativeSwitchRow /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  parts: { gap: spacing.sm },
  footer: { gap: spacing.sm, paddingTop: spacing.smd, paddingHorizontal: spacing.md },
  header: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
});
