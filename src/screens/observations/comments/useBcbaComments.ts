// The comments that a BCBA left on the open target. The provider sees unread ones as the target opens; those of the
// session stay among the instructions. Whatever was shown counts as read.
import { useCallback, useEffect, useRef, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useOnSyncLanded } from '../../../components/hooks/useOnSyncLanded';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import {
  listTargetComments,
  listUnreadBcbaNotes,
  markCommentsSeen,
  type TargetComment,
  type TargetNote,
} from '../../../queries/targets/targetComments';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CollectionView } from '../frame/collectionView';

export interface BcbaComments {
  /** The newest first. */
  readonly current: readonly TargetComment[];
  readonly isAllOpen: boolean;
  readonly openAll: () => void;
  readonly closeAll: () => void;
  readonly acknowledgeCurrent: () => void;
  /** Waiting to be read as the target opens. */
  readonly unread: readonly TargetNote[];
  readonly closeUnread: () => void;
}

const log = logger.child('DataCollection');

export function useBcbaComments(
  { encounterAssignmentId, isReadOnly, isSessionOwner }: CollectionView,
  targetId: string,
  userId: string | null,
): BcbaComments {
  const [unread, setUnread] = useState<readonly TargetNote[]>([]);
  const [current, setCurrent] = useState<readonly TargetComment[]>([]);
  const [isAllOpen, setIsAllOpen] = useState(false);
  // Needs a user as well as the flag: what counts as read is kept per user.
  const isEnabled = featureFlagService.isEnabled('enableTargetComments') && userId !== null;
  // The unread comments are fetched only for the session's owner, and not in a read-only view. The
  // current ones need just `isEnabled`.
  const isTold = isEnabled && !isReadOnly && isSessionOwner;

  useEffect(() => {
    setUnread([]);
    if (!isTold) return undefined;
    // Belongs to this run of the effect. If the target or the user changes before the answer
    // arrives, the cleanup clears it and the late answer is ignored, so one target's notes don't
    // appear on another.
    let isWanted = true;
    void listUnreadBcbaNotes(targetId, userId).then((notes) => {
      if (isWanted) setUnread(notes);
    });
    return () => {
      isWanted = false;
    };
  }, [isTold, targetId, userId]);

  // Numbers the reads so that only the latest may set the state. If read 1 answers after read 2
  // has begun, 1 no longer equals 2 and its result is dropped.
  const latestRead = useRef(0);
  const readCurrent = useCallback(async () => {
    latestRead.current += 1;
    const read = latestRead.current;
    const comments = isEnabled ? await listTargetComments(targetId, userId, encounterAssignmentId) : [];
    if (read !== latestRead.current) return;
    setCurrent(comments.filter(({ isBcbaNote, isCurrentForSession }) => isBcbaNote && isCurrentForSession));
  }, [isEnabled, targetId, userId, encounterAssignmentId]);
  useEffect(() => {
    setCurrent([]);
    setIsAllOpen(false);
    void readCurrent();
    return () => {
      // Outdates a read that is still under way as the target changes or the component unmounts.
      latestRead.current += 1;
    };
  }, [readCurrent]);
  useOnSyncLanded(() => void readCurrent());

  // Marks first, then tells the store that the comments changed, then reads again so that
  // `isUnseen` is up to date. A failure is logged only, and the list is still read again; the
  // comments then remain unread in storage and can be acknowledged later.
  const acknowledge = async (comments: readonly TargetNote[]) => {
    if (!userId || comments.length === 0) return;
    try {
      await markCommentsSeen(userId, comments, encounterAssignmentId);
      useDataCollectionStore.getState().bumpTargetCommentsVersion();
    } catch (error) {
      log.warn('Failed to acknowledge BCBA notes', { note_count: comments.length }, error);
    }
    await readCurrent();
  };
  // Passes on only the unseen ones. When all are read the list is empty and `acknowledge` returns
  // at once, so calling this repeatedly costs no write.
  const acknowledgeCurrent = useEventCallback(
    () => void acknowledge(current.filter(({ isUnseen }) => isUnseen)),
  );
  return {
    current,
    isAllOpen,
    openAll: () => setIsAllOpen(true),
    // Comments that came in while the list was open are acknowledged here too.
    closeAll: () => {
      setIsAllOpen(false);
      acknowledgeCurrent();
    },
    acknowledgeCurrent,
    unread,
    closeUnread: () => {
      setUnread([]);
      // `unread` is still the list of this render; the state cleared above takes effect only with
      // the next one.
      void acknowledge(unread);
    },
  };
}
