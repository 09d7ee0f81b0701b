import { ensureCommentTracking } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Each user's comments are tracked from a known time on. */
export const m08CommentTracking: Migration = {
  version: 8,
  run: ensureCommentTracking,
};
