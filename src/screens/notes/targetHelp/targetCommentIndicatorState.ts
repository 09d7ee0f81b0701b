// Which comments a target carries, for the marks on its row.

export type TargetCommentState = 'comment' | 'bcbaNoteUnread' | 'bcbaNoteOwn';

export interface TargetCommentMarks {
  readonly note: Exclude<TargetCommentState, 'comment'> | null;
  /** There are comments on its data points. */
  readonly comment: boolean;
}

/** Ids of targets. */
export interface CommentedTargets {
  readonly unreadBcbaNote: ReadonlySet<string>;
  readonly ownBcbaNote: ReadonlySet<string>;
  readonly dataPointComment: ReadonlySet<string>;
}

export function targetCommentIndicatorState(
  targetId: string,
  { unreadBcbaNote, ownBcbaNote, dataPointComment }: CommentedTargets,
): TargetCommentMarks {
  const ownNote = ownBcbaNote.has(targetId) ? 'bcbaNoteOwn' : null;
  return {
    note: unreadBcbaNote.has(targetId) ? 'bcbaNoteUnread' : ownNote,
    comment: dataPointComment.has(targetId),
  };
}
