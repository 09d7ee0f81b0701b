// A comment of a BCBA on a target. Its author can change it; everybody else reads it.
import { type RouteProp, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { GroupedList } from '../../../components/lists/GroupedList';
import { formatDate } from '../../../ground/dates/formatDates';
import { spacing } from '../../../ground/theme/themeTokens';
import { deleteObservation } from '../../../queries/observations/observations';
import type { HistoryItem } from '../../../queries/targets/historyItem';
import { insertTargetComment, updateTargetComment } from '../../../queries/targets/saveTargetComment';
import { loadTargetHistoryItems } from '../../../queries/targets/targetHistory';
import type { StudentsParams } from '../../../routes/routes';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { ConfigurationRow } from '../../behaviors/configuration/ConfigurationRow';
import { EditScreen } from '../config/EditScreen';
import { TextAreaField } from '../config/form/TextAreaField';
import { LoadingScreen } from '../config/LoadingScreen';
import { RemoveButton } from '../config/RemoveButton';
import { HistoryItemColumn } from './HistoryItemColumn';

const TITLE = 'Comment';
/**
 * Passed to both the loader and the edit screen, so the two go by the same name.
 */
const NAME = 'TargetCommentScreen';

export function TargetCommentScreen() {
  const { targetId, commentId } = useRoute<RouteProp<StudentsParams, 'TargetComment'>>().params;
  // `useLoaded` needs a stable function, hence the memo: it changes only with the two ids.
  const load = useCallback(async () => {
    // No id means that a new comment is being written, so there is nothing to read.
    if (!commentId) return null;
    // The comment is looked up in the target's whole history; an id that isn't in there gives
    // null.
    const items = await loadTargetHistoryItems(targetId);
    return items.find(({ id }) => idsEqual(id, commentId)) ?? null;
  }, [targetId, commentId]);
  const { value, ...loaded } = useLoaded(NAME, load);
  // Null has two meanings here. With an id, the comment hasn't been read or wasn't found, and
  // `loaded` goes to the loading screen along with the text for the latter. Without an id, null is
  // the expected value and the form opens at once.
  if (commentId && !value) {
    return <LoadingScreen title={TITLE} loaded={loaded} notFound="Comment not found." />;
  }
  // The key remounts the form when another comment is shown, so text typed for one can't carry
  // over to the next.
  return <CommentForm key={commentId} comment={value} readAgain={loaded.readAgain} />;
}

interface CommentFormProps {
  /** Null for a new one. */
  readonly comment: HistoryItem | null;
  readonly readAgain: () => Promise<void>;
}

/**
 * Holds only the user's edit and takes everything else from `comment`. With "Use tokens" stored,
 * typing "Use tokens!" sets `typed` and makes the form dirty; deleting the "!" sets it back to
 * null, and the form counts as unchanged again.
 */
function CommentForm({ comment, readAgain }: CommentFormProps) {
  const { targetId, targetName, patientName } = useRoute<RouteProp<StudentsParams, 'TargetComment'>>().params;
  const userId = useAuthStore((state) => state.userId);
  const savedText = comment?.noteText ?? '';
  /** Null until it differs from what is stored: until then the screen follows that. */
  const [typed, setTyped] = useState<string | null>(null);
  // This has to be `??`: a field that was cleared holds '', which must stay empty and not turn
  // back into the saved text.
  const text = typed ?? savedText;
  const isDirty = typed !== null;
  // The condition holds only for a stored comment without edits. A new one has nothing to read
  // again, and text being typed shouldn't have its stored base changed underneath it.
  useFollowStoredData(() => void readAgain(), comment !== null && !isDirty);
  // Whoever writes a new comment counts as its author. For others this decides whether the field
  // can be edited and whether the remove button appears.
  const isAuthor = comment === null || idsEqual(comment.performerId, userId);
  // Saving needs a change and more than white space, so a comment can't be emptied by saving;
  // removing it is a separate action. An update also passes the text it started from, while a new
  // comment needs only the target's id.
  return (
    <EditScreen
      name={NAME}
      title={patientName || TITLE}
      subtitle={patientName ? TITLE : undefined}
      isDirty={isDirty}
      canSave={isDirty && text.trim() !== ''}
      isEditable={isAuthor}
      onSave={() =>
        comment ? updateTargetComment(comment.id, text, savedText) : insertTargetComment(targetId, text)
      }
    >
      {(run) => (
        <HistoryItemColumn targetName={targetName}>
          <GroupedList separatorInset={spacing.md}>
            <TextAreaField
              label="Comment"
              value={text}
              onChange={(next) => setTyped(next === savedText ? null : next)}
              isEditable={isAuthor}
              placeholder="What should the technicians know?"
              autoFocus={comment === null}
            />
            {comment?.date ? <ConfigurationRow label="Date" value={formatDate(comment.date)} /> : null}
            {comment?.performerName ? (
              <ConfigurationRow label="Written by" value={comment.performerName} valueFlex />
            ) : null}
          </GroupedList>
          {comment && isAuthor ? (
            <RemoveButton noun="comment" onConfirmed={() => run(() => deleteObservation(comment.id))} />
          ) : null}
        </HistoryItemColumn>
      )}
    </EditScreen>
  );
}
