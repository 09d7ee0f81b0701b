import { moveCommentReadStateOntoComments } from '../repairs/moveCommentReadStateOntoComments';
import type { Migration } from './Migration';

/** Who has read a comment is written into the comment. */
export const m28CommentReadMarks: Migration = { version: 28, run: moveCommentReadStateOntoComments };
