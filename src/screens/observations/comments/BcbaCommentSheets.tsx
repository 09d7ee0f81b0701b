// The two sheets with the comments of a BCBA: the unread ones as the target opens, and all those of the session.
import { usePalette } from '../../../components/hooks/usePalette';
import { TargetNotesSheet } from './TargetNotesSheet';
import type { BcbaComments } from './useBcbaComments';

export interface BcbaCommentSheetsProps {
  readonly comments: BcbaComments;
  readonly targetName: string;
}

const byBcba = <Note extends object>(notes: readonly Note[]) =>
  notes.map((note) => ({ ...note, authorIsBcba: true }));

export function BcbaCommentSheets({ comments, targetName }: BcbaCommentSheetsProps) {
  const theme = usePalette();
  return (
    <>
      <TargetNotesSheet
        visible={comments.unread.length > 0}
        title={targetName}
        intro="Your BCBA left a comment on this target."
        notes={byBcba(comments.unread)}
        closeLabel="Got it"
        onClose={comments.closeUnread}
        theme={theme}
      />
      <TargetNotesSheet
        visible={comments.isAllOpen}
        title={targetName}
        notes={byBcba(comments.current)}
        onClose={comments.closeAll}
        theme={theme}
      />
    </>
  );
}
