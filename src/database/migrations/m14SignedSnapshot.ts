import { ensureSignedSnapshot } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** The session note is kept as it stood when it was signed. */
export const m14SignedSnapshot: Migration = {
  version: 14,
  run: ensureSignedSnapshot,
};
